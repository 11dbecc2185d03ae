// Written by hand in the form in which the host pushes events: a command waits for approval and runs, the turn ends.
import type { ApprovalRequest } from "../../shared/approvals/approval-request.ts";
import type { SessionExecutionSnapshot } from "../../shared/session/execution.ts";
import type { SessionLifecycleProjection } from "../../shared/session/lifecycle-projection.ts";
import type { RuntimeEvent } from "../../shared/session/runtime-event.ts";
import type { TaskRuntimeStep } from "../../shared/session/runtime-step.ts";
import type { RuntimeState, RuntimeSummary } from "../../shared/session/runtime-summary.ts";
import type { SessionQueueSnapshot, SessionSubmissionSnapshot } from "../../shared/session/submission.ts";

export const sessionId = "session-1";
export const operationId = "operation-1";
export const turnMessageId = "message-1767603600000";

/**
 * Only the fourth event carries this approval. It shares the operation and turn ids with the other
 * records, which ties it to the same turn.
 */
export const turnApproval: ApprovalRequest = {
  sessionId,
  id: "approval-1",
  kind: "command",
  title: "Run npm test",
  detail: "npm test",
  permissionLabel: "Command",
  operationId,
  turnMessageId,
};

/**
 * The phase repeats the state, so the two can't disagree in a test.
 */
export const summary = (state: RuntimeState, updatedAt = moment(0)): RuntimeSummary => ({
  state,
  currentPhase: state,
  nextStep: "",
  blockingReason: null,
  verificationStatus: "idle",
  updatedAt,
});

/**
 * The changes are spread last, so each given field replaces its default, even when it is given as
 * null.
 */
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
 * A running submission counts as queued too: one running and one queued give 2, while a completed
 * one gives 0 and no active id.
 */
export const queue = (revision: number, ...items: SessionSubmissionSnapshot[]): SessionQueueSnapshot => ({
  sessionId,
  revision,
  items,
  activeSubmissionId: items.find(({ status }) => status === "running")?.submissionId ?? null,
  queuedCount: items.filter(({ status }) => status === "queued" || status === "running").length,
  notice: null,
});

/**
 * The default queue revision of 2 matches the queue that each event carries until the submission
 * settles.
 */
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

type WorkState = Exclude<RuntimeState, "draft">;
/**
 * One row for each event, in order: state, step kind, step title, step status and extra event
 * fields. The position sets the sequence number, and the title "Submission settled" is compared
 * below, so both places must change together.
 */
const story: [WorkState, TaskRuntimeStep["kind"], string, TaskRuntimeStep["status"], Partial<RuntimeEvent>?][] = [
  ["planning", "runtime", "Prompt accepted", "done"],
  ["executing", "provider", "Waiting for the provider", "active"],
  ["executing", "provider", "Provider responded", "done"],
  ["awaiting_approval", "approval", "Approval staged", "pending", { approval: turnApproval }],
  ["executing", "command", "npm test", "active"],
  ["verifying", "verification", "npm test", "done"],
  ["completed", "runtime", "Task completed", "done"],
  ["completed", "runtime", "Submission settled", "done"],
];

/**
 * Grows while the events are built, which happens once, when the module loads.
 */
const steps: TaskRuntimeStep[] = [];

export const turnEvents: readonly RuntimeEvent[] = story.map(([state, kind, title, status, changes], index) => {
  const sequence = index + 1;
  const step = { id: `step-${sequence}`, title, detail: "", timestampLabel: "09:00", kind, status, turnMessageId };
  // Newest first. Each event takes its own copy of the list below; with a shared array even the
  // first event would show all eight steps.
  steps.unshift(step);
  // The seventh event is already "completed" but still has a running submission and an active
  // slot. Only the eighth releases them and moves the queue to revision 3.
  const settled = title === "Submission settled";
  // These fields go into both the event and its projection, so the two agree on summary, steps,
  // queue and execution.
  const event = {
    runtimeSummary: summary(state, moment(sequence)),
    runtimeSteps: [...steps],
    queue: queue(
      settled ? 3 : 2,
      submission({ status: settled ? "completed" : "running", operationId, turnMessageId }),
    ),
    execution: execution({
      ...(settled && { operationId: null, activeSlot: false, queueRevision: 3 }),
      state,
      updatedAt: moment(sequence),
    }),
  };
  // Planning, executing and verifying all become "active" here. The approval is pending in the
  // fourth projection alone and null again in the fifth. The operation id stays to the end,
  // although the settled execution drops it.
  const sessionProjection: SessionLifecycleProjection = {
    ...event,
    sessionId,
    userPaused: false,
    submissionId: "submission-1",
    operationId,
    revision: sequence,
    lifecycleState: state === "completed" || state === "awaiting_approval" ? state : "active",
    pendingApproval: changes?.approval ?? null,
    taskChain: null,
    terminal: settled,
  };
  // The row's changes come after the common fields and could replace them; the projection comes
  // last and can't be replaced.
  return {
    type: "runtime_step",
    eventId: `event-${sequence}`,
    sequence,
    sessionId,
    operationId,
    turnMessageId,
    step,
    ...event,
    ...changes,
    sessionProjection,
  };
});

/**
 * A hoisted function declaration, which the events above need because they call it during loading.
 * UTC keeps the result the same in every time zone: moment(8) ends in "09:00:08.000Z".
 */
export function moment(second: number): string {
  return new Date(Date.UTC(2026, 0, 5, 9, 0, second)).toISOString();
}
