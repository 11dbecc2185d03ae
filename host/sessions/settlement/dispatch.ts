import { compareSubmissionPriority } from "../../../shared/session/queue/submission-rules.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { newOperationId, submissionJobId } from "../admission/agent-turn.ts";
import { pendingApprovalOf } from "./pending-approval.ts";
import { fixRoute } from "./turn-route.ts";

/** States in which the skills of an expert are still being made ready. */
const preparingStates = ["awaiting_approval", "installing", "ready"];

/** True while something has to end before the session's next prompt may begin. */
export function isSubmissionDispatchPaused(host: CorvantaBackendHost, sessionId: string): boolean {
  return (
    host.userPausedSessions.has(sessionId) ||
    host.compactionPausedSessions.has(sessionId) ||
    host.pausedPromptSessions.has(sessionId) ||
    host.pendingCompactionsBySession.has(sessionId) ||
    host.approvalContinuationsBySession.has(sessionId) ||
    pendingApprovalOf(host, sessionId) !== null ||
    preparingStates.includes(host.expertPreparations.get(sessionId)?.state ?? "")
  );
}

/** To be called whenever something ends that held the session's queue back. */
export function resumePausedSessionQueue(host: CorvantaBackendHost, sessionId: string): void {
  if (!host.sessions.has(sessionId)) return;
  host.resumeDeferredCompaction(sessionId);
  host.reviveExpertPreparation(sessionId);
  if (host.isSubmissionDispatchPaused(sessionId)) return;
  const inbox = host.getSessionInbox(sessionId);
  for (const item of inbox.snapshot().items.toSorted(compareSubmissionPriority)) {
    const { submissionId, status } = item;
    // A prompt that was taken up again while the queue was held has no job yet either.
    const resumedOperationId = status === "claimed" ? item.operationId : null;
    const awaitsJob = status === "queued" || status === "steering" || resumedOperationId !== null;
    if (!awaitsJob || host.registeredSubmissionJobs.has(submissionJobId(submissionId))) continue;
    host.registerSubmissionJob({
      sessionId,
      submissionId,
      operationId: resumedOperationId ?? newOperationId(),
      mutationIdPrefix: `resume:${submissionId}`,
      frozenRoute: fixRoute(host, item),
    });
  }
  host.sessionInboxSnapshots.set(sessionId, inbox.snapshot());
}
