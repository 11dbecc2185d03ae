/*
 * Derives a task outline from a prompt and the workspace. The prompt is first sorted into a mode,
 * and that mode then steers the label, the suggested commands and the last checkpoint. The target
 * files come from the git changes and the words of the prompt. Separate helpers give the outline
 * for an empty start and move a suggestion to the front of an existing one.
 */
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ExecutionOutline, OutlineCheckpoint, TaskMode } from "../../../shared/agent/execution-outline.ts";
import type { ProjectSummary, WorkspaceContext } from "../../../shared/workspace/workspace-context.ts";
import { textStart } from "../../core/cut-text.ts";
import { buildSuggestedCommands } from "./suggested-commands.ts";
import { deriveTargetFiles } from "./target-files.ts";
import { deriveTaskMode, formatModeLabel } from "./task-mode.ts";

/** Checkpoints from their details by title. */
export const checkpoints = (details: Record<string, string>): OutlineCheckpoint[] =>
  Object.entries(details).map(([title, detail]) => ({ title, detail }));

/**
 * Closing checkpoint for the modes that need their own; a mode without an entry gets the
 * verification pass in deriveCheckpoints.
 */
const lastCheckpoint: Partial<Record<TaskMode, Record<string, string>>> = {
  review: {
    "Look for regressions": "Prioritize behavior changes, hidden assumptions, and missing tests over style issues.",
  },
  debug: { "Reproduce before patching": "Confirm the failing path or symptom before deciding on the fix." },
};

/**
 * Needs no project or prompt. It returns new arrays on each call, so a caller that changes one
 * outline does not affect the next.
 */
export function createDefaultExecutionOutline(): ExecutionOutline {
  return {
    mode: "plan",
    objective: "Capture the task, inspect the workspace, and prepare an execution path.",
    suggestedCommands: [],
    targetFiles: [],
    checkpoints: checkpoints({
      "Confirm scope": "Lock the first slice of work before changing files.",
      "Inspect workspace": "Choose a project and review the likely files before executing.",
    }),
  };
}

export function deriveExecutionOutline(
  project: ProjectSummary,
  context: WorkspaceContext,
  prompt: string,
): ExecutionOutline {
  const mode = deriveTaskMode(prompt);
  // The path is preferred to the name, and empty strings are passed over as well.
  const place = project.path || project.name || "current workspace";
  return {
    mode,
    objective: `${formatModeLabel(mode)} focus for ${place}: ${textStart(prompt, 120)}`,
    suggestedCommands: buildSuggestedCommands(mode, context, prompt),
    targetFiles: deriveTargetFiles(context, prompt),
    checkpoints: deriveCheckpoints(mode, context),
  };
}

export function deriveCheckpoints(mode: TaskMode, { git }: WorkspaceContext): OutlineCheckpoint[] {
  // The mode's checkpoint is spread in last because key order becomes checkpoint order.
  return checkpoints({
    "Scope the first change": "Choose one concrete file or flow to modify before broadening the task.",
    "Validate repository state": git.available
      ? `Check branch ${git.branch} and confirm whether existing changes should be preserved.`
      : "No git repository detected, so rely on manual file review before editing.",
    ...(lastCheckpoint[mode] ?? {
      "Run a verification pass": "Build, test, or at least inspect the affected path before calling the task done.",
    }),
  });
}

/** A turn can run thousands of commands, and the outline is copied with each. */
const mostCommands = 100;

/** The outline with the suggestion that runs or waits at the front of its commands. */
export function withSuggestionFirst(outline: ExecutionOutline, suggestion: CommandSuggestion): ExecutionOutline {
  // An entry with the same id is dropped first, so a suggestion that comes again moves to the
  // front instead of appearing twice.
  const others = outline.suggestedCommands.filter(({ id }) => id !== suggestion.id);
  // Putting the suggestion in before the cut means that entries at the end are lost, not the new
  // one. The given outline stays unchanged.
  return { ...outline, suggestedCommands: [suggestion, ...others].slice(0, mostCommands) };
}
