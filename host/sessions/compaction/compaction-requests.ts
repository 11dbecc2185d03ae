// The three ways in which a compaction is asked for: by the budget, by the user, and again after a failure.

import type { CompactionReason } from "../../../shared/context/compaction-snapshot.ts";
import type { CompactContextRequest } from "../../../shared/context/context-requests.ts";
import type { InferenceAcceptance } from "../../../shared/session/session-requests.ts";
import { forgetRefusedLengths } from "../../context/budget/context-window.ts";
import type { ContextCompactionCoordinator } from "../../context/compaction/coordinator.ts";
import { getContextCompactionCoordinator } from "../../context/compaction/records.ts";
import { newCompactionOperationId } from "../../context/compaction/restart-rules.ts";
import { contextCompactionTargetModel, resolveCompactionProviderRoute } from "../../context/compaction/route.ts";
import { isCompactable } from "../../context/history/compacted-items.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { AcceptedRequest } from "../admission/queue/acceptances.ts";
import { requireSession, runtimeOfSession } from "../admission/session-operation.ts";
import type { JobAdmission } from "../scheduler/inference-job.ts";
import { enqueueCompactionJob } from "./compaction-job.ts";
import { type CompactionNotice, reportCompaction } from "./progress.ts";

/**
 * A notice of null clears the one in the queue's snapshot, while a missing notice leaves it as it
 * is.
 */
type Answer = Pick<AcceptedRequest, "status" | "reason" | "execution"> & { notice?: string | null };

/**
 * Given when a compaction is already pending, or when the coordinator refuses a new request.
 */
const busy: Answer = {
  status: "rejected",
  reason: "session_busy",
  execution: { state: "compacting", activeSlot: true },
};

/**
 * Turns what the scheduler said about the job into the answer for the requester.
 */
const answers: Record<JobAdmission["status"], Answer> = {
  running: { status: "running", reason: null, execution: { state: "compacting" }, notice: null },
  queued: { status: "queued", reason: "compaction_waiting", notice: "正在等待压缩上下文" },
  rejected: { status: "rejected", reason: "queue_full" },
};

/**
 * A running retry still carries the earlier failure as its reason, and a rejected one reports the
 * thread as paused.
 */
const retryAnswers: Record<JobAdmission["status"], Answer> = {
  running: { ...answers.running, reason: "compaction_failed", notice: "正在重试压缩上下文" },
  queued: { ...answers.queued, notice: "正在等待重试压缩上下文" },
  rejected: { ...answers.rejected, execution: { state: "paused" } },
};

/**
 * Only tells whether a compaction is due and requests none. A session held after a failure is
 * refused, so the same failure does not repeat itself until the hold is lifted.
 */
export function shouldAutomaticallyCompact(host: CorvantaBackendHost, sessionId: string): boolean {
  const session = host.sessions.get(sessionId);
  if (!session || host.compactionPausedSessions.has(sessionId)) return false;
  if (host.pendingCompactionsBySession.has(sessionId)) return false;
  // Reaching the threshold is not enough: the history must also hold something that can be
  // compacted.
  return host.getSessionContextBudget(session).shouldCompact && isCompactable(host.contextManager.items(sessionId));
}

/** Returns null when a compaction is pending or running already. */
export function enqueueAutomaticCompaction(host: CorvantaBackendHost, sessionId: string): JobAdmission | null {
  const session = host.sessions.get(sessionId);
  if (!session || host.pendingCompactionsBySession.has(sessionId)) return null;
  const coordinator = getContextCompactionCoordinator(host, session);
  // Must come before schedule, which takes the request id from the coordinator's current state.
  if (!requestAttempt(host, sessionId, coordinator, "threshold")) return null;
  return schedule(host, sessionId, coordinator, `automatic-compaction:${coordinator.current.requestId}`, {
    title: "Automatic context compaction requested",
    detail: "The context budget reached its threshold; queued input will continue after compaction.",
  }).admission;
}

/**
 * A mutation id answered before gets its remembered answer. Otherwise the coordinator must accept
 * the request before a job is scheduled for it.
 */
export function compactContext(host: CorvantaBackendHost, request: CompactContextRequest): InferenceAcceptance {
  const { sessionId, mutationId, reason } = request;
  const known = host.inferenceAcceptances.get(sessionId)?.get(mutationId);
  // A copy, so the caller cannot change the remembered answer. Once the compaction has ended, a
  // repeat sees the refreshed state here.
  if (known) return structuredClone(known);
  const coordinator = getContextCompactionCoordinator(host, requireSession(host, sessionId));
  const pending = host.pendingCompactionsBySession.get(sessionId);
  // With a compaction pending the coordinator is not even asked, so the attempt under way keeps
  // its reason and route.
  if (pending || !requestAttempt(host, sessionId, coordinator, reason)) {
    return accept(host, request, pending?.operationId ?? coordinator.current.requestId, busy);
  }
  const { operationId, admission } = schedule(host, sessionId, coordinator, mutationId, {
    title: "Context compaction requested",
    detail: "The session will compact at the next safe boundary; new input remains queued.",
  });
  return accept(host, request, operationId, answers[admission.status]);
}

/**
 * Takes up the failed attempt instead of requesting a new one, so requestAttempt is not called:
 * the job later offers its transaction to retryAfterFailure. Repeats are answered as in
 * compactContext.
 */
export function retryContextCompaction(host: CorvantaBackendHost, request: CompactContextRequest): InferenceAcceptance {
  const { sessionId, mutationId } = request;
  const known = host.inferenceAcceptances.get(sessionId)?.get(mutationId);
  if (known) return structuredClone(known);
  const coordinator = getContextCompactionCoordinator(host, requireSession(host, sessionId));
  if (!coordinator.canRetry()) {
    const execution = { state: "paused", contextSurfaceRevision: coordinator.surface.revision } as const;
    const { requestId } = coordinator.current;
    // The execution is left out when the coordinator has no request id, as there is then no
    // attempt to describe.
    const refusal = { status: "rejected", reason: "compaction_failed", ...(requestId && { execution }) } as const;
    return accept(host, request, requestId, refusal);
  }
  const pending = host.pendingCompactionsBySession.get(sessionId);
  // Scheduling a retry makes no new request of the coordinator, so this entry is what stops a
  // second retry under another mutation id.
  if (pending) return accept(host, request, pending.operationId, busy);

  // Done only after the checks, so a refused retry leaves the remembered lengths alone.
  forgetRefusedLengths(host);
  // The user may have mended the provider's settings since.
  coordinator.frozenRoute = host.resolveFrozenProviderRoute(sessionId) ?? coordinator.frozenRoute;
  const { operationId, admission } = schedule(host, sessionId, coordinator, mutationId, {
    title: "Context compaction retry requested",
    detail: "The failed compaction will retry at the next safe boundary; queued work remains paused.",
  });
  return accept(host, request, operationId, retryAnswers[admission.status]);
}

/**
 * Asks with safeBoundary false, because finding the boundary is left to the job. A result of false
 * means that the coordinator refused and nothing may be scheduled.
 */
function requestAttempt(
  host: CorvantaBackendHost,
  sessionId: string,
  coordinator: ContextCompactionCoordinator,
  reason: CompactionReason,
): boolean {
  const targetModelId = contextCompactionTargetModel(host, sessionId);
  const frozenRoute = resolveCompactionProviderRoute(host, sessionId);
  return coordinator.request({ reason, targetModelId, frozenRoute, safeBoundary: false }).status !== "rejected";
}

function schedule(
  host: CorvantaBackendHost,
  sessionId: string,
  coordinator: ContextCompactionCoordinator,
  mutationId: string,
  notice: Omit<CompactionNotice, "phase">,
): { operationId: string; admission: JobAdmission } {
  const operationId = newCompactionOperationId();
  const run = { sessionId, operationId, coordinator };
  runtimeOfSession(host, sessionId);
  // In place before the job is enqueued, so whatever looks for a pending compaction meanwhile
  // finds this one.
  host.pendingCompactionsBySession.set(sessionId, {
    mutationId,
    operationId,
    requestId: coordinator.current.requestId,
  });
  // The job does nothing before this call has returned, so the notice still comes first.
  const admission = enqueueCompactionJob(host, run);
  // A rejected job must leave no entry behind, or later requests would be turned away as busy with
  // nothing running to end it.
  if (admission.status === "rejected") host.pendingCompactionsBySession.delete(sessionId);
  else reportCompaction(host, run, { phase: "requested", ...notice });
  // The id is returned for a rejected job too, so the answer can name the operation.
  return { operationId, admission };
}

function accept(
  host: CorvantaBackendHost,
  { sessionId, mutationId }: CompactContextRequest,
  operationId: string,
  { notice, ...answer }: Answer,
): InferenceAcceptance {
  const queue = { ...host.getSessionInbox(sessionId).snapshot(), ...(notice !== undefined && { notice }) };
  const acceptance = host.queueAcceptance({
    ...answer,
    submission: null,
    queue,
    operationId,
    providerId: "compaction",
  });
  // Rejections are remembered as well: the same mutation id gets the same refusal again, and a
  // fresh try needs a new one.
  host.rememberInferenceAcceptance(sessionId, mutationId, acceptance);
  host.schedulePersist();
  return acceptance;
}
