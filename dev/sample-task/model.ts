import { ABORTED_TOOL_OUTPUT } from "../../host/context/history/normalize-items.ts";
import type { ModelReply, ModelRequest } from "../gateway/model-call.ts";
import { repairs } from "./project.ts";

export const samplePrompt = "fix the failing test";
export const sampleAnswer = "The test passes now: `total` subtracted the prices, and `average` never divided.";

const path = "prices.mjs";
const read = { name: "read_file", input: { path } };
const runTest = { name: "run_command", input: { operation: "command", command: "node check.mjs" } };

/** What a model replies, in this order, to repair the sample project. */
export const sampleReplies = {
  search: {
    text: "I'll look for the code under test.",
    toolCalls: [{ name: "grep_search", input: { pattern: "average" } }],
  },
  read: { toolCalls: [read] },
  firstRun: { text: "Let me see it fail.", toolCalls: [runTest] },
  edit: {
    text: "There are two mistakes.",
    toolCalls: repairs.map((repair) => ({ name: "edit_file", input: { path, ...repair } })),
  },
  secondRun: { toolCalls: [runTest] },
  answer: { text: sampleAnswer },
} satisfies Record<string, ModelReply>;

/** Chooses the reply from the request alone, as a model does: a step that the host has forgotten is asked for again. */
export function repairSampleProject({ turns }: ModelRequest): ModelReply {
  const results = new Map(turns.flatMap((turn) => (turn.kind === "result" ? [[turn.callId, turn.text]] : [])));
  // A call that the host never began is made again.
  const calls = turns.flatMap((turn) =>
    turn.kind === "call" && results.get(turn.id) !== ABORTED_TOOL_OUTPUT ? turn : [],
  );
  const count = (name: string) => calls.filter((call) => call.name === name).length;
  if (count("grep_search") === 0) return sampleReplies.search;
  if (count("read_file") === 0) return sampleReplies.read;
  if (count("run_command") === 0) return sampleReplies.firstRun;
  if (count("edit_file") === 0) return sampleReplies.edit;

  const { name, id } = calls.at(-1)!;
  const result = results.get(id) ?? "";
  if (name === "edit_file" && /outcome is unknown|failed/.test(result)) return sampleReplies.read;
  if (name === "read_file" && result.includes("sum - price")) return sampleReplies.edit;
  return count("run_command") === 1 ? sampleReplies.secondRun : sampleReplies.answer;
}
