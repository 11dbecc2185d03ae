// The story of a turn as the conversation tells it: answer segments, tool events, approvals and notices.
import { isNonBlank, isRecord, isSafeInteger, isText } from "../../rules.ts";

export const TASK_TIMELINE_MAX_ENTRIES = 500;
export const MAX_ID_LENGTH = 200;
export const MAX_TURN_ID_LENGTH = 200;
export const MAX_LABEL_LENGTH = 240;
/** Answers are shown from here, so the limit has room for a long one. */
export const MAX_TEXT_LENGTH = 200_000;
const MAX_TIME_LENGTH = 80;

export const ENTRY_KINDS = ["assistant_segment", "tool_event", "approval", "system_notice"] as const;
export type TaskTimelineEntryKind = (typeof ENTRY_KINDS)[number];

export const ENTRY_STATUSES = [
  "pending",
  "running",
  "streaming",
  "completed",
  "failed",
  "cancelled",
  "approved",
  "rejected",
] as const;
export type TaskTimelineEntryStatus = (typeof ENTRY_STATUSES)[number];

/** The notice of a cancelled entry that may have had its effect: the application ended, or a service didn't answer. */
export const INTERRUPTED_NOTICE = "interrupted";

const toolReferenceFields = [
  "actionId",
  "operationId",
  "toolId",
  "name",
  "actionKind",
  "groupId",
  "source",
  "sourceLabel",
  "operation",
  "label",
  "target",
] as const;

/**
 * What a tool event acted on. `actionId` names the tool action, `operationId` the command execution, `toolId` the
 * model's tool call, `name` the tool or adapter.
 */
export type TimelineToolReference = { [Field in (typeof toolReferenceFields)[number]]?: string };

export interface TaskTimelineEntry {
  id: string;
  /** The user message that opened the turn; an entry never changes turn. */
  turnMessageId: string;
  /** The place within the turn, from 1; fixed when the entry is first stored. */
  sequence: number;
  /** 1 when created, raised by every accepted change. */
  revision: number;
  kind: TaskTimelineEntryKind;
  status: TaskTimelineEntryStatus;
  createdAt: string;
  updatedAt: string;
  visibility: "user";
  /** The stored message that an answer segment has become. */
  messageId?: string;
  title?: string;
  text?: string;
  detail?: string;
  toolRef?: TimelineToolReference;
  approvalRef?: { approvalId: string; approvalKind: string };
  systemNotice?: { code: string };
  /** Set by the page on entries that it derives from older records. */
  legacyProjection?: true;
}

/** A valid entry with its texts cut to their limits, or null. */
export function normalizeEntry(value: unknown): TaskTimelineEntry | null {
  if (!isRecord(value) || value.visibility !== "user") return null;
  const id = boundedId(value.id, MAX_ID_LENGTH);
  const turnMessageId = boundedId(value.turnMessageId, MAX_TURN_ID_LENGTH);
  const kind = ENTRY_KINDS.find((known) => known === value.kind);
  const status = ENTRY_STATUSES.find((known) => known === value.status);
  const { sequence, revision } = value;
  const createdAt = boundedText(value.createdAt, MAX_TIME_LENGTH);
  const updatedAt = boundedText(value.updatedAt, MAX_TIME_LENGTH);
  if (!id || !turnMessageId || !kind || !status || !createdAt || !updatedAt) return null;
  if (!isOrdinal(sequence) || !isOrdinal(revision)) return null;

  const content = present({
    title: boundedText(value.title, MAX_LABEL_LENGTH),
    text: boundedText(value.text, MAX_TEXT_LENGTH),
    detail: boundedText(value.detail, MAX_TEXT_LENGTH),
    toolRef: toolReference(value.toolRef),
    approvalRef: approvalReference(value.approvalRef),
    systemNotice: systemNotice(value.systemNotice),
  });
  if (Object.keys(content).length === 0) return null;
  return {
    id,
    turnMessageId,
    sequence,
    revision,
    kind,
    status,
    createdAt,
    updatedAt,
    visibility: "user",
    ...present({ messageId: boundedId(value.messageId, MAX_ID_LENGTH) }),
    ...content,
    ...(value.legacyProjection === true && { legacyProjection: true }),
  };
}

/** A streamed text with its next piece. One may be sent again, or overlap what is there: only what lies beyond is new. */
export function withStreamedPiece(
  text: string,
  { textDelta, textOffset = text.length, replaces }: { textDelta: string; textOffset?: number; replaces?: boolean },
): string {
  return replaces ? textDelta : text + textDelta.slice(Math.max(0, text.length - textOffset));
}

/** An id as entries carry it: trimmed and cut; undefined when blank. */
export function boundedId(value: unknown, most: number): string | undefined {
  return isNonBlank(value) ? value.trim().slice(0, most) : undefined;
}

/**
 * The answer segments of a turn that is an ordinary answer: no tool event, no approval, no cancelled segment. Any
 * other turn has none, since there each segment has its place between the events.
 */
export function ordinaryAnswerSegments(turnEntries: readonly TaskTimelineEntry[]): TaskTimelineEntry[] {
  const interleaved = turnEntries.some(({ kind }) => kind === "tool_event" || kind === "approval");
  const segments = turnEntries.filter(({ kind }) => kind === "assistant_segment");
  return interleaved || segments.some(({ status }) => status === "cancelled") ? [] : segments;
}

/**
 * Leaves an ordinary answer only its final segment: the preferred one, else the last that is linked to a message.
 * Without a linked final segment a turn stays as it is. Covers every turn unless one is named.
 */
export function collapseOrdinaryAssistantTimelineSegments(
  entries: readonly TaskTimelineEntry[],
  turnMessageId?: string,
  preferredFinalEntryId?: string,
): TaskTimelineEntry[] {
  const surplus = new Set<TaskTimelineEntry>();
  for (const [turn, turnEntries] of Map.groupBy(entries, (entry) => entry.turnMessageId)) {
    if (turnMessageId !== undefined && turn !== turnMessageId) continue;
    const segments = ordinaryAnswerSegments(turnEntries);
    const final =
      segments.find(({ id }) => id === preferredFinalEntryId) ?? segments.findLast(({ messageId }) => messageId);
    if (!final?.messageId) continue;
    for (const segment of segments) if (segment !== final) surplus.add(segment);
  }
  return entries.filter((entry) => !surplus.has(entry));
}

function toolReference(value: unknown): TimelineToolReference | undefined {
  if (!isRecord(value)) return undefined;
  const reference: TimelineToolReference = {};
  for (const field of toolReferenceFields) {
    const text = value[field];
    if (isNonBlank(text)) reference[field] = field === "target" ? text.slice(0, MAX_LABEL_LENGTH) : text;
  }
  return Object.keys(reference).length > 0 ? reference : undefined;
}

function approvalReference(value: unknown): TaskTimelineEntry["approvalRef"] {
  if (!isRecord(value) || !isNonBlank(value.approvalId) || !isNonBlank(value.approvalKind)) return undefined;
  return { approvalId: value.approvalId, approvalKind: value.approvalKind };
}

function systemNotice(value: unknown): TaskTimelineEntry["systemNotice"] {
  return isRecord(value) && isNonBlank(value.code) ? { code: value.code } : undefined;
}

function boundedText(value: unknown, most: number): string | undefined {
  return isText(value) && value !== "" ? value.slice(0, most) : undefined;
}

function isOrdinal(value: unknown): value is number {
  return isSafeInteger(value) && value >= 1;
}

/** The record without its undefined members: an entry laid over another must not erase what it lacks. */
function present<Value extends object>(record: Value): Value {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as Value;
}
