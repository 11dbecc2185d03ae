// Replies that the model didn't get to finish, and calls whose arguments can't be read.
import { toolErrorResult } from "../../../shared/agent/tool-input.ts";
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { canRecord } from "../../context/recording/history-loading.ts";
import { textPart, userItem } from "../../context/recording/items.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { ProviderCompletion } from "../../providers/service/provider-completion.ts";
import type { EarlyEnd } from "../../providers/transport/usable-answer.ts";
import { closeCalls } from "./answer-calls.ts";
import { isBudgetSpent, type LoopingTurn } from "./loop-state.ts";
import { type LoopStep, nextRound, settleAsFailed } from "./loop-step.ts";

const answerNotes: Record<EarlyEnd, string> = {
  output_limit:
    "Your last answer was cut off by the output limit. If the user asks you to continue, go on from where it ends.",
  endless: "Your last answer grew without end and was cut off. Don't repeat yourself.",
  content_filter: "Your last answer was cut off by the service's content filter.",
};

const callResults: Record<NonNullable<ToolCallUse["unreadable"]>, string> = {
  output_limit:
    "This call was not executed: your reply reached the output limit inside its arguments. Send less in one reply. For a long file, write its first part with write_file and add the rest with edit_file, one part in each reply.",
  invalid_json:
    "This call was not executed: its arguments were not a valid JSON object, and are shown here as {}. Send the call again with valid JSON; escape quotes, backslashes and line breaks in strings.",
};

/** Keeps the part that was written, and tells user and model that it is only a part. */
export function settleCutAnswer(
  host: CorvantaBackendHost,
  { sessionId, turnMessageId }: LoopingTurn,
  reply: ProviderCompletion,
  earlyEnd: EarlyEnd,
): LoopStep {
  if (!reply.content.trim()) {
    return settleAsFailed(host, reply, { code: earlyEnd === "endless" ? earlyEnd : "only_thought" });
  }
  if (canRecord(host, sessionId)) {
    const note = textPart(`<host_notice>\n${answerNotes[earlyEnd]}\n</host_notice>`);
    host.contextManager.append(sessionId, [userItem(turnMessageId, "host_action", note)]);
  }
  return { next: "settle", answer: { reply, failure: { code: earlyEnd } } };
}

/** None of the reply's calls runs, since the later ones may depend on the broken one. The model may try again. */
export function unreadableCalls(
  host: CorvantaBackendHost,
  turn: LoopingTurn,
  reply: ProviderCompletion,
): LoopStep | null {
  const { toolCalls = [] } = reply;
  const results = toolCalls.flatMap((call) =>
    call.unreadable ? toolErrorResult(call, callResults[call.unreadable]) : [],
  );
  if (results.length === 0) return null;

  // Each cut reply costs the user the whole output limit, so there is only one more try.
  const isCut = ({ unreadable }: ToolCallUse) => unreadable === "output_limit";
  const wasCut = toolCalls.some(isCut);
  const givesUp = isBudgetSpent(turn.loop) || (wasCut && turn.loop.progress.lastExecutedToolCalls.some(isCut));
  if (!givesUp) return nextRound(host, turn, reply, results);
  closeCalls(host, turn, reply, results);
  return settleAsFailed(host, reply, { code: wasCut ? "calls_too_long" : "calls_unreadable" });
}
