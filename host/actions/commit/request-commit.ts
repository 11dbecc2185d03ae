import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { CommitContents } from "../../../shared/approvals/commit-contents.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import { executionContext } from "../../core/call-contexts.ts";
import { nowIso, timedId } from "../../core/clock.ts";
import { repositoryRootOf } from "../../core/programs/git.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { routineTaskContext } from "../../permissions/staging/routine-context.ts";
import { createRoutineTask, routineTaskPolicy } from "../../permissions/staging/routine-tasks.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";
import { currentResponse } from "../../sessions/state/live-session.ts";
import { refreshPanels } from "../executor/execution-history.ts";
import { COMMIT_ID, COMMIT_LABEL } from "./commit-commands.ts";
import { commitObstacle, readCommitContents } from "./commit-contents.ts";
import { executeCommitInternal } from "./run-commit.ts";

/**
 * The page's request to commit all changes: refused, staged as an approval, or under full access made at once. It is
 * repeated with what the user was shown when that has changed.
 */
export function createCommit(
  host: CorvantaBackendHost,
  { sessionId, message }: { sessionId: string; message?: string },
  shown?: CommitContents,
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
    return requestCommit(host, session, message?.trim() ?? "", shown);
  });
}

async function readyCommit(folder: string, shown?: CommitContents): Promise<CommitContents> {
  const obstacle = await commitObstacle(folder);
  if (obstacle) throw new Error(obstacle);
  return readCommitContents(folder, shown);
}

async function requestCommit(
  host: CorvantaBackendHost,
  session: Session,
  message: string,
  shown?: CommitContents,
): Promise<SessionResponse> {
  const refuse = (reason: string) =>
    host.finalizeCommandFailure(session, COMMIT_ID, COMMIT_LABEL, "git commit", reason);
  const { git } = host.workspaceContext;
  // The quick look also fails where git is slow, and where it refuses the repository and can itself say why.
  const isRepository = git.available || repositoryRootOf(session.workspacePath) !== null;
  if (!host.activeProject.path || !isRepository) return refuse("No git repository is connected for commit helper.");
  if (!message) return refuse("Commit message is required before creating a commit.");
  const nothing = "There are no uncommitted changes to commit.";
  if (git.available && git.changedFiles.length === 0) return refuse(nothing);

  const commit = await readyCommit(session.workspacePath, shown).catch(errorMessage);
  // That can take long, and a turn may have asked for something meanwhile.
  if (!host.sessions.has(session.id) || pendingApprovalOf(host, session.id)) return currentResponse(host, session.id);
  if (typeof commit === "string") return refuse(commit);
  if (commit.fileCount === 0) return refuse(nothing);
  const approval: ApprovalRequest = {
    id: timedId("approval"),
    kind: "commit",
    title: COMMIT_LABEL,
    detail: `Approval required before creating commit "${message}".`,
    permissionLabel: "Git commit approval",
    sessionId: session.id,
    commitMessage: message,
    commit,
    ...(shown && { askedAgain: true }),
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
