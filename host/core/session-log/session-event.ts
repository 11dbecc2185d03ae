import { isCount, isNonBlank, isRecord, isTimestamp } from "../../../shared/rules.ts";
import { type PieceReader, parseSharing } from "./shared-texts.ts";

export type SessionEventSource = "user" | "model" | "tool" | "environment" | "host";

/** What the writer of an event says; the log adds its form and number. */
export interface SessionEventInput {
  eventId: string;
  /** A log keeps one event for each mutation: writing it again returns the event that stands there. */
  mutationId: string;
  sessionId: string;
  /** Dotted, such as "message.user"; it decides the form of the payload. */
  type: string;
  at: string;
  /** The time stamp of a debug record, as it came. */
  ts?: string;
  kind?: string;
  source?: SessionEventSource;
  turnId?: string;
  operationId?: string;
  submissionId?: string;
  payload: Record<string, unknown>;
}

/** One line of a session's log. */
export interface SessionEvent extends SessionEventInput {
  schemaVersion: 1;
  /** From 1 up, in the order of writing. */
  sequence: number;
}

export function isSessionEventInput(value: unknown): value is SessionEventInput {
  return (
    isRecord(value) &&
    isNonBlank(value.eventId) &&
    isNonBlank(value.mutationId) &&
    isNonBlank(value.sessionId) &&
    isNonBlank(value.type) &&
    isTimestamp(value.at) &&
    isRecord(value.payload)
  );
}

/** The event of a stored line, or nothing for a torn line or one of another form. Without a reader it keeps its references. */
export function parseSessionEvent(line: string, pieceOf?: PieceReader): SessionEvent | undefined {
  let value: unknown;
  try {
    value = pieceOf ? parseSharing(line, pieceOf) : JSON.parse(line);
  } catch {
    return undefined;
  }
  const stored = value as Partial<SessionEvent> | null;
  const valid =
    isSessionEventInput(value) && stored?.schemaVersion === 1 && isCount(stored.sequence) && stored.sequence > 0;
  return valid ? (value as SessionEvent) : undefined;
}

/** The session's events in the order of their numbers. */
export function eventsOfSession(events: readonly SessionEvent[], sessionId: string): SessionEvent[] {
  return events.filter((event) => event.sessionId === sessionId).sort((left, right) => left.sequence - right.sequence);
}
