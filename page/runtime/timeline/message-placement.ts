// Where a turn's stored assistant messages stand among the entries of its timeline.

import { MAX_TEXT_LENGTH, type TaskTimelineEntry } from "../../../shared/session/progress/task-timeline.ts";
import type { SessionMessage } from "../../../shared/session/session.ts";
import { recordTime } from "../time-labels.ts";

export type TurnFeedItem =
  { type: "timeline"; entry: TaskTimelineEntry } | { type: "message"; message: SessionMessage };

/**
 * The entries and the messages that none of them stands for, in one order. A message with more than text, or with more
 * text than an entry holds, takes the place of its entry.
 */
export function mergeTaskTimelineWithAssistantMessages(
  entries: readonly TaskTimelineEntry[],
  messages: readonly SessionMessage[],
): TurnFeedItem[] {
  const positions = new Map(messages.map(({ id }, position) => [id, position]));
  const segments = entries.filter(({ kind }) => kind === "assistant_segment");
  const represented = new Set(segments.map(({ messageId }) => messageId));
  const anchors = segments
    .map(({ sequence, messageId }) => ({ sequence, position: positions.get(messageId ?? "") ?? -1 }))
    .filter(({ position }) => position >= 0)
    .sort((left, right) => left.sequence - right.sequence);
  const end = entries.reduce((highest, { sequence }) => Math.max(highest, sequence), 0) + 0.5;

  const placeOf = (message: SessionMessage, position: number): number => {
    // A note of the host, such as that an action was cut off, stays where it was written.
    const later = message.role === "system" && entries.find((entry) => wasLater(entry, message));
    if (later) return later.sequence - 0.5;
    const next = anchors.find((anchor) => anchor.position > position);
    if (next) return next.sequence - 0.5;
    const previous = anchors.findLast((anchor) => anchor.position < position);
    return previous ? previous.sequence + 0.5 : end;
  };
  const placedEntries = entries.map((entry) => {
    const message = messages[positions.get(entry.messageId ?? "") ?? -1];
    const item: TurnFeedItem =
      message && (hasRichBlocks(message) || message.content.length > MAX_TEXT_LENGTH)
        ? { type: "message", message }
        : { type: "timeline", entry };
    return { place: entry.sequence, item };
  });
  const placedMessages = filterUnrepresentedAssistantMessages(messages, entries)
    .filter(({ id }) => !represented.has(id))
    .map((message) => {
      const item: TurnFeedItem = { type: "message", message };
      return { place: placeOf(message, positions.get(message.id)!), item };
    });
  return [...placedEntries, ...placedMessages].sort((left, right) => left.place - right.place).map(({ item }) => item);
}

/** The messages that no answer segment stands for; a segment without a message id stands for one message by its text. */
export function filterUnrepresentedAssistantMessages(
  messages: readonly SessionMessage[],
  entries: readonly TaskTimelineEntry[],
): SessionMessage[] {
  const linked = new Set<string>();
  const unlinkedTexts = new Map<string, number>();
  for (const { kind, messageId, text = "" } of entries) {
    if (kind !== "assistant_segment") continue;
    const trimmed = text.trim();
    if (messageId) linked.add(messageId);
    else if (trimmed) unlinkedTexts.set(trimmed, (unlinkedTexts.get(trimmed) ?? 0) + 1);
  }

  return messages.filter(({ id, content, blocks }) => {
    if (blocks?.length) return true;
    if (linked.has(id)) return false;
    const trimmed = content.trim();
    const text = unlinkedTexts.has(trimmed)
      ? trimmed
      : [...unlinkedTexts.keys()].find((start) => trimmed.startsWith(start));
    if (text === undefined) return true;
    const left = unlinkedTexts.get(text)! - 1;
    if (left > 0) unlinkedTexts.set(text, left);
    else unlinkedTexts.delete(text);
    return false;
  });
}

/** The label of a message drops the fraction of its second. */
function wasLater({ createdAt }: TaskTimelineEntry, message: SessionMessage): boolean {
  const writtenAt = recordTime(message);
  return writtenAt > 0 && Date.parse(createdAt) >= writtenAt + 1_000;
}

function hasRichBlocks({ blocks }: SessionMessage): boolean {
  return blocks?.some(({ kind }) => kind !== "markdown") ?? false;
}
