/*
 * Builds one runtime_step event out of what the host holds about a session and pushes it. The
 * state comes from several places: the runtime snapshot, the pending approval, the queue, the
 * compaction record and the user's pause. None of them is written here, so a caller has to change
 * them first and publish afterwards. In the execution state a confirmed pause outranks an
 * approval, which outranks the runtime's own state.
 */
import { sharedCompactionSnapshot } from "../../context/compaction/records.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { createRuntimeStep } from "../events/steps/runtime-step.ts";
import { pendingApprovalOf } from "./pending-approval.ts";
import { executionOf } from "./session-execution.ts";
import { isUserPauseConfirmed, userPauseSummary } from "./user-pause.ts";

/** Tells the page who owns the session now, after a turn has begun, or an approval or a pause has come or gone. */
export function publishSessionLifecycleProjection(
  host: CorvantaBackendHost,
  sessionId: string,
  detail: string,
  title?: string,
): void {
  const runtime = host.sessionRuntimeRegistry.get(sessionId)?.snapshot();
  if (!host.sessions.has(sessionId) || !runtime) return;
  const approval = pendingApprovalOf(host, sessionId);
  const queue = host.getSessionInbox(sessionId).snapshot();
  const compaction = host.compactionSnapshots.get(sessionId);
  // The host's map steps in when the snapshot names no operation. Either one marks the slot as
  // active below.
  const operationId = runtime.operationId ?? host.operationIdBySession.get(sessionId) ?? null;
  const state = approval ? "awaiting_approval" : runtime.state;
  // Without an approval the usual title speaks of a resolved one, so a caller with other news,
  // such as a turn that has begun, has to pass its own.
  const [kind, status, usualTitle] = approval
    ? (["approval", "pending", "Approval requested"] as const)
    : (["runtime", "active", "Approval resolved"] as const);
  host.pushRuntimeEvent({
    type: "runtime_step",
    sessionId,
    operationId: operationId ?? undefined,
    submissionId: host.submissionIdBySession.get(sessionId),
    turnMessageId: runtime.turnMessageId,
    runtimeSummary: userPauseSummary(host, sessionId) ?? runtime.runtimeSummary,
    step: createRuntimeStep(kind, title ?? usualTitle, detail, status, runtime.turnMessageId),
    runtimeSteps: runtime.runtimeSteps,
    queue,
    // The user may have gone on without one that failed.
    ...(compaction?.state === "failed" && { compaction: sharedCompactionSnapshot(compaction) }),
    execution: {
      ...executionOf(host, runtime),
      operationId,
      activeSlot: runtime.activeSlot || approval !== null || operationId !== null,
      state: isUserPauseConfirmed(host, sessionId) ? "paused" : state,
      queueRevision: queue.revision,
      pendingApprovalId: approval?.id ?? null,
    },
  });
}
