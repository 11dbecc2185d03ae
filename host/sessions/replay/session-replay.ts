// Turns the events of a session's log back into the session's state. Nothing here reads files or changes its arguments.
import { type ExecutionRecord, isExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { isSkillTaskInvocation, type SkillTaskInvocation } from "../../../shared/agent/skill-task-invocation.ts";
import type { ToolLoopCheckpoint } from "../../../shared/agent/tool-records.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { type CompactionSnapshot, isCompactionSnapshot } from "../../../shared/context/compaction-snapshot.ts";
import { isStructuredMemoryReceipt, type StructuredMemoryReceipt } from "../../../shared/context/memory-receipt.ts";
import { isNonBlank, isRecord, isText } from "../../../shared/rules.ts";
import { isMessageBlock } from "../../../shared/session/message-block.ts";
import { isTaskRuntimeStep, type TaskRuntimeStep } from "../../../shared/session/progress/runtime-step.ts";
import { isExpertSelection, type SessionQueueSnapshot } from "../../../shared/session/queue/submission.ts";
import type { MessageRole, SessionMessage } from "../../../shared/session/session.ts";
import { type DurableCompactionState, isDurableCompactionState } from "../../context/compaction/compaction-state.ts";
import { eventsOfSession, type SessionEvent } from "../../core/session-log/session-event.ts";
import { copyPlainData } from "../../core/storage/plain-copy.ts";
import { replayToolLoopCheckpoint } from "./tool-loop-replay.ts";

/**
 * All that a replay knows of one session. Reducers answer with the members they change and never
 * alter a state in place, since reduceSessionEvent tells an effect by a new object.
 */
export interface SessionReplayState {
  sessionId: string;
  /**
   * Set by queue.snapshot events and also by a checkpoint that brings a fitting resume queue.
   */
  queueSnapshot: SessionQueueSnapshot | null;
  runtimeSteps: TaskRuntimeStep[];
  /**
   * There is room for one: a newer request takes the place of the one before.
   */
  pendingApproval: ApprovalRequest | null;
  messages: SessionMessage[];
  executionRecords: ExecutionRecord[];
  /**
   * This and compactionState can come from the same event but are checked apart, so one may move
   * on without the other.
   */
  compactionSnapshot: CompactionSnapshot | null;
  compactionState: DurableCompactionState | null;
  receipts: StructuredMemoryReceipt[];
  skillInvocations: SkillTaskInvocation[];
  /** The checkpoint from which the session resumes. */
  toolLoopCheckpoint: ToolLoopCheckpoint | null;
  /** The highest revision for each line of checkpoints. */
  toolLoopCheckpointHeads: Map<string, number>;
  /** The events that were looked at, also those that changed nothing: a later replay passes them over. */
  appliedEventIds: string[];
  /**
   * An event whose mutation is listed is passed over even when its own id is new.
   */
  appliedMutationIds: string[];
}

export interface ReplayOptions {
  /** What an earlier replay has answered. */
  initialState?: Partial<SessionReplayState>;
  /** Hears of each event that had an effect. */
  onEvent?(event: SessionEvent): void;
}

/**
 * Runs the session's events through reduceSessionEvent in the order eventsOfSession gives. Passing
 * the returned state as initialState goes on from there, even when the same events are given
 * again.
 */
export function replaySessionEvents(
  events: readonly SessionEvent[],
  sessionId: string,
  options: ReplayOptions = {},
): { state: SessionReplayState; appliedEvents: number } {
  let state = replayState(sessionId, options);
  let appliedEvents = 0;
  const eventIds = new Set(state.appliedEventIds);
  const mutationIds = new Set(state.appliedMutationIds);
  for (const event of eventsOfSession(events, sessionId)) {
    if (eventIds.has(event.eventId) || mutationIds.has(event.mutationId)) continue;
    // Noted before the event is reduced, so that an event without effect is not looked at again
    // either.
    eventIds.add(event.eventId);
    mutationIds.add(event.mutationId);
    const next = reduceSessionEvent(state, event);
    // Identity is the signal here: a reducer that returned an equal but new state would be counted
    // and reported to onEvent.
    if (next === state) continue;
    state = next;
    appliedEvents += 1;
    options.onEvent?.(event);
  }
  // The ids are written back just once, at the end. While events are reduced, the state still
  // carries the lists it started with.
  return {
    state: { ...state, appliedEventIds: [...eventIds], appliedMutationIds: [...mutationIds] },
    appliedEvents,
  };
}

/** The state before the first event. */
export function replayState(sessionId: string, { initialState = {} }: ReplayOptions = {}): SessionReplayState {
  // Members given as undefined are dropped, or they would overwrite the empty defaults below. The
  // copy keeps the replay apart from the caller's state.
  const given = Object.entries(copyPlainData(initialState)).filter(([, value]) => value !== undefined);
  // The order matters: given members replace the defaults, and sessionId comes last so that the
  // argument wins over one in the earlier state.
  return {
    queueSnapshot: null,
    runtimeSteps: [],
    pendingApproval: null,
    messages: [],
    executionRecords: [],
    compactionSnapshot: null,
    compactionState: null,
    receipts: [],
    skillInvocations: [],
    toolLoopCheckpoint: null,
    toolLoopCheckpointHeads: new Map(),
    appliedEventIds: [],
    appliedMutationIds: [],
    ...Object.fromEntries(given),
    sessionId,
  };
}

/** Returns a new state when the event has an effect, else the very same one. */
export function reduceSessionEvent(state: SessionReplayState, event: SessionEvent): SessionReplayState {
  if (event.sessionId !== state.sessionId) return state;
  // The types under "compaction." share one reducer, which judges the phase itself; the others
  // need an exact match.
  const reduce = event.type.startsWith("compaction.") ? replayCompaction : reducers.get(event.type);
  // A type without a reducer gives undefined, which leaves the state as it is, just as false and
  // null do.
  const change = reduce?.(event.payload, state, event);
  return change ? { ...state, ...change } : state;
}

/** What an event changes; nothing when its payload does not fit its type. */
export type Reducer = (
  payload: Record<string, unknown>,
  state: SessionReplayState,
  event: SessionEvent,
) => Partial<SessionReplayState> | false | null;

/**
 * An entry gives false when its check fails and otherwise the changed members. A single step is
 * put into the list by its id, while runtime.steps replaces the whole list, and one bad step
 * rejects it. The map is filled while the module loads, which works because the reducers named
 * here are hoisted function declarations or imports.
 */
const reducers = new Map<string, Reducer>([
  ["tool_loop.checkpoint", replayToolLoopCheckpoint],
  [
    "queue.snapshot",
    ({ queue }) => isRecord(queue) && { queueSnapshot: copyPlainData(queue) as unknown as SessionQueueSnapshot },
  ],
  [
    "runtime.step",
    ({ step }, { runtimeSteps }) => isTaskRuntimeStep(step) && { runtimeSteps: upsert(runtimeSteps, step, "id") },
  ],
  [
    "runtime.steps",
    ({ runtimeSteps }) =>
      Array.isArray(runtimeSteps) &&
      runtimeSteps.every(isTaskRuntimeStep) && { runtimeSteps: copyPlainData(runtimeSteps) },
  ],
  [
    "approval.requested",
    ({ approval }) => isRecord(approval) && { pendingApproval: copyPlainData(approval) as unknown as ApprovalRequest },
  ],
  ["approval.resolved", replaySettledApproval],
  ["approval.cancelled", replaySettledApproval],
  ["message.user", replayMessageEvent],
  ["message.assistant", replayMessageEvent],
  ["message.system", replayMessageEvent],
  [
    "execution.completed",
    ({ record }, { executionRecords }) =>
      isExecutionRecord(record) && { executionRecords: upsert(executionRecords, record, "executionId") },
  ],
  [
    "receipt.upsert",
    ({ receipt }, { receipts, sessionId }) =>
      isStructuredMemoryReceipt(receipt, sessionId) && { receipts: upsert(receipts, receipt, "receiptId") },
  ],
  ["skill.invocation", replaySkillInvocation],
]);

/**
 * Clears the pending approval when the settled one has the same id. With p1 pending, a settlement
 * of p2 changes nothing.
 */
function replaySettledApproval(
  { approval }: Record<string, unknown>,
  { sessionId, pendingApproval }: SessionReplayState,
): Partial<SessionReplayState> | false {
  const isOfSession = isRecord(approval) && isNonBlank(approval.id) && approval.sessionId === sessionId;
  // When nothing is pending, the id is compared with itself, so the event still counts as an
  // effect.
  return isOfSession && (pendingApproval?.id ?? approval.id) === approval.id && { pendingApproval: null };
}

function replayMessageEvent(
  payload: Record<string, unknown>,
  { messages }: SessionReplayState,
  { type, at }: SessionEvent,
): Partial<SessionReplayState> | null {
  // The role comes from the type, so "message.user" asks for a payload with the role "user".
  const message = replayMessage(payload, type.slice("message.".length), at);
  return message && { messages: upsert(messages, message, "id") };
}

/** The message of an event's payload, or null. Sessions whose texts are kept out of the log give empty messages. */
export function replayMessage(payload: Record<string, unknown>, role: string, at: string): SessionMessage | null {
  const { messageId, title, content, timestampLabel, expertContext, blocks } = payload;
  // Content may be empty, but the id and title may not, and one unknown block rejects the message.
  // TypeScript carries these checks through the constant, so the members need no cast after the
  // return below.
  const isMessage =
    isFilled(messageId) &&
    payload.role === role &&
    isFilled(title) &&
    isText(content) &&
    Array.isArray(blocks) &&
    blocks.every(isMessageBlock);
  if (!isMessage) return null;
  // Optional parts don't reject a message: an expertContext that is neither null nor valid is left
  // out, and a missing or empty timestampLabel gives way to the time of the event.
  return {
    id: messageId,
    role: role as MessageRole,
    title,
    content,
    ...((expertContext === null || isExpertSelection(expertContext)) && {
      expertContext: copyPlainData(expertContext),
    }),
    timestampLabel: isFilled(timestampLabel) ? timestampLabel : at,
    blocks: copyPlainData(blocks),
  };
}

function replaySkillInvocation(
  { invocation }: Record<string, unknown>,
  { skillInvocations }: SessionReplayState,
): Partial<SessionReplayState> | false {
  if (!isSkillTaskInvocation(invocation)) return false;
  const next = upsertSkillInvocation(skillInvocations, invocation);
  // Works because upsertSkillInvocation hands back the very same list when nothing changes.
  return next !== skillInvocations && { skillInvocations: next };
}

/** A turn has one invocation; once settled it keeps its status. Returns the same list when nothing changes. */
export function upsertSkillInvocation(
  invocations: SkillTaskInvocation[],
  invocation: SkillTaskInvocation,
): SkillTaskInvocation[] {
  const known = invocations.find(({ turnMessageId }) => turnMessageId === invocation.turnMessageId);
  // Another status is refused once the known one is settled: failed after succeeded is dropped,
  // while failed after running is taken. The same status with other details still replaces the
  // entry.
  const isSettled = known && known.status !== "running" && known.status !== invocation.status;
  // Without a known invocation the left side is undefined and never equals the text on the right,
  // so a first one is added. Members in another order make the texts differ and count as a change.
  if (isSettled || JSON.stringify(known) === JSON.stringify(invocation)) return invocations;
  return upsert(invocations, invocation, "turnMessageId");
}

/**
 * Takes the snapshot and the durable state each on its own merits; a state that doesn't fit the
 * event leaves the snapshot in force.
 */
function replayCompaction(
  { compaction, compactionState }: Record<string, unknown>,
  _state: SessionReplayState,
  event: SessionEvent,
): Partial<SessionReplayState> | false {
  const change: Partial<SessionReplayState> = {};
  if (isCompactionSnapshot(compaction)) change.compactionSnapshot = copyPlainData(compaction);
  if (isReplayableCompactionState(compactionState, event)) change.compactionState = copyPlainData(compactionState);
  // An empty object would count as an effect, so false is given when neither part was taken.
  return Object.keys(change).length > 0 && change;
}

/** The state must be of the event's session, agree with itself and fit the phase that the event tells of. */
function isReplayableCompactionState(
  value: unknown,
  { sessionId, type }: SessionEvent,
): value is DurableCompactionState {
  if (!isDurableCompactionState(value, sessionId)) return false;
  const { surface, currentSurfaceRevision, state } = value.snapshot;
  // The surface has its own session and revision, and both must agree with the rest. A surface of
  // revision 1 beside a currentSurfaceRevision of 2 is refused.
  if (surface.sessionId !== sessionId || surface.revision !== currentSurfaceRevision) return false;
  // A request may already be waiting, and a running compaction may have any unfinished state.
  // Other types, such as compaction.provider_usage, never bring a state, though their snapshot can
  // be taken.
  switch (type) {
    case "compaction.requested":
      return state === "requested" || state === "waiting";
    case "compaction.running":
      return state !== "completed" && state !== "failed";
    case "compaction.completed":
      return state === "completed";
    case "compaction.failed":
      return state === "failed";
    default:
      return false;
  }
}

/** Puts a copy of the entry in the place of the one with the same key, or at the end. */
function upsert<Entry>(entries: readonly Entry[], entry: Entry, key: keyof Entry): Entry[] {
  // A replaced entry keeps its place, so an edited message doesn't move to the end. Both ways make
  // a new array, which leaves the list of the earlier state untouched.
  const position = entries.findIndex((known) => known[key] === entry[key]);
  const copy = copyPlainData(entry);
  return position < 0 ? [...entries, copy] : entries.with(position, copy);
}

/**
 * As a type guard it also lets replayMessage use the checked members as strings.
 */
function isFilled(value: unknown): value is string {
  return isText(value) && value !== "";
}
