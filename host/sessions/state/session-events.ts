import { randomUUID } from "node:crypto";
import { rmSync } from "node:fs";
import { join } from "node:path";
import { isText } from "../../../shared/rules.ts";
import { nowIso } from "../../core/clock.ts";
import { openDurableSessionLog } from "../../core/session-log/durable-session-log.ts";
import type { SessionEvent, SessionEventInput, SessionEventSource } from "../../core/session-log/session-event.ts";
import type { SessionEventLog } from "../../core/session-log/session-event-log.ts";
import { retainedOutputFolder } from "../../core/session-log/session-log-names.ts";
import { warnUnwritten } from "../../core/storage/storage-failure.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** Who causes an event, by the beginning of its type; the first that fits counts. */
const sources: [beginning: string, source: SessionEventSource][] = [
  ["message.user", "user"],
  ["submission.", "user"],
  ["queue.", "user"],
  ["provider.", "model"],
  ["compaction.provider", "model"],
  ["tool", "tool"],
  ["execution.", "tool"],
  ["environment.", "environment"],
];

export function getSessionEventLog(host: CorvantaBackendHost, sessionId: string): SessionEventLog {
  const known = host.sessionEventLogs.get(sessionId);
  if (known) return known;
  const log = openDurableSessionLog(sessionEventRoot(host), sessionId);
  host.sessionEventLogs.set(sessionId, log);
  return log;
}

/** Removes everything that is written about the session, its diagnostic logs and the outputs of its commands included. */
export function clearSessionEventLog(host: CorvantaBackendHost, sessionId: string): void {
  getSessionEventLog(host, sessionId).clear();
  host.sessionEventLogs.delete(sessionId);
  host.sessionLog.clearSession(sessionId);
  rmSync(retainedOutputFolder(sessionEventRoot(host), sessionId), { recursive: true, force: true });
}

/** Returns the event that the log holds for the mutation: the new one, or the one that it was given first. */
export function appendSessionEvent(
  host: CorvantaBackendHost,
  sessionId: string,
  type: string,
  mutationId: string,
  payload: Record<string, unknown>,
  eventId = `event-${randomUUID()}`,
): SessionEvent {
  const input: SessionEventInput = {
    eventId,
    mutationId,
    sessionId,
    type,
    at: nowIso(),
    source: sources.find(([beginning]) => type.startsWith(beginning))?.[1] ?? "host",
    ...ownersNamedIn(payload),
    payload,
  };
  // Aborted work still reports its end, which must not bring back the log of a deleted thread.
  const isDeleted = host.cancelledSessions.has(sessionId) && !host.sessions.has(sessionId);
  if (isDeleted) return { schemaVersion: 1, ...input, sequence: 0 };

  const event = getSessionEventLog(host, sessionId).append(input);
  raiseCursor(host, sessionId, event.sequence);
  copyToDiagnosticLogs(host, event);
  return event;
}

/** What happened is logged by now. A diagnostic log that can't be written, or is held open, must not end the turn. */
function copyToDiagnosticLogs({ sessionLog, sessions }: CorvantaBackendHost, event: SessionEvent): void {
  try {
    sessionLog.appendEvent(event, sessions.get(event.sessionId)?.title);
  } catch (error) {
    warnUnwritten(`The diagnostic log of thread ${event.sessionId} could not be written.`, error);
  }
}

export function raiseCursor(host: CorvantaBackendHost, sessionId: string, sequence: number) {
  host.sessionEventCursors.set(sessionId, Math.max(host.sessionEventCursors.get(sessionId) ?? 0, sequence));
}

function ownersNamedIn(payload: Record<string, unknown>): Record<string, string> {
  const { turnId, operationId, submissionId } = payload;
  const named = Object.entries({ turnId, operationId, submissionId });
  return Object.fromEntries(named.filter((entry): entry is [string, string] => isText(entry[1])));
}

export const sessionEventRoot = ({ storageRoot }: { storageRoot: string }): string =>
  join(storageRoot, "session-events");

/** For what the stored document holds too: a log that can't be written must not stop it. Returns null then. */
export function tryAppendSessionEvent(...event: Parameters<typeof appendSessionEvent>): SessionEvent | null {
  try {
    return appendSessionEvent(...event);
  } catch (error) {
    const [, sessionId] = event;
    warnUnwritten(`The log of thread ${sessionId} could not be written.`, error);
    return null;
  }
}
