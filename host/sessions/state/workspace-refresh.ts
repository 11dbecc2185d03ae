import { sameWorkspacePath } from "../../../shared/paths.ts";
import { lookAtWorkspace } from "../../context/workspace/look-at-workspace.ts";
import { settlesWithin } from "../../core/settles-within.ts";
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

const MAX_WAIT_MS = 200;

/**
 * Looks at the folder after an action of the thread. In a large repository git takes seconds: a turn doesn't wait for that
 * after each action, and what changes during a look is seen by one more.
 */
export async function noticeWorkspaceChanges(host: CorvantaBackendHost, sessionId: string): Promise<void> {
  const underWay = host.workspaceLooks.get(sessionId);
  if (underWay) {
    underWay.isOutdated = true;
    return;
  }
  const look = { isOutdated: true };
  host.workspaceLooks.set(sessionId, look);
  const lookUntilCurrent = async () => {
    try {
      while (look.isOutdated && !host.disposed) {
        look.isOutdated = false;
        await host.refreshWorkspaceContext();
      }
    } finally {
      host.workspaceLooks.delete(sessionId);
    }
  };
  await settlesWithin(lookUntilCurrent(), MAX_WAIT_MS);
}
