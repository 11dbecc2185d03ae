// Under full access, routine local work doesn't wait for the user, as long as no rule would ask and its turn is current.

import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { executionAbortContext } from "../../core/call-contexts.ts";
import { getLatestUserTurnMessageId } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";
import { currentResponse } from "../../sessions/state/live-session.ts";
import { continueByKind } from "../approvals/continuations/continue-by-kind.ts";
import { actionUnderWay, whileUnderWay } from "../approvals/interrupted-actions.ts";
import { isRoutineLocalTask } from "../grants/routine-local-task.ts";
import { assessFileTargets } from "../security/assess-file-targets.ts";
import { canonicalSecurityPath } from "../security/canonical-path.ts";
import { fileRulesOf } from "../security/file-rules.ts";
import { type RoutineTaskContext, routineTaskContext } from "./routine-context.ts";

type Decision = "allow" | "ask" | "deny";

/**
 * Both conditions are needed: a session that is unknown or has no workspace never counts as having
 * full access, whatever its owner was granted.
 */
export function routineTaskFullAccess(host: CorvantaBackendHost, sessionId: string): boolean {
  return (
    !!host.sessions.get(sessionId)?.workspacePath && host.permissionAccess.isFullAccess(host.permissionOwner(sessionId))
  );
}

/**
 * Tells whether work may still go on for this session. Outside a routine task, a live owner that
 * is neither stopped nor aborted is enough. Inside one, the session, operation, submission and
 * latest user message must also be those the task began with: a task begun for message m1 is out
 * of date as soon as the user sends m2.
 */
export function routineTaskOwnerIsCurrent(host: CorvantaBackendHost, sessionId: string): boolean {
  const owner = host.getLiveContinuationOwner(sessionId);
  const isStopped = host.cancelledSessions.has(sessionId) || host.userPausedSessions.has(sessionId);
  if (!owner || isStopped || executionAbortContext.getStore()?.aborted) return false;
  const task = routineTaskContext.getStore();
  return (
    !task ||
    (task.approval.sessionId === sessionId &&
      task.operationId === host.operationIdBySession.get(sessionId) &&
      task.submissionId === host.submissionIdBySession.get(sessionId) &&
      task.turnMessageId === getLatestUserTurnMessageId(owner.session))
  );
}

/**
 * Takes down the ids as they are now, for `routineTaskOwnerIsCurrent` to compare with later. An id
 * that is missing now must still be missing then. An approval that belongs to an older turn keeps
 * that turn's message id, so its task isn't current from the start.
 */
export function createRoutineTask(
  host: CorvantaBackendHost,
  session: Session,
  approval: ApprovalRequest,
): RoutineTaskContext {
  return {
    approval,
    operationId: host.operationIdBySession.get(session.id),
    submissionId: host.submissionIdBySession.get(session.id),
    turnMessageId: approval.turnMessageId ?? getLatestUserTurnMessageId(session),
  };
}

/**
 * Only knowledge base writes and commits are looked at more closely. The "allow" for other kinds
 * relies on `tryAutoContinueRoutineApproval` having sorted out what isn't routine before it gets
 * here.
 */
export function routineTaskPolicy(host: CorvantaBackendHost, session: Session, approval: ApprovalRequest): Decision {
  if (approval.kind === "kb_write") return articleWritePolicy(host, session.id, approval);
  if (approval.kind !== "commit") return "allow";
  const commands = host.commitCommandSuggestions(session, approval.commitMessage ?? "");
  const decisions = commands.map((command) => host.commandPermission(session, command)?.decision);
  // The strictest answer wins. One "deny" among the commit's commands denies it; otherwise each
  // must be an explicit "allow", so "allow" next to a command without a decision gives "ask".
  if (decisions.includes("deny")) return "deny";
  return decisions.every((decision) => decision === "allow") ? "allow" : "ask";
}

function articleWritePolicy(
  host: CorvantaBackendHost,
  sessionId: string,
  { knowledgeBase: write }: ApprovalRequest,
): Decision {
  if (!write) return "ask";
  // An empty batch is treated like a missing one: the write itself is then the only item.
  const items = write.batch?.length ? write.batch : [write];
  // The proposal may have changed or gone since the approval was made. Each must still be pending
  // for the same article, and the path must still be the article's own. Both paths are made
  // canonical first, so that two spellings of one place count as equal.
  const areAsProposed = items.every(
    ({ proposalId, articleId, targetPath }) =>
      host.knowledgeBase.getPendingWrite(proposalId)?.articleId === articleId &&
      canonicalSecurityPath(targetPath) === canonicalSecurityPath(host.knowledgeBase.pathForArticle(articleId)),
  );
  // Appending keeps the old text and is exempt. Replacing an article whose text isn't known in
  // this session goes to the user.
  const replacesUnknown =
    !write.append && items.some(({ targetPath }) => !host.knownTexts.isKnown(sessionId, targetPath));
  if (!areAsProposed || replacesUnknown) return "ask";
  const { decision, reason, recursivePreflight } = assessFileTargets(
    items.map(({ targetPath }) => ({ path: targetPath })),
    fileRulesOf(host),
    { signal: executionAbortContext.getStore() },
  );
  if (decision === "deny") return "deny";
  // A plain "ask" from the assessment isn't enough to stop here; a configured rule, a sensitive
  // path or an incomplete look through the targets is.
  return reason === "configured_ask" || reason === "sensitive_path" || !recursivePreflight.complete ? "ask" : "allow";
}

/** Null when the caller has to stage the approval as usual. */
export async function tryAutoContinueRoutineApproval(
  host: CorvantaBackendHost,
  session: Session,
  approval: ApprovalRequest,
): Promise<SessionResponse | null> {
  const { id, title, permissionLabel, turnMessageId } = approval;
  // Gives the response that stands in the way, or a falsy value. Ownership is checked only inside
  // a routine task, which is why the same function checks more on its second call, made within the
  // new context.
  const obstacle = () => {
    if (routineTaskContext.getStore() && !routineTaskOwnerIsCurrent(host, session.id)) {
      return host.composeUnavailableResponse(session.id, "The routine task owner is no longer current.");
    }
    return pendingApprovalOf(host, session.id) && currentResponse(host, session.id);
  };
  const before = obstacle();
  if (before || !isRoutineLocalTask(approval) || !routineTaskFullAccess(host, session.id)) return before;

  return routineTaskContext.run(createRoutineTask(host, session, approval), async () => {
    const prompt = session.messages.find((message) => message.id === turnMessageId && message.role === "user");
    // This wait can outlast a pause, a new message or a change of access, so the obstacle and the
    // full access are both checked again after it.
    if (prompt?.expertContext) await host.verifyExpertDependencyFacts(session.id, prompt.id, prompt.expertContext);
    const after = obstacle();
    if (after || !routineTaskFullAccess(host, session.id)) return after;

    const decision = routineTaskPolicy(host, session, approval);
    // A denial ends the action as failed instead of returning null, since null would make the
    // caller put it before the user after all.
    if (decision === "deny") {
      return host.finalizeCommandFailure(session, id, title, permissionLabel, "Access denied by Security Center.");
    }
    // A commit goes its own routine way.
    if (decision !== "allow" || approval.kind === "commit") return null;
    return whileUnderWay(host, session.id, actionUnderWay(approval), () => continueByKind(host, session, approval));
  });
}

/** For the start of work that may be part of a routine task: the response with which it has to stop, or null. */
export function interruptedRoutineTask(host: CorvantaBackendHost, session: Session): SessionResponse | null {
  const task = routineTaskContext.getStore();
  // Outside a routine task there is nothing to interrupt, so ordinary work passes.
  if (!task) return null;
  if (!routineTaskOwnerIsCurrent(host, session.id)) {
    return host.composeUnavailableResponse(session.id, "The task is paused, cancelled, or no longer current.");
  }
  if (routineTaskFullAccess(host, session.id)) return null;
  // Full access was withdrawn while the task was going on, so its approval is now put to the user
  // after all. One that is already pending is left in place and not overwritten.
  if (!pendingApprovalOf(host, session.id)) host.createPendingApproval(task.approval);
  host.schedulePersist();
  return currentResponse(host, session.id);
}
