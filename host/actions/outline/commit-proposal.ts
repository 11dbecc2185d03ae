/*
 * Builds a commit proposal from the project name, the git state and a session summary. The name
 * becomes the scope, and the first changed file decides which of two message forms is used.
 */
import type { CommitHelperState } from "../../../shared/agent/execution-outline.ts";
import type { ProjectSummary, WorkspaceContext } from "../../../shared/workspace/workspace-context.ts";

export function buildCommitSuggestion(
  project: ProjectSummary,
  { git }: WorkspaceContext,
  sessionSummary: string,
): CommitHelperState {
  // "My App" becomes "my-app"; a name that the trimming leaves empty falls back to "workspace".
  const scope =
    project.name
      .toLowerCase()
      .replace(/[^\w-]+/g, "-")
      .replace(/^-+|-+$/g, "") || "workspace";
  // The label with which a turn words its summary would take three of the five words.
  const words = sessionSummary
    .replace(/^Latest task focus:/, "")
    .toLowerCase()
    .replace(/[^a-z0-9\s-]/g, "");
  const focus = words.trim().split(/\s+/, 5).join(" ");
  const [firstChange] = git.changedFiles;
  return {
    canCommit: git.available && firstChange !== undefined,
    suggestedMessage:
      firstChange === undefined
        ? `chore(${scope}): prepare workspace changes`
        : `feat(${scope}): ${focus || `update ${firstChange}`}`,
    lastCommitSummary: null,
  };
}
