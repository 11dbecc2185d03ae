/*
 * Turns a filesystem plan into a suggestion that requires approval. The whole plan travels as JSON
 * in the second argument, while the label and command text are derived from it; a caller may
 * replace the label and the reason.
 */
import { type CommandSuggestion, HOST_NATIVE_EXECUTABLE } from "../../../shared/agent/command-suggestion.ts";
import { transferCommand } from "../../../shared/agent/display-commands.ts";
import type { FilesystemActionPlan } from "../../agent/side-effects/filesystem-action-plan.ts";
import { timedId } from "../../core/clock.ts";
import { pathRulesFor } from "./path-rules.ts";

/**
 * Keyed by the plan's kinds, so a new kind without a label doesn't compile.
 */
const labels: Record<FilesystemActionPlan["kind"], string> = {
  write_file: "Write file",
  edit_file: "Edit file",
  copy_file: "Copy file",
  move_file: "Move file",
  copy_directory: "Copy folder",
  move_directory: "Move folder",
};

export const filesystemActionLabel = (plan: FilesystemActionPlan): string => labels[plan.kind];

export function filesystemActionCommand(plan: FilesystemActionPlan): string {
  const { destinationPath } = plan;
  if (plan.kind === "write_file") return `Write “${destinationPath}”`;
  if (plan.kind === "edit_file") return `Edit “${destinationPath}”`;
  // Writes and edits have returned, so only copies and moves get here. The folder is mentioned
  // only if the plan may create it; `C:\a\b.txt` gives `C:\a` on any platform.
  const folder = pathRulesFor(destinationPath).dirname(destinationPath);
  return transferCommand(plan, plan.createParentDirectories ? folder : undefined);
}

export function buildFilesystemActionSuggestion(
  plan: FilesystemActionPlan,
  options: { label?: string; reason?: string } = {},
): CommandSuggestion {
  return {
    id: timedId("filesystem-action"),
    label: options.label ?? filesystemActionLabel(plan),
    command: filesystemActionCommand(plan),
    executable: HOST_NATIVE_EXECUTABLE,
    args: ["filesystem-action", JSON.stringify(plan)],
    reason:
      options.reason ??
      "Execute the approved filesystem action with the Host's file operations and verify the result on disk.",
    permissionLevel: "approval_required",
  };
}
