// A compaction between turns, as a job of the scheduler.
import { setTimeout as delay } from "node:timers/promises";
import { getContextCompactionCoordinator } from "../../context/compaction/records.ts";
import { contextCompactionTargetModel } from "../../context/compaction/route.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { requireSession, runtimeOfSession } from "../admission/session-operation.ts";
import type { JobAdmission } from "../scheduler/inference-job.ts";
import { resourceLeaseForProviderCall } from "../scheduler/resource-leases.ts";
import { buildAttempt, completeCompaction, failCompaction, isAbandoned } from "./attempt.ts";
import type { CompactionRun } from "./progress.ts";
import { isCompactionSafeBoundary, isHeldByApproval } from "./safe-boundary.ts";

const boundaryPollMs = 25;

export function enqueueCompactionJob(host: CorvantaBackendHost, run: CompactionRun): JobAdmission {
  const { sessionId, operationId, coordinator } = run;
  host.scheduledCompactionOperationIds.add(operationId);
  const admission = host.inferenceScheduler.enqueue({
    id: operationId,
    sessionId,
    submissionId: null,
    operationId,
    providerId: coordinator.frozenRoute?.providerId ?? "compaction",
    priority: "compaction",
    resource: resourceLeaseForProviderCall(requireSession(host, sessionId).workspacePath),
    run: (signal) =>
      executeContextCompaction(host, run, signal).finally(() =>
        host.scheduledCompactionOperationIds.delete(operationId),
      ),
  });
  if (admission.status === "rejected") host.scheduledCompactionOperationIds.delete(operationId);
  return admission;
}

/** Gives a job to a pending compaction that has none: after a restart, or once an approval no longer holds it. */
export function resumeDeferredCompaction(host: CorvantaBackendHost, sessionId: string): void {
  const session = host.sessions.get(sessionId);
  const operationId = host.pendingCompactionsBySession.get(sessionId)?.operationId;
  if (!session || !operationId || isHeldByApproval(host, sessionId)) return;
  if (host.scheduledCompactionOperationIds.has(operationId)) return;
  const coordinator = getContextCompactionCoordinator(host, session);
  const { state } = coordinator.current;
  if (state === "requested" || state === "waiting") enqueueCompactionJob(host, { sessionId, operationId, coordinator });
}

async function executeContextCompaction(host: CorvantaBackendHost, run: CompactionRun, signal: AbortSignal) {
  const { sessionId, operationId } = run;
  const runtime = runtimeOfSession(host, sessionId);
  let isDone = false;
  while (!isDone && (await waitForCompactionSafeBoundary(host, run, signal))) {
    // A turn may have entered the chain first, so everything is checked again.
    isDone = await runtime.runExclusive(async () => {
      if (isCalledOff(host, run, signal)) return true;
      if (isHeldByApproval(host, sessionId)) giveWay(host, run);
      else if (isCompactionSafeBoundary(host, sessionId, operationId)) await compact(host, run, signal);
      else return false;
      return true;
    });
  }
}

/**
 * Waits outside the session's exclusive chain, in which the awaited work could never end, and never for an approval.
 * Returns false when the job was called off.
 */
async function waitForCompactionSafeBoundary(host: CorvantaBackendHost, run: CompactionRun, signal: AbortSignal) {
  const { sessionId, operationId } = run;
  while (!isCalledOff(host, run, signal)) {
    if (isHeldByApproval(host, sessionId) || isCompactionSafeBoundary(host, sessionId, operationId)) return true;
    await delay(boundaryPollMs);
  }
  return false;
}

/** Whoever calls the job off takes care of the pending compaction: a turn that runs it itself, a deletion, the next start. */
function isCalledOff(host: CorvantaBackendHost, { sessionId }: CompactionRun, signal: AbortSignal): boolean {
  return signal.aborted || isAbandoned(host, sessionId);
}

/** Gives the slot back and stays pending. A retry can't wait like that, so it ends as the failure that it was. */
function giveWay(host: CorvantaBackendHost, run: CompactionRun): void {
  host.scheduledCompactionOperationIds.delete(run.operationId);
  if (run.coordinator.canRetry()) failCompaction(host, run);
}

async function compact(host: CorvantaBackendHost, run: CompactionRun, abortSignal: AbortSignal): Promise<void> {
  const { sessionId, coordinator } = run;
  const reason = coordinator.current.reason ?? "manual";
  // A retry needs a fresh transaction too: the old one holds a dead abort signal, and perhaps a turn's size check.
  const targetModelId = contextCompactionTargetModel(host, sessionId);
  const attempt = buildAttempt(host, run, { reason, targetModelId, abortSignal });
  const result = (await coordinator.retryAfterFailure(attempt)) ?? (await coordinator.compactAtSafeBoundary(attempt));
  if (isAbandoned(host, sessionId)) return;
  if (result.status === "completed") completeCompaction(host, run);
  else failCompaction(host, run);
}
