import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import type { Session } from "../../../shared/session/session.ts";
import { nowIso } from "../../core/clock.ts";
import { recordKey } from "../../core/session-log/durable-session-log.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { type LoggedRecord, recordEvent } from "./logged-records.ts";
import { getSessionEventLog, raiseCursor } from "./session-events.ts";

/**
 * Writes to the session's log what has changed in its records. It runs for every session at every save, so it costs
 * next to nothing where nothing changed: a record that is the very same object as last time is not looked into.
 */
export function syncSessionEventLog(
  host: CorvantaBackendHost,
  sessionId: string,
  session = host.sessions.get(sessionId),
): void {
  if (!session) return;
  const records = recordsOf(host, session);
  const known = host.loggedRecords.get(sessionId) ?? [];
  const news = records.filter((record, position) => record !== known[position]);
  if (news.length === 0) return;

  const log = getSessionEventLog(host, sessionId);
  // A thread in which nothing has happened leaves no log.
  if (!hasContent(host, session) && !existsSync(log.path)) return;
  const at = nowIso();
  const events = news.map((record) => recordEvent(host, sessionId, record)).filter((event) => !log.holdsNewest(event));
  log.appendBatch(
    events.map(({ type, payload }) => ({
      eventId: `event-${randomUUID()}`,
      mutationId: `${recordKey({ type, payload })}:${randomUUID()}`,
      sessionId,
      type,
      at,
      payload,
    })),
  );
  host.loggedRecords.set(sessionId, records);
  raiseCursor(host, sessionId, log.lastSequence());
}

/**
 * To be called for a session as it was stored, before anything changes it: a save writes the logs first, so all that the
 * document holds of a session with a cursor is logged, and no log need be read to find that out.
 */
export function trustSessionEventLog(host: CorvantaBackendHost, session: Session): void {
  const cursor = host.sessionEventCursors.get(session.id);
  if (cursor === undefined) return;
  if (getSessionEventLog(host, session.id).peekLastSequence() >= cursor) {
    host.loggedRecords.set(session.id, recordsOf(host, session));
    return;
  }
  // The document is flushed and the logs are not, so a power cut can leave a log shorter than the document knows it.
  host.sessionEventCursors.delete(session.id);
  host.restoreLostHistory(session);
}

/** The messages stand first, so that a new record moves few others from their places. */
function recordsOf(host: CorvantaBackendHost, session: Session): LoggedRecord[] {
  return [...session.messages, ...session.executionHistory, ...receiptsOf(host, session), session.runtimeSteps ?? []];
}

function hasContent(host: CorvantaBackendHost, session: Session): boolean {
  const isUsed = session.executionHistory.length > 0 || session.messages.some(({ role }) => role === "user");
  return isUsed || receiptsOf(host, session).length > 0;
}

const receiptsOf = ({ workspaceMemory }: CorvantaBackendHost, { id, workspacePath }: Session) =>
  workspaceMemory.list(workspacePath, id);
