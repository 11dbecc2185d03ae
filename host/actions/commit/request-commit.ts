import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { executionContext } from "../../core/call-contexts.ts";
import { nowIso, timedId } from "../../core/clock.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { routineTaskContext } from "../../permissions/staging/routine-context.ts";
import { createRoutineTask, routineTaskPolicy } from "../../permissions/staging/routine-tasks.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";
import { currentResponse } from "../../sessions/state/live-session.ts";
import { refreshPanels } from "../executor/execution-history.ts";
import { COMMIT_ID, COMMIT_LABEL } from "./commit-commands.ts";
import { commitObstacle, readCommitContents } from "./commit-contents.ts";
import { executeCommitInternal } from "./run-commit.ts";

/** The page's request to commit all changes: refused, staged as an approval, or under full access made at once. */
export function createCommit(
  host: CorvantaBackendHost,
  { sessionId, message }: { sessionId: string; message?: string },
): Promise<SessionResponse> {
  const gone = () => host.composeUnavailableResponse(sessionId, "The requested commit session is no longer available.");
  return executionContext.run(sessionId, async () => {
    const asked = host.sessions.get(sessionId);
    if (!asked) return gone();
    host.openSessionRuntime(asked);
    // The user may have changed files since the folder was last looked at.
    await host.refreshWorkspaceContext();
    const session = host.sessions.get(sessionId);
    if (!session) return gone();
    // A turn may depend on the approval that waits, so nothing takes its place.
    if (pendingApprovalOf(host, sessionId)) return currentResponse(host, sessionId);
    return requestCommit(host, session, message?.trim() ?? "");
  });
}

async function requestCommit(host: CorvantaBackendHost, session: Session, message: string): Promise<SessionResponse> {
  const refuse = (reason: string) =>
    host.finalizeCommandFailure(session, COMMIT_ID, COMMIT_LABEL, "git commit", reason);
  const { git } = host.workspaceContext;
  if (!host.activeProject.path || !git.available) return refuse("No git repository is connected for commit helper.");
  if (!message) return refuse("Commit message is required before creating a commit.");
  if (git.changedFiles.length === 0) return refuse("There are no uncommitted changes to commit.");

  const obstacle = await commitObstacle(session.workspacePath);
  if (obstacle) return refuse(obstacle);
  const commit = await readCommitContents(session.workspacePath);
  const approval: ApprovalRequest = {
    id: timedId("approval"),
    kind: "commit",
    title: COMMIT_LABEL,
    detail: `Approval required before creating commit "${message}".`,
    permissionLabel: "Git commit approval",
    sessionId: session.id,
    commitMessage: message,
    commit,
    createdAt: nowIso(),
  };
  const decision = host.routineTaskFullAccess(session.id) ? routineTaskPolicy(host, session, approval) : "ask";
  if (decision === "deny") return refuse("Command access denied by Security Center.");
  if (decision === "allow") {
    const task = createRoutineTask(host, session, approval);
    return routineTaskContext.run(task, () => executeCommitInternal(host, session, message));
  }
  refreshPanels(host, session.id);
  return host.requestApproval(approval, {
    summary: `Approval requested for commit "${message}".`,
    text: `Approval is required before creating commit "${message}".`,
  });
}
