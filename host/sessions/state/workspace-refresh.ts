import { sameWorkspacePath } from "../../../shared/paths.ts";
import { lookAtWorkspace } from "../../context/workspace/look-at-workspace.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** Looks at the folder of the focused work again. Given an objective, it also plans anew from what it finds. */
export async function refreshWorkspaceContext(host: CorvantaBackendHost, objective?: string): Promise<void> {
  const project = host.activeProject;
  const context = await lookAtWorkspace(host, project.path);
  // Another folder may have been chosen meanwhile.
  if (!sameWorkspacePath(host.activeProject.path, project.path)) return;
  host.workspaceContext = context;
  if (objective === undefined) return;
  host.executionOutline = host.deriveExecutionOutline(project, context, objective);
  host.commitHelper = host.buildCommitSuggestion(project, context, objective);
}
