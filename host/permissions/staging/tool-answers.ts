// Every call of a reply needs exactly one result, or the next model request is refused.
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type {
  ProviderContinuation,
  ToolCallResult,
  ToolCallUse,
  ToolContinuation,
} from "../../../shared/agent/tool-records.ts";
import { buildRunResultContent } from "../../agent/tools/tool-results.ts";

/** One result for each call; a later one replaces an earlier one. */
export const resultsById = (results: readonly ToolCallResult[] = []): Map<string, ToolCallResult> =>
  new Map(results.map((result) => [result.tool_use_id, result]));

/** The reply's calls with their results; `missing` answers a call that has none. */
export function completeResults(
  { previousAssistantContent, previousToolCalls, priorToolResults }: ProviderContinuation,
  missing: (call: ToolCallUse) => ToolCallResult,
): ToolContinuation {
  const known = resultsById(priorToolResults);
  const toolResults = previousToolCalls.map((call) => known.get(call.id) ?? missing(call));
  return { previousAssistantContent, previousToolCalls, toolResults };
}

export function resultOfRun({ id }: ToolCallUse, record: ExecutionRecord): ToolCallResult {
  return { tool_use_id: id, content: buildRunResultContent(record), is_error: record.status !== "completed" };
}
