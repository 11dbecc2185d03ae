/*
 * Rebuilds a session's history by applying its logged events in order: a replacement starts the
 * list anew, and added items go into the list as it stands by then. Entries that aren't context
 * items are dropped.
 */
import { type ContextItem, isContextItem } from "../../../shared/context/context-item.ts";
import { isText } from "../../../shared/rules.ts";
import { eventsOfSession, type SessionEvent } from "../../core/session-log/session-event.ts";
import { copyPlainData } from "../../core/storage/plain-copy.ts";

/** The history from which the session's model requests are built; null when the log holds none. */
export function replayContextItems(events: readonly SessionEvent[], sessionId: string): ContextItem[] | null {
  let history: ContextItem[] | null = null;
  let ids = new Set<string>();
  for (const { type, payload } of eventsOfSession(events, sessionId)) {
    const items = Array.isArray(payload.items) ? payload.items.filter(isContextItem) : [];
    if (type === "context.replace") {
      history = copyPlainData(items);
      ids = new Set(items.map(({ id }) => id));
    } else if (type === "context.items") {
      history ??= [];
      // `add` returns the set, which is truthy, so the filter also records each id it lets
      // through, and an item logged twice enters once.
      const added = items.filter(({ id }) => !ids.has(id) && ids.add(id));
      const { beforeItemId } = payload;
      // An unknown id gives -1, and the items go to the end.
      const position = isText(beforeItemId) ? history.findIndex(({ id }) => id === beforeItemId) : -1;
      history.splice(position < 0 ? history.length : position, 0, ...copyPlainData(added));
    }
  }
  return history;
}
