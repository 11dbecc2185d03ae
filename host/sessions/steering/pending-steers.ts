// A steered prompt waits here until the running turn's next model call takes it in, or the turn ends without it.

import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { PendingSteerInput } from "../admission/admission-state.ts";

/** The abort reason of a model request that starts again with new steering. Compared by identity. */
export const PROVIDER_STEERING_INTERRUPTION = Object.freeze(new Error("The request was interrupted for steering."));

export function interruptProviderForSteering(
  host: CorvantaBackendHost,
  sessionId: string,
  operationId: string,
  turnMessageId: string,
): void {
  const request = host.steerableProviderRequestsBySession.get(sessionId);
  if (request?.operationId !== operationId || request.turnMessageId !== turnMessageId) return;
  request.controller.abort(PROVIDER_STEERING_INTERRUPTION);
}

/** For a steered prompt that is edited or taken back: a request that tells the model of it starts again without that. */
export function interruptForChangedSteer(host: CorvantaBackendHost, sessionId: string, submissionId: string): void {
  const steer = pendingSteersOf(host, sessionId).find((pending) => pending.submissionId === submissionId);
  const request = host.steerableProviderRequestsBySession.get(sessionId);
  if (steer && steer.operationId === request?.operationId) request.controller.abort(PROVIDER_STEERING_INTERRUPTION);
}

/** The steering that the operation may take in now, as it reads in the queue: an edit made meanwhile wins. */
export function pendingSteersForInjection(
  host: CorvantaBackendHost,
  sessionId: string,
  operationId: string,
): PendingSteerInput[] {
  const pending = pendingSteersOf(host, sessionId).filter((steer) => steer.operationId === operationId);
  if (pending.length === 0 || !host.isCompactionSafeBoundary(sessionId, operationId)) return [];
  return pending.flatMap((steer) => {
    const item = host.getSessionInbox(sessionId).get(steer.submissionId);
    return item?.status === "steering" && item.deliveryMode === "steer" ? [{ ...steer, prompt: item.prompt }] : [];
  });
}

/** Completes the steered prompts that the model has answered. */
export function consumePendingSteers(
  host: CorvantaBackendHost,
  sessionId: string,
  operationId: string,
  turnMessageId: string,
  injected: readonly Pick<PendingSteerInput, "submissionId">[],
): void {
  if (injected.length === 0) return;
  const inbox = host.getSessionInbox(sessionId);
  for (const { submissionId } of injected) {
    const mutationId = `steer-consume:${operationId}:${submissionId}:${turnMessageId}`;
    const consumed = inbox.consumeSteer(submissionId, { mutationId, operationId, turnMessageId });
    removePendingSteer(host, sessionId, submissionId);
    if (!consumed.ok) continue;
    logSteering(host, sessionId, "consumed", { operationId, turnMessageId, submissionId });
    // The queue may have been resumed meanwhile, and given the prompt a job again.
    host.withdrawSubmissionJob(submissionId);
    host.refreshSubmissionAcceptance(sessionId, submissionId, "completed", consumed.submission, consumed.snapshot);
    host.recordSessionQueueSnapshot(sessionId, consumed.snapshot, submissionId);
  }
  host.schedulePersist();
}

/** The operation has ended: steering that it never took in waits with its turn for an approval, or runs as its own. */
export function fallbackPendingSteers(host: CorvantaBackendHost, sessionId: string, operationId: string): void {
  const pending = pendingSteersOf(host, sessionId);
  const submissionIds = pending.filter((steer) => steer.operationId === operationId).map((steer) => steer.submissionId);
  if (submissionIds.length === 0) return;
  logSteering(host, sessionId, "fallback", { operationId, reason: "operation_ended_before_injection", submissionIds });
  for (const submissionId of submissionIds) removePendingSteer(host, sessionId, submissionId);
  host.recordSessionQueueSnapshot(sessionId, host.getSessionInbox(sessionId).snapshot());
  host.schedulePersist();
  host.resumePausedSessionQueue(sessionId);
}

/** A turn that goes on takes up its steering again: the model may have been told of it already, and must not be twice. */
export function resumePendingSteers(
  host: CorvantaBackendHost,
  sessionId: string,
  operationId: string,
  turnMessageId: string | null,
): void {
  for (const { submissionId, status, prompt, steeringMessage } of host.getSessionInbox(sessionId).snapshot().items) {
    if (status !== "steering" || steeringMessage?.turnMessageId !== turnMessageId) continue;
    addPendingSteer(host, sessionId, { submissionId, operationId, prompt });
  }
}

export function addPendingSteer(host: CorvantaBackendHost, sessionId: string, steer: PendingSteerInput): boolean {
  const pending = pendingSteersOf(host, sessionId);
  if (pending.some(({ submissionId }) => submissionId === steer.submissionId)) return false;
  host.pendingSteerInputsBySession.set(sessionId, [...pending, steer]);
  return true;
}

export function removePendingSteer(host: CorvantaBackendHost, sessionId: string, submissionId: string): void {
  const others = pendingSteersOf(host, sessionId).filter((steer) => steer.submissionId !== submissionId);
  if (others.length > 0) host.pendingSteerInputsBySession.set(sessionId, others);
  else host.pendingSteerInputsBySession.delete(sessionId);
}

export function logSteering(
  host: CorvantaBackendHost,
  sessionId: string,
  phase: "steer" | "unsteer" | "inject" | "consumed" | "fallback",
  facts: Record<string, unknown>,
): void {
  host.logDebugEvent("runtime_step", sessionId, { probe: "queue_steering", phase, ...facts });
}

const pendingSteersOf = (host: CorvantaBackendHost, sessionId: string) =>
  host.pendingSteerInputsBySession.get(sessionId) ?? [];
