/*
 * Joins what an event reports, what the runtime holds and what the host has recorded into one view
 * of a session. These sources can disagree, so the queue and the pending approval are settled
 * first, then whether the event's execution counts or `currentExecution` has to work it out. The
 * end of the work and the lifecycle state are derived from that choice, which is why the order of
 * the steps matters.
 */
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { SessionLifecycleProjection } from "../../../shared/session/progress/lifecycle-projection.ts";
import type { UnstampedRuntimeEvent } from "../../../shared/session/progress/runtime-event.ts";
import type { RuntimeSnapshot, SessionExecutionSnapshot } from "../../../shared/session/queue/execution.ts";
import type { SessionQueueSnapshot } from "../../../shared/session/queue/submission.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { queueForPage } from "../queue/shorter-queues.ts";
import { isOver, lifecycleStateOf } from "./lifecycle-state.ts";
import { executionOf } from "./session-execution.ts";
import { latestTurnOf } from "./turn-ends.ts";
import { userPauseSummary } from "./user-pause.ts";

/** All that the page needs to know about the session's life; null for a session that the host doesn't hold. */
export function buildSessionLifecycleProjection(
  host: CorvantaBackendHost,
  sessionId: string,
  /** The event that the projection goes with. */
  source: Partial<UnstampedRuntimeEvent> = {},
  revision: number = host.runtimeEventSequenceBySession.get(sessionId) ?? 0,
  snapshot?: RuntimeSnapshot,
): SessionLifecycleProjection | null {
  const session = host.sessions.get(sessionId);
  if (!session) return null;
  // A snapshot of another session is passed over in favour of the registry. Without either, the
  // session's stored summary and steps stand in further down.
  const runtime = snapshot?.sessionId === sessionId ? snapshot : host.sessionRuntimeRegistry.get(sessionId)?.peek();
  const pendingApproval = runtime?.pendingApproval ?? host.pendingApprovalBySession.get(sessionId) ?? null;
  const sourceQueue = source.queue?.sessionId === sessionId ? source.queue : null;
  // The event's queue comes first, then the last recorded snapshot; the inbox is asked only when
  // there is neither.
  const queue = sourceQueue ?? host.sessionInboxSnapshots.get(sessionId) ?? host.getSessionInbox(sessionId).snapshot();

  // An event may outrun the runtime with the end of the work; beyond that it counts only for the runtime's own work.
  const reported = source.execution?.sessionId === sessionId ? source.execution : null;
  // The event must bring its own queue, as an older snapshot can't vouch for the end. A report of
  // "completed" with no operation, no active slot and no active submission counts even while the
  // runtime still names "op-1".
  const reportsEnd =
    !!reported && !reported.operationId && !pendingApproval && !!sourceQueue && isOver(reported, queue);
  // A report on "op-1" is ignored while the runtime is on "op-2", unless it reports the end.
  const isCurrent = !!reported && (!runtime || reportsEnd || concernsSameWork(reported, runtime));
  const execution = executionOf(
    host,
    isCurrent ? reported : currentExecution(host, session, { runtime, pendingApproval, queue, source }),
  );

  // The clone keeps later changes to the session's own summary and steps out of a projection
  // already handed over.
  const shown =
    runtime ?? structuredClone({ runtimeSummary: session.runtimeSummary, runtimeSteps: session.runtimeSteps });
  // While a runtime goes on, its own summary and steps win, even over an event about the same
  // work.
  const newer = !runtime || reportsEnd ? source : {};
  const summary = newer.runtimeSummary ?? shown.runtimeSummary;
  const pause = host.userPausedSessions.get(sessionId);
  const hasEnded = source.sessionProjection?.terminal || (!pendingApproval && isOver(execution, queue));
  // Any pause holds this back, confirmed or not, so a session that the user paused never shows as
  // ended.
  const terminal = !pause && hasEnded;

  const submissionId =
    source.submissionId ?? host.submissionIdBySession.get(sessionId) ?? pendingApproval?.submissionId ?? null;

  // An unconfirmed pause leaves `userPaused` false and the execution as it is; only a confirmed
  // one turns both to paused.
  return {
    sessionId,
    userPaused: pause?.confirmed === true,
    submissionId,
    operationId: execution.operationId,
    revision,
    lifecycleState: lifecycleStateOf({ pause, pendingApproval, execution, queue, terminal, summary }),
    runtimeSummary: userPauseSummary(host, sessionId) ?? summary,
    runtimeSteps: newer.runtimeSteps ?? shown.runtimeSteps ?? [],
    execution: pause?.confirmed ? { ...execution, state: "paused" } : execution,
    queue: queueForPage(queue, submissionId),
    pendingApproval,
    latestTurn: latestTurnOf(host, sessionId),
    taskChain: source.chainEvent?.chain ?? host.taskChains.getChain(sessionId) ?? null,
    terminal,
  };
}

interface PresentWork {
  runtime: RuntimeSnapshot | undefined;
  pendingApproval: ApprovalRequest | null;
  queue: SessionQueueSnapshot;
  source: Partial<UnstampedRuntimeEvent>;
}

/** What the session does by the host's own records. */
function currentExecution(
  host: CorvantaBackendHost,
  session: Session,
  { runtime, pendingApproval, queue, source }: PresentWork,
): SessionExecutionSnapshot {
  // With a runtime the event's operation is not consulted; the host's record fills in when the
  // chosen source has none.
  const ownOperationId = runtime ? runtime.operationId : source.operationId;
  const operationId = ownOperationId ?? host.operationIdBySession.get(session.id) ?? null;
  const known = { operationId, queueRevision: queue.revision, pendingApprovalId: pendingApproval?.id ?? null };
  // `known` is spread after the runtime, so the queue revision and approval settled by the caller
  // replace the runtime's own.
  if (runtime) return { ...runtime, ...known, state: pendingApproval ? "awaiting_approval" : runtime.state };
  // Without a runtime the stored summary gives the state, with "draft" shown as "planning". An
  // operation alone, say "op-1" with no active submission, already makes the slot active.
  const { state, updatedAt } = session.runtimeSummary;
  return {
    sessionId: session.id,
    ...known,
    state: pendingApproval ? "awaiting_approval" : state === "draft" ? "planning" : state,
    turnMessageId: source.turnMessageId ?? null,
    providerId: null,
    model: null,
    contextSurfaceRevision: 0,
    activeSlot: operationId !== null || queue.activeSubmissionId !== null,
    updatedAt,
  };
}

/**
 * The state is left out on purpose of the comparison: a report may move the same work to a new
 * state. Two sides without an operation also match if the rest agrees.
 */
function concernsSameWork(left: SessionExecutionSnapshot, right: SessionExecutionSnapshot): boolean {
  return (
    left.operationId === right.operationId &&
    left.activeSlot === right.activeSlot &&
    left.pendingApprovalId === right.pendingApprovalId
  );
}
