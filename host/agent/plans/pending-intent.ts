/*
 * Rebuilds an executable plan from a stored pending intent, choosing between a command, several
 * files and a single file by its kind, and gives no plan when the needed parts are missing.
 */
import type { PendingIntent } from "../../../shared/agent/pending-intent.ts";
import { perRecord } from "../../core/records/per-record.ts";
import type { ToolCallHandlingPlan } from "./plan-records.ts";
import { inferGeneratedContentKindFromPath } from "./write-plans.ts";

/** The plan that runs when the action that a session waits for is approved. */
export const buildSideEffectPlanFromPendingIntent = (
  intent: PendingIntent | null | undefined,
): ToolCallHandlingPlan | null => (intent ? planOf(intent) : null);

const planOf = perRecord((intent: PendingIntent): ToolCallHandlingPlan | null => {
  const { id, kind, commandSuggestion: suggestion, files, destinationDirectory, filename, content } = intent;
  if (kind === "confirm_command") {
    // The tool call is made up from the intent's id with an empty input; what is to run stands in
    // the suggestion.
    return suggestion && { type: "run_command", toolCall: { id, name: "run_command", input: {} }, suggestion };
  }

  const { completionSummary, approvalScope, editedFrom } = intent;
  const write = { toolCall: { id, name: "write_file", input: {} }, completionSummary, approvalScope };
  if (kind === "save_generated_files") return files?.length ? { type: "write_files", ...write, files } : null;
  // Empty content passes, as just null is refused, so an empty file can be written.
  if (!destinationDirectory || !filename || content === null) return null;
  const contentKind = intent.contentKind ?? inferGeneratedContentKindFromPath(filename);
  return { type: "write_file", ...write, destinationDirectory, filename, content, contentKind, editedFrom };
});
