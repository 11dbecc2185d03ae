// Every call of a reply needs exactly one result, or the next model request is refused.
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type {
  ProviderContinuation,
  ToolCallResult,
  ToolCallUse,
  ToolContinuation,
} from "../../../shared/agent/tool-records.ts";
import { buildToolCallResultContent } from "../../agent/tools/tool-results.ts";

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

/** A failure is told in words: two of the three protocols have no place for `is_error`. */
export function resultOfRun({ id }: ToolCallUse, record: ExecutionRecord): ToolCallResult {
  const { label, stdout, stderr, status, summary } = record;
  const content = buildToolCallResultContent(label, stdout, stderr, true);
  if (status === "completed") return { tool_use_id: id, content, is_error: false };
  return {
    tool_use_id: id,
    content: content.replace(`${label} completed.`, () => `${label} failed: ${summary}`),
    is_error: true,
  };
}
