/*
 * Builds, keeps and renews the answers that requests to a session's queue get. An acceptance joins
 * the queue snapshot with an execution derived from the session's runtime. The host holds the
 * answers by session and mutation id, so that a repeated request can be answered from there. When
 * a prompt changes state, the answers that carry it are rewritten, and both first and later writes
 * go through one function that shortens the queue, replaces the session's map and logs an event.
 */
import type { SessionExecutionSnapshot } from "../../../../shared/session/queue/execution.ts";
import type { InferenceState } from "../../../../shared/session/queue/inference-states.ts";
import type { SessionQueueSnapshot, SessionSubmissionSnapshot } from "../../../../shared/session/queue/submission.ts";
import type { InferenceAcceptance } from "../../../../shared/session/session-requests.ts";
import { nowIso } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { promptForLog, queueAround, unfinishedOrLatest } from "../../queue/shorter-queues.ts";
import { executionOf } from "../../settlement/session-execution.ts";
import { tryAppendSessionEvent } from "../../state/session-events.ts";
import { runtimeOfSession } from "../session-operation.ts";

export interface AcceptedRequest extends Pick<InferenceAcceptance, "status" | "reason" | "submission" | "queue"> {
  /** The operation that takes the request up. */
  operationId?: string;
  providerId?: string;
  /**
   * Overrides what is derived from the runtime and the operation, except that a confirmed user
   * pause still sets the state.
   */
  execution?: Partial<SessionExecutionSnapshot>;
}

/** The answer to a request that concerns the session's queue. */
export function queueAcceptance(host: CorvantaBackendHost, request: AcceptedRequest): InferenceAcceptance {
  const { status, reason, submission, queue, operationId, providerId = null } = request;
  const { sessionId } = queue;
  const isActive = status === "running";
  // Later spreads win: a running request with an operation gets the state queued and an active
  // slot, and a confirmed user pause then turns the state into paused.
  return {
    status,
    reason,
    submission,
    queue,
    execution: {
      ...executionOf(host, runtimeOfSession(host, sessionId).snapshot()),
      ...(operationId && { operationId, providerId, state: "queued", activeSlot: isActive }),
      ...request.execution,
      ...(host.isUserPauseConfirmed(sessionId) && { state: "paused" }),
    },
    acceptedAt: nowIso(),
  };
}

/** Keeps the answer for repeats of its request. */
export function rememberInferenceAcceptance(
  host: CorvantaBackendHost,
  sessionId: string,
  mutationId: string,
  acceptance: InferenceAcceptance,
): void {
  keep(host, sessionId, mutationId, acceptance, acceptance.status);
}

/** The answer that a request got before, with the queue as it stands by now. */
export function knownAcceptance(
  host: CorvantaBackendHost,
  sessionId: string,
  mutationId: string,
): InferenceAcceptance | null {
  const known = host.inferenceAcceptances.get(sessionId)?.get(mutationId);
  // The clone keeps callers from changing the stored answer. Submission and execution are as they
  // were last kept; only the queue is fresh.
  return known ? { ...structuredClone(known), queue: host.getSessionInbox(sessionId).snapshot() } : null;
}

/** Brings the answers that admitted a prompt up to date with what became of it. */
export function refreshSubmissionAcceptance(
  host: CorvantaBackendHost,
  sessionId: string,
  submissionId: string,
  state: InferenceState,
  submission: SessionSubmissionSnapshot,
  queue: SessionQueueSnapshot,
): void {
  const runtime = host.sessionRuntimeRegistry.get(sessionId)?.snapshot();
  const isPaused = state === "paused";
  const approvalId = runtime?.pendingApprovalId ?? null;
  // Each write below stores a new map, so this loop goes on over the old one undisturbed.
  for (const [mutationId, known] of host.inferenceAcceptances.get(sessionId) ?? []) {
    if (known.submission?.submissionId !== submissionId) continue;
    // With approval "x" pending, "paused" becomes awaiting_approval and keeps the turn and "x",
    // while "completed" clears both. The operation and the slot are given up in either case.
    const execution: SessionExecutionSnapshot = {
      ...known.execution,
      ...(runtime && executionOf(host, runtime)),
      state: isPaused && approvalId ? "awaiting_approval" : state,
      operationId: null,
      turnMessageId: isPaused ? submission.turnMessageId : null,
      activeSlot: false,
      pendingApprovalId: isPaused ? approvalId : null,
      queueRevision: queue.revision,
      updatedAt: nowIso(),
    };
    keep(host, sessionId, mutationId, { ...known, submission, queue, execution }, state);
  }
}

function keep(
  host: CorvantaBackendHost,
  sessionId: string,
  mutationId: string,
  acceptance: InferenceAcceptance,
  state: string,
): void {
  const queue = queueAround(acceptance.queue, acceptance.submission?.submissionId ?? null);
  const stored = { ...acceptance, queue };
  // A known mutation id keeps its place in the order, since setting an existing key of a map
  // doesn't move it.
  const known = [...new Map(host.inferenceAcceptances.get(sessionId)).set(mutationId, stored)];
  host.inferenceAcceptances.set(sessionId, new Map(unfinishedOrLatest(known, ([, { submission }]) => submission)));
  // The state is part of the event's id, so the answer to m1 is logged as
  // queue-acceptance:m1:queued and later as queue-acceptance:m1:completed.
  tryAppendSessionEvent(host, sessionId, "queue.acceptance", `queue-acceptance:${mutationId}:${state}`, {
    mutationId,
    acceptance: {
      ...stored,
      submission: stored.submission && promptForLog(stored.submission),
      queue: { ...queue, items: queue.items.map(promptForLog) },
    },
  });
}
