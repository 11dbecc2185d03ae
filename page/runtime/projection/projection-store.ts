/*
 * Merges what the host reports about sessions into one record each. Reports come in as lifecycle
 * projections, acceptances, queue snapshots, bootstrap data or pushed events. Each method fetches
 * the session's record, lets the inherited gates judge the versioned parts, and stores the record
 * again. A lifecycle projection outranks the rest: it can reopen a finished operation or a
 * resolved approval, which an event can't. The gates and the records belong together and have to
 * be forgotten together.
 */
import type { CompactionSnapshot } from "../../../shared/context/compaction-snapshot.ts";
import type { BootstrapData } from "../../../shared/session/bootstrap-data.ts";
import type { SessionLifecycleProjection } from "../../../shared/session/progress/lifecycle-projection.ts";
import type { RuntimeEvent, UnstampedRuntimeEvent } from "../../../shared/session/progress/runtime-event.ts";
import type { SessionExecutionSnapshot } from "../../../shared/session/queue/execution.ts";
import type { SessionQueueSnapshot } from "../../../shared/session/queue/submission.ts";
import type { InferenceAcceptance } from "../../../shared/session/session-requests.ts";
import { runtimeSummaryIsTerminal } from "../settlement.ts";
import {
  createProjection,
  recordEvent,
  recordIdentity,
  recordLegacyEvent,
  type SessionRuntimeProjection,
} from "./session-runtime-projection.ts";
import { VersionGates } from "./version-gates.ts";

export interface AppliedEvent {
  /**
   * Set for refused events as well, so that a caller can show the current state either way. A
   * refused event may still have brought a newer queue.
   */
  projection: SessionRuntimeProjection;
  /** False for an event that is old, foreign or without an identity. */
  accepted: boolean;
}

/**
 * Keeps one record for each session and lets only newer information into it: responses, pushed events and bootstrap data
 * arrive late, out of order and more than once. It hands out its live records, which only it may change.
 */
export class SessionRuntimeProjectionStore extends VersionGates {
  readonly #projections = new Map<string, SessionRuntimeProjection>();

  get(sessionId: string): SessionRuntimeProjection | null {
    return this.#projections.get(sessionId) ?? null;
  }

  values(): SessionRuntimeProjection[] {
    return [...this.#projections.values()];
  }

  override delete(sessionId: string): void {
    // The gates must forget the session too. Otherwise a session that starts again under this id
    // with queue revision 1 would be held against its old revisions and finished operations.
    super.delete(sessionId);
    this.#projections.delete(sessionId);
  }

  /** How many of the host's slots the sessions hold. */
  activeSlotCount(): number {
    return this.values().filter(({ execution }) => execution?.activeSlot).length;
  }

  /** Null when the record doesn't tell. */
  isRunning(sessionId: string): boolean | null {
    const record = this.get(sessionId);
    if (!record) return null;
    const { compaction, lifecycleProjection, runtimeSummary } = record;
    // The order of these checks is the rule: a pause beats a compaction, a compaction at work
    // beats a pending approval, and an approval beats the active operation that waits for it.
    if (lifecycleProjection?.userPaused) return false;
    // A compaction that is merely requested decides nothing; the checks below do.
    if (compaction && compaction.state !== "requested" && !isFinished(compaction)) return true;
    if (record.pendingApproval || lifecycleProjection?.lifecycleState === "awaiting_approval") return false;
    if (record.activeOperationId) return true;
    if (lifecycleProjection?.terminal) return false;
    // The summary is the last resort, for example for a plan that has no operation yet. Without a
    // summary the result is null.
    return runtimeSummary && ["planning", "executing", "verifying", "awaiting_approval"].includes(runtimeSummary.state);
  }

  applySessionProjection(lifecycle: SessionLifecycleProjection): SessionRuntimeProjection {
    const { sessionId, operationId } = lifecycle;
    const record = this.#recordOf(sessionId);
    const held = record.lifecycleProjection;
    // An equal revision is refused too, so the same projection can come in with a response and an
    // event and takes effect once.
    if (held && held.revision >= lifecycle.revision) return record;

    // A pending approval named here is open again, whatever was remembered. If the held projection
    // had one and this one has none, it was resolved in between, and a late event must not bring
    // it back.
    if (lifecycle.pendingApproval) this.removeResolvedApproval(sessionId, lifecycle.pendingApproval.id);
    else if (held?.pendingApproval) this.rememberResolvedApproval(sessionId, held.pendingApproval.id);
    // Likewise for the operation: a projection that isn't terminal takes the finished mark away,
    // so that its events and acceptances are let in again.
    if (operationId && lifecycle.terminal) this.rememberTerminalOperation(sessionId, operationId);
    else if (operationId) this.removeTerminalOperation(sessionId, operationId);

    // The caller goes on working with the response that the projection came in.
    const taken = structuredClone(lifecycle);
    const { queue, execution } = taken;
    record.lifecycleProjection = taken;
    record.runtimeSummary = taken.runtimeSummary;
    record.runtimeSteps = taken.runtimeSteps;
    record.pendingApproval = taken.pendingApproval;
    // A terminal projection leaves no active operation, even if its execution still names one.
    record.activeOperationId = taken.terminal ? null : execution.operationId;
    this.#takeQueue(record, queue);
    // The projection's own revision decides for the execution too; the gate only has to learn of it.
    record.execution = execution;
    this.acceptExecution(sessionId, execution.queueRevision, execution.updatedAt);
    return this.#keep(record);
  }

  applyAcceptance({ status, queue, execution, acceptedAt }: InferenceAcceptance): SessionRuntimeProjection {
    const { sessionId } = queue;
    const { operationId } = execution;
    const record = this.#recordOf(sessionId);
    // The late answer to a request whose operation is over would make that operation active again,
    // so even its queue is left out.
    if (operationId && this.isTerminalOperation(sessionId, operationId)) return record;

    this.#takeQueue(record, queue);
    // What only waits must not hide the operation that works.
    if (status !== "queued" || !record.activeOperationId) {
      this.#takeExecution(record, execution);
      // A queued request may lend its execution to an idle session but never becomes the active
      // operation.
      if (status !== "queued") record.activeOperationId = operationId;
    }
    // The status goes by the time of acceptance, apart from the queue's revision. An answer from
    // moment 4 that comes after one from moment 5 can bring a newer queue but not its status.
    if (this.acceptAcceptance(sessionId, acceptedAt)) record.acceptanceStatus = status;
    return this.#keep(record);
  }

  applyQueueSnapshot(queue: SessionQueueSnapshot): SessionRuntimeProjection {
    const record = this.#recordOf(queue.sessionId);
    this.#takeQueue(record, queue);
    return this.#keep(record);
  }

  /** Returns the record of the session that the page shows; null without one. */
  applyBootstrap(bootstrap: BootstrapData): SessionRuntimeProjection | null {
    // The projections go first, because the active session is seeded below only if it has none.
    for (const lifecycle of bootstrap.sessionLifecycleProjections) this.applySessionProjection(lifecycle);
    const { activeSessionId: sessionId, queue, compaction } = bootstrap;
    if (!sessionId) return null;

    const record = this.#keep(this.#recordOf(sessionId));
    // Without a queue there is nothing to compare, and a record without one counts as revision -1.
    // If the record holds queue 8 and the data queue 7, the data is older than what was pushed
    // since and must not settle anything.
    const queueIsCurrent = !queue || queue.revision >= (record.queue?.revision ?? -1);
    if (!record.lifecycleProjection && queueIsCurrent) this.#seed(record, bootstrap);
    if (queue?.sessionId === sessionId) this.applyQueueSnapshot(queue);
    this.#takeCompaction(record, compaction);
    return record;
  }

  apply(event: UnstampedRuntimeEvent): SessionRuntimeProjection {
    return this.applyEvent(event).projection;
  }

  applyEvent(event: UnstampedRuntimeEvent): AppliedEvent {
    const { sessionId, operationId, sessionProjection } = event;
    // An event that names no session changes nothing; the caller gets an empty record that isn't
    // stored.
    if (!sessionId) return { projection: createProjection(""), accepted: false };

    const record = this.#recordOf(sessionId);
    const refused = { projection: record, accepted: false };
    if (!hasIdentity(event)) {
      if (!sessionProjection) recordLegacyEvent(this.#keep(record), event);
      return refused;
    }
    // The sequence catches what is old, the id an event that comes again under a higher sequence.
    if (event.sequence <= record.lastSequence || record.eventIds.includes(event.eventId)) return refused;
    // This has to come before the checks of the operation, because a projection may reopen a
    // finished operation or move the session to another one.
    if (sessionProjection) return this.#applyProjectedEvent(event, sessionProjection);
    if (operationId && this.isTerminalOperation(sessionId, operationId)) return this.#applyClosingEvent(record, event);

    // Also true for an event that names no operation while one is active, which is why the refusal
    // below asks for `operationId` as well.
    const isForeign = record.activeOperationId !== null && operationId !== record.activeOperationId;
    // With A active, an event of B is refused unless its compaction is in the state "requested".
    // Then the compaction is noted and A stays active.
    const compactionWaits = isForeign && event.compaction?.state === "requested";
    if (operationId && isForeign && !compactionWaits) return refused;

    recordEvent(record, event);
    if (compactionWaits) this.#takeCompaction(record, event.compaction);
    else this.#applyMembers(record, event);
    return { projection: this.#keep(record), accepted: true };
  }

  /** The projection says all about the session: the event only adds what it lacks. */
  #applyProjectedEvent(event: RuntimeEvent, lifecycle: SessionLifecycleProjection): AppliedEvent {
    // A stale projection leaves the record as it was, yet the event still adds its turn, its
    // compaction and its place in the log.
    const record = this.applySessionProjection(lifecycle);
    if (lifecycle.terminal && event.operationId) this.rememberTerminalOperation(event.sessionId, event.operationId);
    // An event that names no turn, neither itself nor in its step, leaves the last known one in
    // place.
    record.activeTurnMessageId = event.turnMessageId ?? event.step.turnMessageId ?? record.activeTurnMessageId;
    this.#takeCompaction(record, event.compaction);
    recordEvent(record, event);
    return { projection: record, accepted: true };
  }

  /** Of a finished operation only the event that leaves the session idle is still of use. */
  #applyClosingEvent(record: SessionRuntimeProjection, event: RuntimeEvent): AppliedEvent {
    const { sessionId, queue, execution } = event;
    const refused = { projection: record, accepted: false };
    const ownSnapshots = queue?.sessionId === sessionId && execution?.sessionId === sessionId;
    // Both snapshots must be the session's own. A queue of the same revision is good enough, an
    // older one is not.
    if (!ownSnapshots || !isIdleTerminal(execution) || queue.revision < (record.queue?.revision ?? 0)) return refused;

    // Taken before the next check on purpose of order: the queue stays even if the event is then
    // refused.
    this.#takeQueue(record, queue);
    // Another operation or submission has begun, so the idle execution would hide work that goes
    // on.
    if (record.activeOperationId || queue.activeSubmissionId) return refused;
    // Notes the id and sequence, so that a repeat is refused, without adding the event to the log.
    recordIdentity(record, event);
    this.#takeExecution(record, execution);
    return { projection: record, accepted: true };
  }

  /**
   * The order matters: the event's own operation comes first, an accepted execution may replace
   * it, and the end of the operation is settled last. Were it settled earlier, the lines above
   * would make the finished operation active again.
   */
  #applyMembers(record: SessionRuntimeProjection, event: RuntimeEvent): void {
    const { sessionId, operationId, actionResult, approval, compaction, queue, execution } = event;
    record.runtimeSummary = event.runtimeSummary;
    // An event without steps keeps the old ones, while an empty list clears them.
    if (event.runtimeSteps) record.runtimeSteps = [...event.runtimeSteps];
    record.activeOperationId = operationId ?? actionResult?.taskId ?? record.activeOperationId;
    record.activeTurnMessageId =
      event.turnMessageId ?? event.step.turnMessageId ?? actionResult?.turnMessageId ?? record.activeTurnMessageId;

    if (approval && !this.isResolvedApproval(sessionId, approval.id)) record.pendingApproval = approval;
    const evidence = actionResult?.approval;
    // Follows the approval above, so an event that brings an approval together with its decision
    // ends with none pending. Any other decision leaves it pending.
    if (evidence?.decision === "approved" || evidence?.decision === "rejected") {
      this.rememberResolvedApproval(sessionId, evidence.approvalId);
      if (record.pendingApproval?.id === evidence.approvalId) record.pendingApproval = null;
    }

    this.#takeCompaction(record, compaction);
    if (queue?.sessionId === sessionId) this.#takeQueue(record, queue);
    // A refused execution must not change the active operation. An accepted one with a null
    // operation clears it.
    if (execution?.sessionId === sessionId && this.#takeExecution(record, execution)) {
      record.activeOperationId = execution.operationId;
    }

    // Beside a compaction the summary still speaks of the turn before it.
    const ended = compaction ? isFinished(compaction) : runtimeSummaryIsTerminal(event.runtimeSummary);
    // Without an id there is nothing to mark as finished, even if the summary has ended.
    if (!ended || !operationId) return;
    this.rememberTerminalOperation(sessionId, operationId);
    // The execution may already have moved on to another operation, which then stays active.
    if (record.activeOperationId === operationId) record.activeOperationId = null;
  }

  /** Bootstrap data speaks for the summary, steps and approval only until a lifecycle projection does. */
  #seed(record: SessionRuntimeProjection, bootstrap: BootstrapData): void {
    const { runtimeSummary, compaction } = bootstrap;
    // Data of the same time is still taken; older data leaves the whole record as it is.
    if (record.runtimeSummary && runtimeSummary.updatedAt < record.runtimeSummary.updatedAt) return;
    record.runtimeSummary = runtimeSummary;
    record.runtimeSteps = [...(bootstrap.starterSession?.runtimeSteps ?? bootstrap.runtimeSteps)];
    record.pendingApproval = bootstrap.pendingApproval;
    // A compaction still under way keeps the operation open, even though the summary has ended.
    if (!runtimeSummaryIsTerminal(runtimeSummary) || (compaction && !isFinished(compaction))) return;
    // Marked before the id is cleared below, so that late events of this operation are refused.
    if (record.activeOperationId) this.rememberTerminalOperation(record.sessionId, record.activeOperationId);
    record.activeOperationId = null;
    record.execution = null;
  }

  #takeQueue(record: SessionRuntimeProjection, queue: SessionQueueSnapshot): void {
    if (this.acceptQueue(record.sessionId, queue.revision)) record.queue = queue;
  }

  #takeCompaction(record: SessionRuntimeProjection, compaction: CompactionSnapshot | null | undefined): void {
    if (compaction && this.acceptCompaction(record.sessionId, compaction.currentSurfaceRevision)) {
      record.compaction = compaction;
    }
  }

  /**
   * The result tells `#applyMembers` whether it may follow the operation that the execution names.
   */
  #takeExecution(record: SessionRuntimeProjection, execution: SessionExecutionSnapshot): boolean {
    const accepted = this.acceptExecution(record.sessionId, execution.queueRevision, execution.updatedAt);
    if (accepted) record.execution = execution;
    return accepted;
  }

  /** The session's record, or a fresh one that isn't kept yet. */
  #recordOf(sessionId: string): SessionRuntimeProjection {
    return this.#projections.get(sessionId) ?? createProjection(sessionId);
  }

  /**
   * Called once a report has been taken in, so that a refused report for an unknown session leaves
   * no empty record behind.
   */
  #keep(record: SessionRuntimeProjection): SessionRuntimeProjection {
    this.#projections.set(record.sessionId, record);
    return record;
  }
}

/**
 * Checks types and not truth, so a sequence of 0 still counts as an identity.
 */
function hasIdentity(event: UnstampedRuntimeEvent): event is RuntimeEvent {
  return typeof event.eventId === "string" && typeof event.sequence === "number";
}

/**
 * Each other state counts as unfinished, "requested" included; callers that treat waiting
 * differently check for it themselves.
 */
function isFinished({ state }: CompactionSnapshot): boolean {
  return state === "completed" || state === "failed";
}

/**
 * The three signs are needed together: an execution that has completed but still holds its slot or
 * names an operation isn't idle yet.
 */
function isIdleTerminal({ operationId, activeSlot, state }: SessionExecutionSnapshot): boolean {
  return operationId === null && !activeSlot && ["completed", "failed", "cancelled"].includes(state);
}
