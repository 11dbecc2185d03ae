import { toolErrorResult } from "../../../shared/agent/tool-input.ts";
import type { ToolCallResult, ToolContinuation } from "../../../shared/agent/tool-records.ts";
import { firstOfEachId } from "../../core/records/first-of-each-id.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { ProviderCompletion } from "../../providers/service/provider-completion.ts";
import type { Turn } from "../turn/turn-record.ts";

const notRun = "This tool call was not executed. Submit it again if still needed.";
export const outcomeUnknown =
  "The turn was interrupted and this call's outcome is unknown: it may have run in whole, in part or not at all. " +
  "Check its effect before you repeat it.";

/** Pairs each call with exactly one result: the last one given for it, else an error with the given text. */
export function answerCalls(
  { content, toolCalls = [] }: Pick<ProviderCompletion, "content" | "toolCalls">,
  results: readonly ToolCallResult[],
  otherwise = notRun,
): ToolContinuation {
  const resultsById = new Map(results.map((result) => [result.tool_use_id, result]));
  const calls = firstOfEachId(toolCalls);
  return {
    previousAssistantContent: content,
    previousToolCalls: calls,
    toolResults: calls.map((call) => resultsById.get(call.id) ?? toolErrorResult(call, otherwise)),
  };
}

/** Answers the reply's calls in the history alone: the turn goes another way, and no call may stay open. */
export function closeCalls(
  host: CorvantaBackendHost,
  { sessionId, turnMessageId }: Turn,
  reply: ProviderCompletion,
  results: readonly ToolCallResult[],
  otherwise?: string,
): void {
  host.recordContinuation(sessionId, turnMessageId, answerCalls(reply, results, otherwise));
}
