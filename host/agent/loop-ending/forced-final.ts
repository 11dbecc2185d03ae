// Ends a tool loop that runs too long or goes quiet, by telling the model to answer now.
import type { ToolCallResult, ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { appendHostNudge } from "../../context/recording/host-nudge.ts";
import type { ProviderCompletion } from "../../providers/service/provider-completion.ts";

/** The model still calls tools with the budget spent, or it answered nothing right after tools ran. */
export type ForcedFinalReason = "budget" | "empty_provider";

/**
 * The state of the loop at the moment a reply has come in. The calls in `providerCompletion` are
 * the ones now asked for, while `lastExecutedToolCalls` have already run.
 */
export interface ToolLoopProgress {
  localActionIntent?: object | null;
  /** The final answer has been demanded once already. */
  fallbackAttempted: boolean;
  providerCompletion: Pick<ProviderCompletion, "mode" | "content" | "toolCalls">;
  toolLoopCount: number;
  maxToolLoops: number;
  noProgressExhausted: boolean;
  lastExecutedToolCalls: readonly ToolCallUse[];
}

/**
 * Null means that the loop goes on as usual. The two reasons can't overlap, since each needs a
 * different mode.
 */
export function shouldForceFinalAnswerAfterToolLoop(loop: ToolLoopProgress): ForcedFinalReason | null {
  // A demand is made once only: if the model still calls tools after it, asking again could go on
  // without end.
  if (loop.localActionIntent || loop.fallbackAttempted) return null;
  const { mode, content, toolCalls = [] } = loop.providerCompletion;
  // The limit itself counts as spent: with maxToolLoops 2, a count of 1 goes on and a count of 2
  // stops. Lack of progress stops the loop at any count.
  const isBudgetSpent = loop.toolLoopCount >= loop.maxToolLoops || loop.noProgressExhausted;
  if (mode === "tool_use" && toolCalls.length > 0 && isBudgetSpent) return "budget";
  // Silence before any tool has run is no reason to force an answer, because there are no results
  // to answer from.
  const toolsJustRan = loop.toolLoopCount > 0 && loop.lastExecutedToolCalls.length > 0;
  return mode === "provider" && toolsJustRan && !content.trim() ? "empty_provider" : null;
}

/**
 * The parts are joined without a separator, so each one that is followed by another must keep its
 * trailing space.
 */
const stopGathering =
  "You have already gathered enough information from the tool results above. Do NOT call fetch_url, search_web, read_file, grep_search, glob_search or any other informational tool again. ";
const writeEachFile =
  "If completing the task requires changing files, make one write_file or edit_file call for EACH file that must change NOW; multiple file calls in this response are allowed and required when the repair spans files. ";
const writeOneFile =
  "If completing the task requires changing a file, make EXACTLY ONE write_file call NOW with the COMPLETE final file content (or one edit_file call with exact old_string/new_string). ";
const otherwiseAnswer =
  'Otherwise produce the final answer NOW using the information already gathered above. If some individual path failed to read, report that single file as unavailable but still answer using the other successful results — never claim the whole folder could not be read, and never claim a retrieval limit was reached. Never paste file contents or bare file paths as plain text for the host to interpret. No "I will / next / I am going to" narration.';
const summarizeNow =
  'Do NOT call any more tools. You already have the full extracted document content above. Produce the final concise summary text NOW in the user language. Do not attempt to save or write any file; the host handles saving separately. No "我来/我将/接下来/I will/next" narration.';

/** For "budget" one result that answers no call; for "empty_provider" the last results, which still pair with their calls. */
export function buildForcedFinalToolResults(
  reason: ForcedFinalReason,
  lastExecutedResults: readonly ToolCallResult[],
  { allowMultipleWrites = false } = {},
): ToolCallResult[] {
  // The pending calls are not run. This id belongs to none of them, so whoever sends the result
  // can't pair it with a call.
  if (reason === "budget") {
    const content = stopGathering + (allowMultipleWrites ? writeEachFile : writeOneFile) + otherwiseAnswer;
    return [{ tool_use_id: "forced-final-nudge", content, is_error: false }];
  }
  // Copies the last result instead of changing it, so the caller's records stay free of the nudge.
  // An empty list stays empty and then carries no nudge at all.
  return lastExecutedResults.map((result, index) =>
    index === lastExecutedResults.length - 1 ? { ...result, content: appendHostNudge(result.content) } : result,
  );
}

/**
 * Every pending call gets the same instruction under its own id, so none stays open. With no
 * calls, one result under a made-up id carries it.
 */
export function buildDocumentSummaryForcedFinalToolResults(pendingCalls: readonly ToolCallUse[]): ToolCallResult[] {
  const ids = pendingCalls.length > 0 ? pendingCalls.map((call) => call.id) : ["forced-document-summary-final"];
  return ids.map((id) => ({ tool_use_id: id, content: summarizeNow, is_error: false }));
}

/** The detail of the step that shows the informational rounds. */
export function formatInformationalToolLoopStepDetail(
  round: number,
  callsToRun: readonly ToolCallUse[],
  editFailureCount: number,
  cacheHitCount = 0,
): string {
  // The cases are tried in order: edit failures win over cache hits, and both matter only when no
  // call is left to run. With three cache hits and one call to run, only that call's name is
  // shown.
  const rounds = `已进行 ${round} 轮信息工具取证，`;
  if (callsToRun.length === 0 && editFailureCount > 0) return `${rounds}正在返回 edit_file 失败反馈并继续模型回合。`;
  if (callsToRun.length === 0 && cacheHitCount > 0) {
    return `${rounds}本轮 ${cacheHitCount} 个工具调用缓存命中（无需重复执行），继续模型回合。`;
  }
  return `${rounds}正在执行 ${callsToRun.map((call) => call.name).join(", ") || "no tools"} 后继续模型回合。`;
}
