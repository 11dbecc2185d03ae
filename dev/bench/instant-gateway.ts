// Run as a process of its own, so that its work is not counted as the host's: a gateway that replies at once, except to a
// new prompt. A prompt "look at N" gets N reads of numbered files, one a round, and then an answer.
import type { ModelReply, ModelRequest } from "../gateway/model-call.ts";
import { startStandInGateway } from "../gateway/stand-in-gateway.ts";

/** No model begins to answer a prompt sooner, and the host uses the time to save the prompt. */
const thinkingMs = 300;

function partner({ turns }: ModelRequest): ModelReply {
  const asked = turns.findLastIndex((turn) => turn.kind === "message" && /^look at \d+/.test(turn.text));
  const prompt = turns[asked];
  const wanted = prompt?.kind === "message" ? Number(/\d+/.exec(prompt.text)) : 0;
  const done = turns.slice(asked).filter(({ kind }) => kind === "call").length;
  const delayMs = done === 0 ? thinkingMs : 0;
  if (done < wanted) return { toolCalls: [{ name: "read_file", input: { path: `part-${done}.ts` } }], delayMs };
  return { text: "That is all there is to say. ".repeat(8) };
}

const gateway = await startStandInGateway({ partner });
process.on("disconnect", () => process.exit());
process.send!(gateway.origin);
