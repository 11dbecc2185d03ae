import { executionContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { refreshPanels } from "../executor/execution-history.ts";

/** Looks at a thread's folder again, since the user may have changed it with other programs. */
export function refreshRepository(host: CorvantaBackendHost, sessionId: string): Promise<void> {
  return executionContext.run(sessionId, async () => {
    const session = host.sessions.get(sessionId);
    if (!session) return;
    host.openSessionRuntime(session);
    await host.refreshWorkspaceContext();
    const { canCommit, lastCommitSummary } = host.commitHelper;
    const hasChanges = host.workspaceContext.git.changedFiles.length > 0;
    // The outcome of the last commit stays on show until there is something to commit again.
    if (!lastCommitSummary || canCommit !== hasChanges) refreshPanels(host, sessionId);
  });
}
