import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { CompactionSnapshot } from "../../../shared/context/compaction-snapshot.ts";
import type { SessionLifecycleProjection } from "../../../shared/session/progress/lifecycle-projection.ts";
import type { RuntimeEvent, UnstampedRuntimeEvent } from "../../../shared/session/progress/runtime-event.ts";
import type { TaskRuntimeStep } from "../../../shared/session/progress/runtime-step.ts";
import type { RuntimeSummary } from "../../../shared/session/progress/runtime-summary.ts";
import type { SessionExecutionSnapshot } from "../../../shared/session/queue/execution.ts";
import type { SessionQueueSnapshot } from "../../../shared/session/queue/submission.ts";
import type { InferenceAcceptance } from "../../../shared/session/session-requests.ts";

/** How many events, and ids of events, a record keeps. */
const MAX_KEPT_EVENTS = 200;

/** What the page believes about a session's work. */
export interface SessionRuntimeProjection {
  sessionId: string;
  /** Events that came without an identity; they change nothing else. */
  compatibility: { legacy: UnstampedRuntimeEvent[] };
  /** The number of the last event taken. */
  lastSequence: number;
  /** Oldest first, as are the events. */
  eventIds: string[];
  events: UnstampedRuntimeEvent[];
  runtimeSummary: RuntimeSummary | null;
  /** Newest first. */
  runtimeSteps: TaskRuntimeStep[];
  /** The operation that owns the session's work; null when none does. */
  activeOperationId: string | null;
  activeTurnMessageId: string | null;
  pendingApproval: ApprovalRequest | null;
  compaction: CompactionSnapshot | null;
  queue: SessionQueueSnapshot | null;
  execution: SessionExecutionSnapshot | null;
  acceptanceStatus: InferenceAcceptance["status"] | null;
  /** Once a record has one, it holds more than a response's own summary, steps and approval. */
  lifecycleProjection: SessionLifecycleProjection | null;
}

export function createProjection(sessionId: string): SessionRuntimeProjection {
  return {
    sessionId,
    compatibility: { legacy: [] },
    lastSequence: 0,
    eventIds: [],
    events: [],
    runtimeSummary: null,
    runtimeSteps: [],
    activeOperationId: null,
    activeTurnMessageId: null,
    pendingApproval: null,
    compaction: null,
    queue: null,
    execution: null,
    acceptanceStatus: null,
    lifecycleProjection: null,
  };
}

export function recordEvent(record: SessionRuntimeProjection, event: RuntimeEvent): void {
  recordIdentity(record, event);
  append(record.events, event);
}

/** Without the event itself, so that it counts as seen. */
export function recordIdentity(record: SessionRuntimeProjection, { eventId, sequence }: RuntimeEvent): void {
  record.lastSequence = sequence;
  append(record.eventIds, eventId);
}

export function recordLegacyEvent(record: SessionRuntimeProjection, event: UnstampedRuntimeEvent): void {
  append(record.events, event);
  append(record.compatibility.legacy, event);
}

function append<Value>(ring: Value[], value: Value): void {
  ring.push(value);
  if (ring.length > MAX_KEPT_EVENTS) ring.shift();
}
