/*
 * Runs the two search tools, from building the command to handing the model its result. The built
 * suggestion is split into runs that go in parallel under one file guard, and their records are
 * joined, normalized and filtered down to matches that still hold. Only a text search that
 * completed also gets documents added. The step ends before the result is built, and a successful
 * search goes into the turn's ledger, if there is one, before the guard approves it.
 */
import { toolErrorResult, toolInputString } from "../../../shared/agent/tool-input.ts";
import type { ToolCallResult } from "../../../shared/agent/tool-records.ts";
import {
  joinSearchRuns,
  normalizeSearchExecutionRecord,
  passOverUnreadable,
  searchRuns,
} from "../../actions/local/search-commands.ts";
import { parseSearchOutput } from "../../context/evidence/search-output.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import {
  buildGlobSearchSuggestionFromToolCall,
  buildGrepSearchSuggestionFromToolCall,
} from "../plans/read-suggestions.ts";
import { buildToolCallResultContent } from "../tools/tool-results.ts";
import { createFileAuthorityGuard } from "./file-authority-guard.ts";
import type { InformationalCall } from "./informational-call.ts";
import { withDocuments } from "./search-documents.ts";
import { withSettledMatches } from "./settled-matches.ts";
import { asCommand, endStep, runToolCommand, unsupportedCall } from "./tool-command.ts";

export async function searchFiles(host: CorvantaBackendHost, call: InformationalCall): Promise<ToolCallResult> {
  const { toolCall, policy, ledger, round } = call;
  // Any name other than grep_search is treated as a glob search.
  const toolName = toolCall.name === "grep_search" ? "grep_search" : "glob_search";
  const build =
    toolName === "grep_search" ? buildGrepSearchSuggestionFromToolCall : buildGlobSearchSuggestionFromToolCall;
  const suggestion = build(toolCall, policy.workspacePath);
  if (!suggestion) return unsupportedCall(toolCall);

  return asCommand(host, call, suggestion, async () => {
    const guard = createFileAuthorityGuard(host, call);
    const runs = searchRuns(suggestion).map((run) => runToolCommand(host, call, run, { guard: guard.check }));
    // The reduce has no starting value, so an empty list of runs would throw, and asCommand would
    // make that the call's error.
    const run = (await Promise.all(runs)).map(passOverUnreadable).reduce(joinSearchRuns);
    guard.check();
    const { label, status, stderr, summary, ...record } = normalizeSearchExecutionRecord(suggestion, run);
    const settled = await withSettledMatches(record.stdout);
    const hasText = toolName === "grep_search" && status === "completed";
    const stdout = hasText ? await withDocuments(host, call, settled, guard.check) : settled;
    // The guard's result is ignored, so it can stop the search only by throwing. It is asked again
    // after the awaits, since the rules may have changed while files were being read.
    guard.check();
    // Null alone means success. A run that didn't complete yields a string even if stderr and
    // summary are empty, so the comparison below must stay with null and not test for truth.
    const failure = status === "completed" ? parseSearchOutput(stdout).error : stderr.trim() || summary;
    const detail = [suggestion.command, stdout.trim(), failure ?? stderr.trim()].filter(Boolean).join("\n\n");
    endStep(call, failure === null, detail);
    // A failed search is not recorded: its empty output would count as a complete search that found nothing.
    if (failure !== null) return toolErrorResult(toolCall, `${toolName} failed: ${failure}`);

    const pattern = toolInputString(toolCall, "pattern") ?? "";
    const found = ledger?.formatSearchResult(
      ledger.recordSearch({ toolActionId: toolCall.id, toolName, pattern, stdout, round }),
    );
    const content = [buildToolCallResultContent(label, stdout, stderr), found].filter(Boolean).join("\n\n");
    return guard.approve({ tool_use_id: toolCall.id, content });
  });
}
