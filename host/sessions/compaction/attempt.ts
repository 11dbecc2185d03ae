// The start and the two ends of an attempt, whether a job of its own runs it or a turn.
import type { InferenceAcceptance } from "../../../shared/session/session-requests.ts";
import { forgetRefusedLengths } from "../../context/budget/context-window.ts";
import { buildCompactionTransaction, type CompactionPlan } from "../../context/compaction/commit.ts";
import { getContextCompactionCoordinator, persistCompactionProjection } from "../../context/compaction/records.ts";
import type { CompactionTransaction } from "../../context/compaction/transaction.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { requireSession } from "../admission/session-operation.ts";
import { queueAround } from "../queue/shorter-queues.ts";
import { executionOf } from "../settlement/session-execution.ts";
import { type CompactionRun, reportCompaction } from "./progress.ts";

const details = {
  scheduled: {
    running: "The current session reached a safe boundary and is rebuilding its context surface.",
    completed: "The conversation history was compacted.",
    failed: "Queued work remains paused.",
  },
  inline: {
    running: "Compacting the conversation history before the next provider request.",
    completed: "Continuing the same task with the compacted history.",
    failed: "The current task remains paused.",
  },
};

/**
 * A run with a continuingOperation belongs to a task that goes on afterwards, and its texts say
 * so.
 */
const detailsOf = (run: CompactionRun) => (run.continuingOperation ? details.inline : details.scheduled);

/**
 * Building an attempt reports nothing yet, since the running notice waits in the onStarted
 * callback. The job relies on this: it offers the same attempt first as a retry and then, if that
 * gives null, as a first compaction.
 */
export function buildAttempt(
  host: CorvantaBackendHost,
  run: CompactionRun,
  plan: CompactionPlan,
): CompactionTransaction {
  const notice = { phase: "running", title: "Context compaction running", detail: detailsOf(run).running } as const;
  return {
    ...buildCompactionTransaction(host, run.sessionId, plan),
    onStarted: () => reportCompaction(host, run, notice),
  };
}

/** A quitting host records no end: the next start finds the attempt interrupted. */
export function isAbandoned(host: CorvantaBackendHost, sessionId: string): boolean {
  // A session that has left the map counts as well. The job asks again after its awaited work,
  // before either end writes anything.
  return host.disposed || !host.sessions.has(sessionId);
}

/**
 * Lifts the hold of an earlier failure, records the new revisions, clears the pending entry and
 * reports. The queue is resumed last, when all of this is in place.
 */
export function completeCompaction(host: CorvantaBackendHost, run: CompactionRun): void {
  const { sessionId, coordinator } = run;
  host.compactionPausedSessions.delete(sessionId);
  host.sessionRuntimeRegistry.require(sessionId).setRevisions({
    contextSurfaceRevision: coordinator.surface.revision,
    queueRevision: host.getSessionInbox(sessionId).snapshot().revision,
  });
  // Kept in a variable because the entry is gone by the time the queue's turn comes, after the
  // notice.
  const wasPending = endPendingCompaction(host, run, null);
  const detail = detailsOf(run).completed;
  reportCompaction(host, run, { phase: "completed", title: "Context compaction completed", detail });
  if (wasPending) host.resumePausedSessionQueue(sessionId);
}

/**
 * Has two outcomes. Under a user pause the compaction adds no hold of its own and is reported as
 * stopped. Otherwise the session is held until a later attempt completes or endCompactionPause
 * lets it go.
 */
export function failCompaction(host: CorvantaBackendHost, run: CompactionRun): void {
  const { sessionId, coordinator } = run;
  if (host.userPausedSessions.has(sessionId)) {
    // The user's pause holds the queue, and its end lets the thread go on.
    coordinator.current = { ...coordinator.current, queuePaused: false };
    endPendingCompaction(host, run, "compaction_failed");
    reportCompaction(host, run, { phase: "stopped", title: "Context compaction stopped", detail: "" });
    return;
  }
  // Added before the pending entry goes, so the session is held by one or the other throughout.
  // Automatic compaction is refused on either.
  host.compactionPausedSessions.add(sessionId);
  endPendingCompaction(host, run, "compaction_failed");
  const detail = coordinator.current.error ?? detailsOf(run).failed;
  reportCompaction(host, run, { phase: "failed", title: "Context compaction failed", detail });
}

/** Lets the thread go on after a failed compaction: another comes by itself if it is still needed. */
export function endCompactionPause(host: CorvantaBackendHost, sessionId: string): void {
  // Comes before the check, so it also happens for a session that no compaction holds.
  forgetRefusedLengths(host);
  // A pending compaction, such as a retry, keeps the hold, and its own end decides about it.
  if (!host.compactionPausedSessions.has(sessionId) || host.pendingCompactionsBySession.has(sessionId)) return;
  host.compactionPausedSessions.delete(sessionId);
  const coordinator = getContextCompactionCoordinator(host, requireSession(host, sessionId));
  coordinator.current = { ...coordinator.current, queuePaused: false };
  // Persisted before the queue is resumed, so the stored projection no longer says paused when
  // work goes on.
  persistCompactionProjection(host, sessionId, coordinator);
  host.resumePausedSessionQueue(sessionId);
}

/** Comes before the last notice, which would otherwise show the thread at work. Returns false when none was pending. */
function endPendingCompaction(
  host: CorvantaBackendHost,
  run: CompactionRun,
  reason: InferenceAcceptance["reason"],
): boolean {
  const pending = host.pendingCompactionsBySession.get(run.sessionId);
  if (!pending) return false;
  // Removed before the acceptance is refreshed, so the execution written there is worked out
  // without a pending compaction.
  host.pendingCompactionsBySession.delete(run.sessionId);
  host.scheduledCompactionOperationIds.delete(pending.operationId);
  // Uses the id of the pending entry, which is the one the requester was given; the run may carry
  // another.
  refreshCompactionAcceptance(host, { ...run, operationId: pending.operationId }, pending.mutationId, reason);
  return true;
}

/** A repeat of the request that asked for the compaction is told how it ended. */
function refreshCompactionAcceptance(
  host: CorvantaBackendHost,
  { sessionId, operationId, coordinator }: CompactionRun,
  mutationId: string,
  reason: InferenceAcceptance["reason"],
): void {
  const acceptances = host.inferenceAcceptances.get(sessionId);
  const acceptance = acceptances?.get(mutationId);
  // An automatic compaction has no remembered acceptance under its mutation id, so there is
  // nothing to refresh for it.
  if (!acceptances || !acceptance) return;
  const queue = host.getSessionInbox(sessionId).snapshot();
  // The status of the first answer stays. A null reason means success and gives the state
  // "completed", any other gives "paused".
  acceptances.set(mutationId, {
    ...acceptance,
    reason,
    queue: queueAround(queue, null),
    execution: {
      ...executionOf(host, host.sessionRuntimeRegistry.require(sessionId).snapshot()),
      operationId,
      providerId: "compaction",
      state: reason ? "paused" : "completed",
      activeSlot: false,
      contextSurfaceRevision: coordinator.surface.revision,
      queueRevision: queue.revision,
    },
  });
}
