// Stands for the planning of actions and the commit helper while the host lacks them: nothing is suggested.
import type { CommitHelperState, ExecutionOutline } from "../../../shared/agent/execution-outline.ts";
import type { ProjectSummary, WorkspaceContext } from "../../../shared/session/workspace-context.ts";

export function deriveExecutionOutline(
  _project: ProjectSummary,
  _workspaceContext: WorkspaceContext,
  objective: string,
): ExecutionOutline {
  return { mode: "plan", objective, suggestedCommands: [], targetFiles: [], checkpoints: [] };
}

export function buildCommitSuggestion(
  _project: ProjectSummary,
  _workspaceContext: WorkspaceContext,
  _sessionSummary: string,
): CommitHelperState {
  return { canCommit: false, suggestedMessage: "", lastCommitSummary: null };
}
