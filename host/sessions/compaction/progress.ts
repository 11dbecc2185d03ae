// How a compaction shows in the thread, in its log and in the page.

import { MAX_RUNTIME_STEPS } from "../../../shared/session/progress/step-rules.ts";
import type { TaskTimelineEntry } from "../../../shared/session/progress/task-timeline.ts";
import type { InferenceState } from "../../../shared/session/queue/inference-states.ts";
import type { ContextCompactionCoordinator } from "../../context/compaction/coordinator.ts";
import { persistCompactionProjection, sharedCompactionSnapshot } from "../../context/compaction/records.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { createRuntimeStep } from "../events/steps/runtime-step.ts";
import { executionOf } from "../settlement/session-execution.ts";
import { tryAppendSessionEvent } from "../state/session-events.ts";
import { upsertTaskTimelineEntry } from "../timeline/timeline-store.ts";

/** One compaction, and the operation in whose name it runs. */
export interface CompactionRun {
  sessionId: string;
  operationId: string;
  coordinator: ContextCompactionCoordinator;
  /** It runs inside a turn, which goes on afterwards. */
  continuingOperation?: boolean;
}

/**
 * The phase picks the states from the table below; title and detail are the words shown in the
 * step and in the timeline.
 */
export interface CompactionNotice {
  phase: keyof typeof phases;
  title: string;
  detail: string;
}

/**
 * Translates a phase into the words of three places: the runtime's state, the step and the
 * timeline entry. A stopped compaction pauses the runtime as a failed one does, but shows as done
 * and cancelled and not as a failure.
 */
const phases = {
  requested: { state: "queued", step: "active", entry: "running" },
  running: { state: "compacting", step: "active", entry: "running" },
  completed: { state: "completed", step: "done", entry: "completed" },
  failed: { state: "paused", step: "failed", entry: "failed" },
  stopped: { state: "paused", step: "done", entry: "cancelled" },
} as const;

/** Brings the runtime and the stored records up to the coordinator's state, and tells the page. */
export function reportCompaction(host: CorvantaBackendHost, run: CompactionRun, notice: CompactionNotice): void {
  // The phase is set first because the event below is built from a snapshot of the runtime.
  host.sessionRuntimeRegistry.require(run.sessionId).setPhase(stateAfter(host, run, notice));
  persistCompactionProjection(host, run.sessionId, run.coordinator);
  host.schedulePersist();
  emitCompactionRuntimeEvent(host, run, notice);
}

/**
 * Success has no fixed state. Inside a turn the work goes on as "executing"; outside, a thread
 * whose prompts are paused stays paused, and any other is completed.
 */
function stateAfter(host: CorvantaBackendHost, run: CompactionRun, { phase }: CompactionNotice): InferenceState {
  if (phase !== "completed") return phases[phase].state;
  if (run.continuingOperation) return "executing";
  return host.pausedPromptSessions.has(run.sessionId) ? "paused" : "completed";
}

function emitCompactionRuntimeEvent(host: CorvantaBackendHost, run: CompactionRun, notice: CompactionNotice): void {
  const { sessionId, operationId, coordinator, continuingOperation } = run;
  const { phase, title, detail } = notice;
  const runtime = host.sessionRuntimeRegistry.require(sessionId);
  const snapshot = runtime.snapshot();
  const { turnMessageId, runtimeSummary, contextSurfaceRevision } = snapshot;
  const step = createRuntimeStep("runtime", title, detail, phases[phase].step, turnMessageId);
  // Newest first, so the cut at the limit drops the oldest step. The snapshot was taken before,
  // which is why the new list is passed on by itself from here.
  const runtimeSteps = [step, ...snapshot.runtimeSteps].slice(0, MAX_RUNTIME_STEPS);
  runtime.setRuntimeSteps(runtimeSteps);
  host.syncSessionRuntimeDraft(sessionId, runtime);

  const state = stateAfter(host, run, notice);
  // The later fields override those of the turn's execution. Outside a turn the provider is given
  // as "compaction", and the slot counts as active until the state is paused or completed.
  const execution = {
    ...executionOf(host, snapshot),
    operationId,
    providerId: continuingOperation ? snapshot.providerId : "compaction",
    state,
    activeSlot: state !== "paused" && state !== "completed",
  };
  const compactionState = coordinator.snapshotForPersistence();
  const compaction = sharedCompactionSnapshot(compactionState.snapshot);
  // The same for all phases of one request, so they update a single timeline entry. The log's key
  // adds the phase and thus tells "requested" from "completed".
  const id = `compaction:${compaction.requestId}`;
  const timelineEntry = updateTimeline(host, sessionId, { id, turnMessageId }, notice);
  const payload = { operationId, compaction, execution, step, compactionState };
  // A stopped compaction is logged under the type of a failed one, while its key still ends in
  // "stopped".
  const logged = tryAppendSessionEvent(
    host,
    sessionId,
    `compaction.${phase === "stopped" ? "failed" : phase}`,
    `${id}:${phase}`,
    payload,
  );
  // Sent even if the log took nothing, as on a full disk. The event then lacks its id, sequence
  // and time, but the page still learns the state.
  host.pushRuntimeEvent({
    type: "runtime_step",
    sessionId,
    operationId,
    submissionId: (continuingOperation && host.submissionIdBySession.get(sessionId)) || null,
    turnMessageId,
    runtimeSummary,
    step,
    runtimeSteps,
    ...(logged && { eventId: logged.eventId, sequence: logged.sequence, at: logged.at }),
    contextSurfaceRevision,
    execution,
    compaction,
    ...(timelineEntry && { timelineEntry }),
  });
}

/** Outside a turn there is no timeline to write to. */
function updateTimeline(
  host: CorvantaBackendHost,
  sessionId: string,
  { id, turnMessageId }: { id: string; turnMessageId: string | null },
  { phase, title, detail }: CompactionNotice,
): TaskTimelineEntry | undefined {
  const before = host.taskTimelineStoreForSession(sessionId);
  const toolRef = { name: "context_compaction", actionKind: "task", label: "压缩上下文" } as const;
  const entry = { id, kind: "tool_event", status: phases[phase].entry, title, detail, toolRef } as const;
  // Outside a turn the store stays the same object, so the comparison below skips saving.
  const store = turnMessageId ? upsertTaskTimelineEntry(before, { ...entry, turnMessageId }, turnMessageId) : before;
  if (store !== before) host.saveTaskTimelineStore(sessionId, store);
  // Looks in the store in either case, so an entry written earlier inside a turn is still found
  // when a later phase is reported outside one.
  return store.entries.find((known) => known.id === id);
}
