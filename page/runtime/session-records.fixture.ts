/*
 * Builds session records for tests, each complete by default so that a test names only what
 * matters to it. The builders share one session, operation and turn id, so records made without
 * changes belong together. Where a builder takes changes, they are spread last and replace whole
 * members, nested ones included.
 */
import type { RuntimeEvent } from "../../shared/session/progress/runtime-event.ts";
import type { RuntimeState, RuntimeSummary } from "../../shared/session/progress/runtime-summary.ts";
import type { TaskChain } from "../../shared/session/progress/task-chain.ts";
import type { SessionExecutionSnapshot } from "../../shared/session/queue/execution.ts";
import type { SessionQueueSnapshot, SessionSubmissionSnapshot } from "../../shared/session/queue/submission.ts";

export const sessionId = "session-1";
export const operationId = "operation-1";
export const turnMessageId = "turn-1";

/**
 * The phase repeats the state; the default time is that of the other records, so a test of order
 * must pass its own.
 */
export const summary = (state: RuntimeState, updatedAt = moment(0)): RuntimeSummary => ({
  state,
  currentPhase: state,
  nextStep: "",
  blockingReason: null,
  verificationStatus: "idle",
  updatedAt,
});

export const submission = (changes: Partial<SessionSubmissionSnapshot> = {}): SessionSubmissionSnapshot => ({
  submissionId: "submission-1",
  sessionId,
  prompt: "Run the tests",
  displayPrompt: "",
  attachments: [],
  deliveryMode: "follow_up",
  status: "queued",
  revision: 1,
  enqueueSequence: 1,
  steerSequence: null,
  parentOperationId: null,
  operationId: null,
  turnMessageId: null,
  createdAt: moment(0),
  updatedAt: moment(0),
  undoExpiresAt: null,
  ...changes,
});

/**
 * Derives the active submission and the count from the items, so they can't disagree. A running
 * item counts as queued too: one running and one queued give 2. With no items, the active id is
 * null and the count 0.
 */
export const queue = (revision: number, ...items: SessionSubmissionSnapshot[]): SessionQueueSnapshot => ({
  sessionId,
  revision,
  items,
  activeSubmissionId: items.find(({ status }) => status === "running")?.submissionId ?? null,
  queuedCount: items.filter(({ status }) => status === "queued" || status === "running").length,
  notice: null,
});

export const execution = (changes: Partial<SessionExecutionSnapshot> = {}): SessionExecutionSnapshot => ({
  sessionId,
  operationId,
  state: "executing",
  turnMessageId,
  providerId: "provider-1",
  model: "model-1",
  contextSurfaceRevision: 1,
  queueRevision: 2,
  activeSlot: true,
  pendingApprovalId: null,
  updatedAt: moment(0),
  ...changes,
});

export const taskChain = (changes: Partial<TaskChain> = {}): TaskChain => ({
  chainId: "chain-1",
  kind: "website-cloner",
  rootTurnMessageId: turnMessageId,
  turnMessageIds: [turnMessageId],
  phase: "build",
  progress: { percent: 88 },
  state: "active",
  version: 1,
  updatedAt: moment(0),
  ...changes,
});

/** A pushed event that speaks only through its own members. */
export const event = (sequence: number, changes: Partial<RuntimeEvent> = {}): RuntimeEvent => ({
  type: "runtime_step",
  sessionId,
  eventId: `plain-${sequence}`,
  sequence,
  runtimeSummary: summary("executing"),
  step: { id: "step", title: "", detail: "", timestampLabel: "", kind: "runtime", status: "active" },
  ...changes,
});

/**
 * Counts seconds from a fixed start, and larger numbers carry over: 75 gives 09:01:15. The texts
 * have one fixed form, so comparing them as strings also compares their times.
 */
export function moment(second: number): string {
  return new Date(Date.UTC(2026, 0, 5, 9, 0, second)).toISOString();
}
