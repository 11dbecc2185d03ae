import * as features from "./features.ts";
import type { ModelReply, ModelRequest } from "./model-call.ts";
import { chinese, english, type PracticeTexts } from "./practice-texts.ts";
import { type Wish, wishesOf } from "./wishes.ts";

/** Answers like a model would, without being one: plain wishes become tool calls, their results the answer. */
export function practiceReply(request: ModelRequest): ModelReply {
  const { turns, tools } = request;
  const asked = turns.findLastIndex(
    (turn) => turn.kind === "message" && turn.role === "user" && personsText(turn.text),
  );
  const prompt = turns[asked]?.kind === "message" ? personsText(turns[asked].text) : "";
  const results = turns.slice(asked + 1).flatMap((turn) => (turn.kind === "result" ? turn.text : []));
  const texts = /\p{Script=Han}/u.test(prompt) ? chinese : english;

  for (const feature of Object.values(features)) {
    const reply = feature.reply?.(prompt, results, request);
    if (reply) return reply;
  }

  const wishes = wishesOf(prompt);
  if (wishes.length === 0) return { text: texts.introduction };
  const wish = wishes[results.length];
  if (!wish) {
    const reports = wishes.map((done, index) => report(done, results[index]!, texts));
    const hasWritten = turns.some((turn) => turn.kind === "call" && turn.name === "write_file");
    return { text: [...reports, ...(hasWritten ? [] : [texts.tryWriting])].join("\n\n") };
  }
  const tool = tools.find(({ name }) => name === wish.tool);
  if (!tool) return { text: texts.missing(code(wish.tool)) };
  const input = Object.fromEntries(Object.entries(wish.input).filter(([name]) => tool.takes.includes(name)));
  return { text: texts.announce[wish.tool](code(wish.subject)), toolCalls: [{ name: tool.name, input }] };
}

/** The lines around a tool's output that are meant for a model. */
const wrapping =
  /^.* completed\.\s*(?:Output:\n)?(?:DocumentEvidence: .*\s*)?|\s*Evidence: evidence_ref=\S+\s*(?:The text above is .*)?$/g;

function report({ tool, subject }: Wish, result: string, texts: PracticeTexts): string {
  if (/^.*: file_not_found:/.test(result)) return texts.notFound(code(subject));
  const output = result.replace(wrapping, "").trimEnd();
  if (!/^.* completed\./.test(result)) return `${texts.failed(code(subject))}\n\n${quoted(output)}`;
  if (tool === "write_file") return texts.report[tool](code(subject));
  return output ? `${texts.report[tool](code(subject))}\n\n${quoted(output)}` : texts.silent(code(subject));
}

const code = (text: string) => `\`${text}\``;

/** What the user wrote of a user message; the application adds notes and whole messages of its own. */
function personsText(text: string): string {
  const isContext = /^\s*<(?:memory|skill|[a-z]+_[a-z_]+)[\s>]/.test(text);
  return isContext ? "" : (text.split("[system]")[0] ?? "").trim();
}

/** A code block that no line of the text can end. */
function quoted(text: string): string {
  const fence = "`".repeat(Math.max(3, ...(text.match(/`+/g) ?? []).map((run) => run.length + 1)));
  const most = 2_000;
  return `${fence}text\n${text.length > most ? `${text.slice(0, most)}\n…` : text}\n${fence}`;
}
