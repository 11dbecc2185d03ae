import type { ContextItem } from "../../../shared/context/context-item.ts";
import type { Session, SessionMessage } from "../../../shared/session/session.ts";
import { isStorageFailure } from "../../core/storage/storage-failure.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { isCompactionSummaryItem, isOfUser } from "../history/compacted-items.ts";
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
  const replayed = loggedHistory(host, session);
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
export function restoreLostHistory(host: CorvantaBackendHost, session: Session): void {
  const history = loggedHistory(host, session);
  // A thread without any history gets one from its whole transcript on first use.
  if (!history) return;
  host.contextManager.load(session.id, history);
  try {
    host.contextManager.append(session.id, lostBetween(history, [], session.messages));
  } catch (error) {
    // A full disk must not keep the workbench from opening.
    if (!isStorageFailure(error)) throw error;
    console.warn(`The history of thread ${session.id} could not be completed.`, error);
  }
}

/** What damaged lines have taken out of the middle comes from the transcript, the same at every start. */
function loggedHistory(host: CorvantaBackendHost, { id: sessionId, messages }: Session): ContextItem[] | null {
  const log = host.getSessionEventLog(sessionId);
  const events = log.readTypesSince("context.", "context.replace");
  let history = replayContextItems(events, sessionId);
  if (!history) return null;
  const gaps = log.sequencesBehindGaps().map((number) => events.filter(({ sequence }) => sequence < number).length);
  for (const gap of new Set(gaps)) {
    // The history was replaced as a whole since.
    if (gap === 0 && events[0]?.type === "context.replace") continue;
    const lastBefore = replayContextItems(events.slice(0, gap), sessionId)?.at(-1)?.id;
    const place: number = history.findIndex(({ id }) => id === lastBefore) + 1;
    history = history.toSpliced(place, 0, ...lostBetween(history.slice(0, place), history.slice(place), messages));
  }
  return history;
}

/** What was said between two parts of the history. */
function lostBetween(
  before: readonly ContextItem[],
  after: readonly ContextItem[],
  messages: readonly SessionMessage[],
): ContextItem[] {
  const turnsBefore = new Set(before.map(({ turnId }) => turnId));
  const lastTurn = messages.findLastIndex(({ id }) => turnsBefore.has(id));
  const later = messages.slice(lastTurn + 1, endOfLoss(after, messages));

  // The first part may end anywhere inside its last turn.
  const ofLastTurn = before.slice(before.findIndex(({ turnId }) => turnId === messages[lastTurn]?.id));
  const said = ofLastTurn.flatMap((item) => (item.type === "message" ? firstText(item)?.trim() : []));
  // A summary at its end stands for that turn's answers, and so does an answer that reads otherwise in the transcript. What
  // stands before the first prompt is the workbench's welcome.
  const last = before.at(-1);
  const isAnswered = !last || isCompactionSummaryItem(last) || (last.type === "message" && last.role === "assistant");
  const firstLost = later.findIndex(
    ({ role, content }) => role === "user" || (role === "assistant" && !isAnswered && !said.includes(content.trim())),
  );
  return firstLost < 0 ? [] : later.slice(firstLost).flatMap(migratedItems);
}

function endOfLoss(after: readonly ContextItem[], messages: readonly SessionMessage[]): number {
  const turns = new Set(after.map(({ turnId }) => turnId));
  const nextTurn = messages.findIndex(({ id }) => turns.has(id));
  // A last prompt without an answer records itself when its turn is resumed.
  if (nextTurn < 0) return messages.findLastIndex(({ role }) => role === "assistant") + 1;
  const isInput = (item: ContextItem) =>
    item.turnId === messages[nextTurn]?.id && isOfUser(item) && item.kind !== "steering";
  return after.some(isInput) ? nextTurn : nextTurn + 1;
}

function migratedItems({ id, role, content: text, blocks = [] }: SessionMessage): ContextItem[] {
  if (role !== "user" && role !== "assistant") return [];
  const turn = role === "user" && { turnId: id };
  // The files themselves aren't attached again: the model can read them where they lie.
  const attached = blocks.flatMap((block) =>
    role === "user" && (block.kind === "image" || block.kind === "file")
      ? textPart(`Attached ${block.kind}: ${block.label ? `${block.label} @ ` : ""}${block.path}`)
      : [],
  );
  const content = [...(text.trim() ? [textPart(text)] : []), ...attached];
  if (content.length === 0) return [];
  return [{ id: `migrated-${id}`, ...turn, type: "message", role, content, kind: "migrated" }];
}

/** Loads the history and returns true, unless the session is gone. */
export function canRecord(host: CorvantaBackendHost, sessionId: string, openTurnId?: string): boolean {
  ensureContextHistory(host, sessionId, openTurnId);
  return host.sessions.has(sessionId);
}
