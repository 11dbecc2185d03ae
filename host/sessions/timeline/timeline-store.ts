// A session's task timeline as an immutable value: a refused or empty change returns the very same store, so callers
// compare identity to know whether there is anything to save, log or send.
import type { AssistantDelta } from "../../../shared/session/progress/runtime-event.ts";
import {
  boundedId,
  collapseOrdinaryAssistantTimelineSegments,
  MAX_ID_LENGTH,
  MAX_TEXT_LENGTH,
  MAX_TURN_ID_LENGTH,
  normalizeEntry,
  TASK_TIMELINE_MAX_ENTRIES,
  type TaskTimelineEntry,
  withStreamedPiece,
} from "../../../shared/session/progress/task-timeline.ts";
import { nowIso } from "../../core/clock.ts";

/**
 * Changes build a new store and never write into this one, so a store that was handed out earlier
 * keeps its content.
 */
export interface TaskTimelineStore {
  /** New entries are appended, changed ones keep their place. */
  readonly entries: readonly TaskTimelineEntry[];
  /**
   * The sequence that the next new entry of a turn gets; a turn that is not listed starts at 1. It
   * is kept apart from the entries so that a number is not given out again after its entry was
   * trimmed or withdrawn.
   */
  readonly nextSequenceByTurn: ReadonlyMap<string, number>;
}

export type TaskTimelineEntryInput = Partial<TaskTimelineEntry> & { now?: string };

/**
 * Takes unchecked data, such as a stored record. The counters are rebuilt from the entries that
 * were kept, by maximum and not by position: sequences 1 and 2 of a turn lead to 3, in whatever
 * order they stand.
 */
export function createTaskTimelineStore(entries: unknown = []): TaskTimelineStore {
  const kept = collapseOrdinaryAssistantTimelineSegments(normalizeTaskTimeline(entries));
  const nextSequenceByTurn = new Map<string, number>();
  for (const { turnMessageId, sequence } of kept) {
    nextSequenceByTurn.set(turnMessageId, Math.max(nextSequenceByTurn.get(turnMessageId) ?? 1, sequence + 1));
  }
  return { entries: kept, nextSequenceByTurn };
}

/** The valid entries, each id once in its highest revision. */
export function normalizeTaskTimeline(entries: unknown, currentTurnMessageId?: string): TaskTimelineEntry[] {
  const newest = new Map<string, TaskTimelineEntry>();
  for (const entry of Array.isArray(entries) ? entries.map(normalizeEntry) : []) {
    // An entry needs a revision above 0 to be taken, and of two equal revisions the first stays.
    // Setting a known key again leaves its place in the map, so a newer duplicate appears where
    // the id was first seen.
    if (entry && entry.revision > (newest.get(entry.id)?.revision ?? 0)) newest.set(entry.id, entry);
  }
  return trimEntries([...newest.values()], currentTurnMessageId);
}

/** Keeps the current turn whole, as far as the limit allows, and of the other turns the last entries. */
export function trimEntries(entries: TaskTimelineEntry[], currentTurnMessageId?: string): TaskTimelineEntry[] {
  if (entries.length <= TASK_TIMELINE_MAX_ENTRIES) return entries;
  const ofOtherTurns = entries.filter((entry) => entry.turnMessageId !== currentTurnMessageId);
  // Just the excess is dropped, counted from the front: with three entries too many, the first
  // three of the other turns go. Without a current turn this covers all turns alike.
  const dropped = new Set(ofOtherTurns.slice(0, entries.length - TASK_TIMELINE_MAX_ENTRIES));
  // The last slice matters when the other turns have too few entries to give up; then the current
  // turn loses its oldest ones too.
  return entries.filter((entry) => !dropped.has(entry)).slice(-TASK_TIMELINE_MAX_ENTRIES);
}

/** The given id, else the one that follows from what the entry refers to. */
export function stableEntryId({ id, kind, toolRef, approvalRef }: TaskTimelineEntryInput): string | undefined {
  const toolId = toolRef?.actionId || toolRef?.operationId || toolRef?.toolId;
  const approvalId = approvalRef?.approvalId;
  const derived =
    kind === "tool_event" && toolId
      ? `tool:${toolId}`
      : kind === "approval" && approvalId
        ? `approval:${approvalId}`
        : undefined;
  return boundedId(id, MAX_ID_LENGTH) ?? boundedId(derived, MAX_ID_LENGTH);
}

/**
 * Adds an entry or merges the input into the one with the same id. An id belongs to the turn that
 * first used it, and an explicit revision has to exceed the stored one; without a revision the
 * update is accepted and the stored revision raised by one.
 */
export function upsertTaskTimelineEntry(
  store: TaskTimelineStore,
  input: TaskTimelineEntryInput,
  currentTurnMessageId?: string,
): TaskTimelineStore {
  const id = stableEntryId(input);
  const turnMessageId = boundedId(input.turnMessageId, MAX_TURN_ID_LENGTH);
  if (!id || !turnMessageId) return store;
  const existing = store.entries.find((entry) => entry.id === id);
  if (existing && existing.turnMessageId !== turnMessageId) return store;
  if (existing && input.revision !== undefined && input.revision <= existing.revision) return store;

  const nextSequence = store.nextSequenceByTurn.get(turnMessageId) ?? 1;
  const now = input.now ?? nowIso();
  // The members after the spread override the input: an existing entry keeps its sequence and
  // createdAt whatever the input says. An input's sequence counts for new entries alone.
  const candidate = normalizeEntry({
    ...input,
    id,
    sequence: existing?.sequence ?? input.sequence ?? nextSequence,
    revision: input.revision ?? (existing?.revision ?? 0) + 1,
    createdAt: existing?.createdAt ?? now,
    updatedAt: now,
    visibility: "user",
  });
  if (!candidate) return store;

  // The merge lays the candidate over the existing entry, so members that the candidate lacks
  // survive. Replacing in place keeps the order of the list.
  const entries = existing
    ? store.entries.map((entry) => (entry === existing ? { ...existing, ...candidate } : entry))
    : [...store.entries, candidate];
  // Without an explicit current turn, the turn of the changed entry is the one protected from
  // trimming. The counter moves just when its number is reached or passed: with 3 as next, an
  // update of sequence 2 leaves it, while a new entry with sequence 7 moves it to 8.
  return {
    entries: collapseOrdinaryAssistantTimelineSegments(trimEntries(entries, currentTurnMessageId ?? turnMessageId)),
    nextSequenceByTurn:
      candidate.sequence < nextSequence
        ? store.nextSequenceByTurn
        : new Map(store.nextSequenceByTurn).set(turnMessageId, candidate.sequence + 1),
  };
}

/**
 * Applies one streamed delta to the entry of its stream. Withdrawal removes the entry, discarding
 * keeps its text but marks it cancelled, and otherwise just the answer phase is written. The order
 * of these checks matters, since a withdrawn or discarded delta is handled whatever its phase.
 */
export function appendAssistantTimelineDelta(
  store: TaskTimelineStore,
  delta: AssistantDelta & { now?: string },
  currentTurnMessageId?: string,
): TaskTimelineStore {
  const { turnMessageId, messageId, now } = delta;
  const id = stableEntryId({ id: `assistant:${delta.streamId}` });
  const segment = store.entries.find((entry) => entry.id === id);
  if (delta.withdrawn) return { ...store, entries: store.entries.filter((entry) => entry !== segment) };
  if (delta.discarded) {
    // An answer that is linked to a message can no longer be cancelled, and a cancelled one is
    // left alone so that repeats do not raise its revision.
    if (!segment || segment.messageId || segment.status === "cancelled") return store;
    // Spreading the segment also copies its revision, which the upsert would refuse as stale;
    // hence the explicit step up by one.
    const cancelled = { ...segment, turnMessageId, status: "cancelled", revision: segment.revision + 1, now } as const;
    return upsertTaskTimelineEntry(store, cancelled, currentTurnMessageId);
  }
  if (delta.phase !== "answer" || (!delta.textDelta && !messageId)) return store;

  const stored = segment?.text ?? "";
  const text = withStreamedPiece(stored, delta).slice(0, MAX_TEXT_LENGTH);
  // A piece that adds nothing answers the same store, be it a repeat or text beyond the length
  // limit. The last delta still goes through, because it changes the status.
  if (text === stored && !delta.done) return store;
  const status = delta.done ? "completed" : "streaming";
  const changed = { id, turnMessageId, messageId, kind: "assistant_segment", status, text, now } as const;
  return upsertTaskTimelineEntry(store, changed, currentTurnMessageId);
}
