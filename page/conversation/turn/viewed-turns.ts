// Sorts what the page knows of the viewed thread into its turns.

import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { isThreadNote } from "../../../shared/session/commands/control-commands.ts";
import type { TaskTimelineEntry } from "../../../shared/session/progress/task-timeline.ts";
import type { SessionMessage, TurnEnd } from "../../../shared/session/session.ts";
import { isPermissionApproval } from "../../approvals/approval-identity.ts";
import { type SteeringItem, steeringMessagesForSession } from "../../runtime/submissions/steering-messages.ts";
import { currentSessionUserPaused, viewedThreadArrival } from "../../shell/selectors.ts";
import { state } from "../../shell/state.ts";
import { pendingSubmissions, sessionRuntimeProjectionStore } from "../../shell/stores.ts";
import { shouldSuppressMessageInFeed } from "../messages/feed-filter.ts";
import { turnHasBufferedText } from "../text/streaming/smooth-text.ts";
import { smoothConversationText } from "./paced-text.ts";
import type { Turn, TurnStream } from "./turn.ts";

/**
 * One shared empty list for every lookup that finds nothing. Its item type is never, so it fits a
 * list of any type, and being readonly it can't be filled by mistake.
 */
const none: readonly never[] = [];

/** The messages, then the prompts that are still on their way into them. */
export function withPendingPrompts(messages: readonly SessionMessage[]): readonly SessionMessage[] {
  const sent = state.session ? pendingSubmissions.values(state.session.id) : [];
  // Keyed by id, so a prompt held in both places appears once. The loop below then drops those
  // that the messages already contain.
  const pending = new Map(
    [...sent, state.pendingUserMessage].flatMap((prompt) => (prompt ? [[prompt.id, prompt]] : [])),
  );
  // Without pending prompts the caller gets the very array it passed, not a copy.
  if (pending.size === 0) return messages;
  for (const { id } of messages) pending.delete(id);
  return [...messages, ...pending.values()];
}

/** False for a thread that has nothing to show yet. One whose record is on its way has something. */
export function hasShownMessages(): boolean {
  if (viewedThreadArrival() || approvalWithoutTurn()) return true;
  return withPendingPrompts(state.session?.messages ?? []).some((message) => !shouldSuppressMessageInFeed(message));
}

/** The turns that begin at the index `from` or later. */
export function readTurns(messages: readonly SessionMessage[], from: number): Turn[] {
  // A turn reaches from its user message to the next one. With user messages at 0, 3 and 5 and
  // from = 3, the turns read are 3 to 5 and 5 to the end, whose end is undefined. The reader still
  // gets all messages, since replies may belong to a turn that began earlier.
  const starts = [...messages.keys()].filter((index) => index >= from && messages[index]!.role === "user");
  const read = turnReader(messages);
  return starts.map((start, index) => read(start, starts[index + 1]));
}

export function readTurn(turnMessageId: string): Turn | undefined {
  const messages = withPendingPrompts(state.session?.messages ?? []);
  const start = messages.findLastIndex(({ id }) => id === turnMessageId);
  if (start < 0) return undefined;
  // The index found counts from start + 1. For a turn at 3 whose successor is at 5, the slice
  // starts at 4 and gives 1, and 3 + 1 + 1 is 5. No successor gives undefined, which turnReader
  // takes as the mark of the latest turn.
  const length = messages.slice(start + 1).findIndex(({ role }) => role === "user");
  return turnReader(messages)(start, length < 0 ? undefined : start + 1 + length);
}

/** True while the host works on the turn, or is about to. */
export function operationBelongsToTurn(turnMessageId: string): boolean {
  const isConfirmed = state.session?.messages.some(({ id }) => id === turnMessageId) === true;
  return endOfTurn(turnMessageId, isConfirmed) === null;
}

/** The host tells with every event how the turn stands on which it worked last; of all others the thread has the end. */
function endOfTurn(turnMessageId: string, isConfirmed: boolean): TurnEnd | null {
  const { session } = state;
  const { latestTurn } = sessionRuntimeProjectionStore.get(session?.id ?? "")?.lifecycleProjection ?? {};
  // The projection wins over the thread for its latest turn, even when it says null, so a turn
  // under way isn't taken for a finished one.
  if (latestTurn?.id === turnMessageId) return latestTurn.end;
  // A confirmed turn without a recorded end counts as completed. An unconfirmed prompt gives null,
  // because the host has yet to take it up.
  return isConfirmed ? (session?.turnEnds[turnMessageId] ?? "completed") : null;
}

export const unresolvedApprovalForTurn = (turnMessageId: string): boolean =>
  unresolvedApproval()?.turnMessageId === turnMessageId;

/** One that a panel asked for, such as for documents to be filed. The card of a permission can't be closed. */
export function approvalWithoutTurn(): ApprovalRequest | null {
  const approval = unresolvedApproval();
  return approval?.turnMessageId || isPermissionApproval(approval) ? null : approval;
}

function unresolvedApproval(): ApprovalRequest | null {
  const { pendingApproval: approval, approvalHistory, session } = state;
  if (!approval || approval.sessionId !== session?.id) return null;
  // The history overrules state.pendingApproval: once it holds a decision for the same id, the
  // approval no longer counts as open, even while the state still carries it.
  return approvalHistory.some(({ id, decision }) => id === approval.id && decision !== "pending") ? null : approval;
}

export function steeringMessagesForCurrentSession(): SteeringItem[] {
  const { session, submissionQueue, optimisticSteeringMessages } = state;
  return steeringMessagesForSession(session?.id ?? null, submissionQueue?.items ?? [], optimisticSteeringMessages);
}

export const streamingAnswersForTurn = (turnMessageId: string): TurnStream[] =>
  allStreams().filter((stream) => stream.turnMessageId === turnMessageId);

export function timelineSource(): readonly TaskTimelineEntry[] {
  const { taskTimeline, session } = state;
  // The page's own timeline is used as soon as it has one entry. Of the session's two, the second
  // serves only when the first is null or undefined; an empty first one is still used.
  return taskTimeline.length > 0 ? taskTimeline : (session?.taskTimeline ?? session?.timeline?.entries ?? []);
}

/** Goes through each of the page's lists once; the function that it returns then costs only what its turn holds. */
function turnReader(messages: readonly SessionMessage[]): (start: number, end: number | undefined) => Turn {
  // The groupings are made here, but some fields are read from the state when a turn is read. Use
  // a reader at once and don't keep it across changes of state.
  const { session, operationTurnMessageId } = state;
  const sessionId = session?.id ?? "";
  const { compaction } = sessionRuntimeProjectionStore.get(sessionId) ?? {};
  const chain = state.taskChainBySession[sessionId];
  const retry = session?.expertPreparationRetry;
  const entriesOf = byTurn(timelineSource());
  const { isElsewhere, laterRepliesOf } = repliesByTimeline(messages, timelineSource());
  const streamsOf = byTurn(allStreams());
  // Sorted before grouping, because the grouping keeps the order of its input. The feed places
  // steering messages with a single forward index and needs each turn's list in this order.
  const steeringOf = byTurn(steeringMessagesForCurrentSession().sort(compareSteering));
  const submissionsOf = byTurn(state.submissionQueue?.items.filter((item) => item.sessionId === sessionId) ?? []);
  const historyOf = byTurn(state.executionHistory);
  const stepsOf = byTurn(state.runtimeSteps);
  const actionsOf = byTurn(state.toolActionResults);
  const interruptionsOf = byTurn(state.interruptions);
  const approvals = new Map(state.approvalHistory.map((record) => [record.id, record]));
  const isPaused = currentSessionUserPaused();
  const isCompacting = compaction != null && compaction.state !== "completed" && compaction.state !== "failed";

  return (start, end) => {
    const prompt = messages[start]!;
    const { id } = prompt;
    // Takes out the messages that belong to an earlier turn and adds those that later stretches
    // hold for this one. Notes and replies are separated only afterwards, so both follow the same
    // rule.
    const following = [
      ...messages.slice(start + 1, end).filter((message) => !isElsewhere(message)),
      ...laterRepliesOf(id),
    ];
    const entries = entriesOf(id);
    const streams = streamsOf(id);
    const isInChain = chain?.turnMessageIds.includes(id) === true;
    // While no operation names its turn, the latest turn counts as the current one.
    const isCurrent = operationTurnMessageId === null ? end === undefined : operationTurnMessageId === id;
    // Comparing by index works because withPendingPrompts appends to the session's messages and
    // never shifts them. Messages in another order would make confirmed prompts look unconfirmed.
    const isConfirmed = session?.messages[start]?.id === id;
    const turnEnd = endOfTurn(id, isConfirmed);
    return {
      id,
      sessionId,
      prompt,
      replies: following.filter((message) => !isThreadNote(message)),
      notes: following.filter(isThreadNote),
      isLatest: end === undefined,
      isUnconfirmed: !isConfirmed,
      entries,
      streams,
      steering: steeringOf(id),
      submissions: submissionsOf(id),
      history: withLoggedRuns(historyOf(id), state.loggedRuns.get(id)),
      runtimeSteps: stepsOf(id),
      toolActions: actionsOf(id),
      interruptions: interruptionsOf(id),
      end: turnEnd,
      chain: isInChain ? chain : null,
      expertPreparationRetry: retry?.turnMessageId === id ? retry : null,
      approval: unresolvedApprovalForTurn(id) ? state.pendingApproval : null,
      approvalHistory: entries.flatMap(
        ({ approvalRef }) => (approvalRef && approvals.get(approvalRef.approvalId)) ?? none,
      ),
      operationStartedAt: isCurrent && !turnEnd ? state.operationStartedAt : null,
      storedElapsedMs: session?.turnElapsedMs[id] ?? 0,
      isPausedByUser: isPaused && turnEnd === "paused",
      isCompacting: isCurrent && isCompacting,
      hasBufferedText: turnHasBufferedText(smoothConversationText, streams, entries),
    };
  };
}

/** Work that was approved after a newer prompt goes on in the turn that had asked, and so do its messages. */
function repliesByTimeline(messages: readonly SessionMessage[], entries: readonly TaskTimelineEntry[]) {
  // Message ids and approval ids share this one map, each leading to the turn that its entry
  // names. If several entries name the same id, the last one wins.
  const turns = new Map<string | undefined, string>();
  for (const { messageId, approvalRef, turnMessageId } of entries) {
    if (messageId) turns.set(messageId, turnMessageId);
    if (approvalRef) turns.set(approvalRef.approvalId, turnMessageId);
  }
  const passed = new Set<string>();
  const later = new Map<SessionMessage, string>();
  let present = "";
  for (const message of messages) {
    const { id, role, blocks = [] } = message;
    if (role === "user") {
      present = id;
      passed.add(id);
      continue;
    }
    // A system message whose own id isn't in the timeline is placed by the approval that it shows.
    const asked = role === "system" ? blocks.find((block) => block.kind === "approval")?.approvalId : undefined;
    const turn = turns.get(id) ?? (asked && turns.get(asked));
    // A message moves only to a turn whose prompt was already passed. With prompts A and B, a
    // reply below B whose entry names A moves to A. One whose entry names an unknown turn, or one
    // still to come, stays where it is.
    if (turn && turn !== present && passed.has(turn)) later.set(message, turn);
  }
  // The map keeps insertion order, so the moved replies of a turn stay in the order of the thread.
  const groups = Map.groupBy(later.keys(), (message) => later.get(message));
  return {
    isElsewhere: (message: SessionMessage) => later.has(message),
    laterRepliesOf: (id: string): readonly SessionMessage[] => groups.get(id) ?? none,
  };
}

function withLoggedRuns(latest: readonly ExecutionRecord[], logged: readonly ExecutionRecord[] = none) {
  if (logged.length === 0) return latest;
  const known = new Set(latest.map(({ executionId }) => executionId));
  // For a run in both lists the copy from the latest list is kept; runs found only in the log
  // follow behind.
  return [...latest, ...logged.filter(({ executionId }) => !known.has(executionId))];
}

/** Copies, since the page's records of streams grow in place. */
const allStreams = (): TurnStream[] =>
  Object.entries(state.streamingAnswers).map(([streamId, answer]) => ({ ...answer, streamId }));

function byTurn<Item extends { turnMessageId?: string | null }>(
  items: readonly Item[],
): (id: string) => readonly Item[] {
  // Items without a turn id are grouped under null or undefined, which no lookup by string
  // reaches, so they show up in no turn.
  const groups = Map.groupBy(items, ({ turnMessageId }) => turnMessageId);
  return (id) => groups.get(id) ?? none;
}

function compareSteering(left: SteeringItem, right: SteeringItem): number {
  // A difference of 0 falls through to the next criterion, and so does NaN from a date that can't
  // be parsed. The message id comes last, so that ties don't depend on the order of the input.
  return (
    left.afterSequence - right.afterSequence ||
    Date.parse(left.submittedAt) - Date.parse(right.submittedAt) ||
    left.message.id.localeCompare(right.message.id)
  );
}
