// The answer of a turn whose model went on calling tools when it was told to answer.
import { basename } from "node:path";
import { isNonBlank } from "../../../shared/rules.ts";
import type { TurnFailure } from "../../../shared/session/turn-failure.ts";
import { oneLine } from "../../../shared/text/one-line.ts";
import { textReader } from "../../../shared/text/texts.ts";
import { textStart } from "../../core/cut-text.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { ProviderCompletion } from "../../providers/service/provider-completion.ts";
import { availableSession } from "../../sessions/state/live-session.ts";
import { writtenTurnFiles } from "../html-delivery/written-files.ts";
import type { LoopingTurn } from "./loop-state.ts";
import type { LoopStep } from "./loop-step.ts";

const texts = {
  files: { "zh-CN": "到目前为止写好的文件：{names}。", "en-US": "Files written so far: {names}." },
  moreFiles: {
    "zh-CN": "到目前为止写好的文件：{names} 等 {count} 个。",
    "en-US": "{count} files written so far, among them {names}.",
  },
  noFiles: { "zh-CN": "到目前为止没有改动文件。", "en-US": "No files have been changed so far." },
};

/**
 * Twelve files are all named; with thirteen, twelve are named and the count says 13.
 */
const mostNamed = 12;

/**
 * Ends the turn as a failure, but keeps what the model wrote and adds which files the turn has
 * written, so the user knows what is left behind.
 */
export function settleUnfinished(
  host: CorvantaBackendHost,
  { sessionId, turnMessageId, loop }: LoopingTurn,
  reply: ProviderCompletion,
): LoopStep {
  const t = textReader(texts, () => host.preferences.language);
  const files = writtenTurnFiles(availableSession(host, sessionId), turnMessageId, null);
  const names = files.slice(0, mostNamed).map((path) => basename(path));
  const kind = files.length > mostNamed ? "moreFiles" : files.length > 0 ? "files" : "noFiles";
  // The separator follows the language of the sentence. The count is that of all files, not just
  // of the named ones.
  const done = t(kind, { names: names.join(host.preferences.language === "zh-CN" ? "、" : ", "), count: files.length });
  // With no results at all, every() is true but the first result is undefined, so the failure is
  // no_progress.
  const results = loop.progress.noProgressExecutedToolResults;
  // The later ones may only say that the call was repeated.
  const refused = results.every((result) => result.is_error) && results[0];
  // The error is brought to one line before it is cut to its start, so line breaks don't end up in
  // the reason.
  const failure: TurnFailure = refused
    ? { code: "calls_failed", reason: textStart(oneLine(refused.content), 200) }
    : { code: "no_progress" };
  // The calls are taken off because nobody will run them now; left in, the settled reply would
  // hold calls without results.
  const { toolCalls: _, ...rest } = reply;
  // When the reply has no text, the sentence about files stands alone, without blank lines before
  // it.
  const content = [reply.content, done].filter(isNonBlank).join("\n\n");
  return { next: "settle", answer: { reply: { ...rest, mode: "provider", content }, failure } };
}
