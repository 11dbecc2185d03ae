import type { ContextItem } from "../../../shared/context/context-item.ts";
import type { Session, SessionMessage } from "../../../shared/session/session.ts";
import { isStorageFailure } from "../../core/storage/storage-failure.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { isCompactionSummaryItem } from "../history/compacted-items.ts";
import { replayContextItems } from "../history/context-replay.ts";
import { firstText, textPart } from "./items.ts";

/**
 * Loads the session's history on first use, so that the start doesn't grow with the number of threads. A thread that is
 * older than its history gets one from its transcript, without the prompt of the turn that is about to record itself.
 */
export function ensureContextHistory(host: CorvantaBackendHost, sessionId: string, openTurnId?: string): void {
  const { contextManager, contextMigrationPending } = host;
  const session = host.sessions.get(sessionId);
  if (!session || contextManager.has(sessionId)) return;
  const replayed = loggedHistory(host, sessionId);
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

/** Gives the history of a log that lost its end what the transcript still holds of that part: prompts and answers. */
export function restoreLostHistory(host: CorvantaBackendHost, { id: sessionId, messages }: Session): void {
  const history = loggedHistory(host, sessionId);
  // A thread without any history gets one from its whole transcript on first use.
  if (!history) return;
  host.contextManager.load(sessionId, history);
  try {
    host.contextManager.append(sessionId, messagesAfter(history, messages).flatMap(migratedItems));
  } catch (error) {
    // A full disk must not keep the workbench from opening.
    if (!isStorageFailure(error)) throw error;
    console.warn(`The history of thread ${sessionId} could not be completed.`, error);
  }
}

/** What was said after the history ends. A last prompt without an answer records itself when its turn is resumed. */
function messagesAfter(history: readonly ContextItem[], messages: readonly SessionMessage[]): SessionMessage[] {
  const turnIds = new Set(history.map(({ turnId }) => turnId));
  const lastTurn = messages.findLastIndex(({ id }) => turnIds.has(id));
  const lastAnswer = messages.findLastIndex(({ role }) => role === "assistant");
  const later = messages.slice(lastTurn + 1, lastAnswer + 1);

  // The history may end anywhere inside its last turn.
  const ofLastTurn = history.slice(history.findIndex(({ turnId }) => turnId === messages[lastTurn]?.id));
  const said = ofLastTurn.flatMap((item) => (item.type === "message" ? firstText(item)?.trim() : []));
  // A summary at its end stands for that turn's answers.
  const isSummedUp = isCompactionSummaryItem(history.at(-1));
  const firstLost = later.findIndex(
    ({ role, content }) => role === "user" || (role === "assistant" && !isSummedUp && !said.includes(content.trim())),
  );
  return firstLost < 0 ? [] : later.slice(firstLost);
}

function loggedHistory(host: CorvantaBackendHost, sessionId: string): ContextItem[] | null {
  const events = host.getSessionEventLog(sessionId).readTypesSince("context.", "context.replace");
  return replayContextItems(events, sessionId);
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
