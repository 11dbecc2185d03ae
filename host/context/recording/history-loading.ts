import type { ContextItem } from "../../../shared/context/context-item.ts";
import type { SessionMessage } from "../../../shared/session/session.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { replayContextItems } from "../history/context-replay.ts";
import { textPart } from "./items.ts";

/**
 * Loads the session's history on first use, so that the start doesn't grow with the number of threads. A thread that is
 * older than its history gets one from its transcript, without the prompt of the turn that is about to record itself.
 */
export function ensureContextHistory(host: CorvantaBackendHost, sessionId: string, openTurnId?: string): void {
  const { contextManager, contextMigrationPending } = host;
  const session = host.sessions.get(sessionId);
  if (!session || contextManager.has(sessionId)) return;
  const events = host.getSessionEventLog(sessionId).readTypesSince("context.", "context.replace");
  const replayed = replayContextItems(events, sessionId);
  if (replayed) {
    contextManager.load(sessionId, replayed);
  } else {
    const messages = contextMigrationPending.has(sessionId) ? session.messages : [];
    const migrated = messages.filter(({ id }) => id !== openTurnId).flatMap(migratedItems);
    // When the log refuses them, nothing is loaded and the next use tries again.
    if (migrated.length > 0) contextManager.append(sessionId, migrated);
    else contextManager.load(sessionId, []);
  }
  contextMigrationPending.delete(sessionId);
}

function migratedItems({ id, role, content }: SessionMessage): ContextItem[] {
  if ((role !== "user" && role !== "assistant") || !content.trim()) return [];
  const turn = role === "user" && { turnId: id };
  return [{ id: `migrated-${id}`, ...turn, type: "message", role, content: [textPart(content)], kind: "migrated" }];
}

/** Loads the history and returns true, unless the session is gone. */
export function canRecord(host: CorvantaBackendHost, sessionId: string, openTurnId?: string): boolean {
  ensureContextHistory(host, sessionId, openTurnId);
  return host.sessions.has(sessionId);
}
