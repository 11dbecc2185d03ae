/*
 * Keeps a session's timeline store in the host's map and mirrors its entries into the session
 * record. The first read builds the store from the record and later reads answer the cached one,
 * so a change has to pass through saveTaskTimelineStore to reach both.
 */
import { collapseOrdinaryAssistantTimelineSegments } from "../../../shared/session/progress/task-timeline.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { createTaskTimelineStore, type TaskTimelineStore } from "./timeline-store.ts";

export function taskTimelineStoreForSession(host: CorvantaBackendHost, sessionId: string): TaskTimelineStore {
  const known = host.taskTimelineBySession.get(sessionId);
  if (known) return known;
  const record = host.sessions.get(sessionId);
  // Entries in the older field `timeline` are read just when the record has no `taskTimeline`;
  // without a record the store starts empty.
  const store = createTaskTimelineStore(record?.taskTimeline ?? record?.timeline?.entries);
  host.taskTimelineBySession.set(sessionId, store);
  return store;
}

export function saveTaskTimelineStore(host: CorvantaBackendHost, sessionId: string, store: TaskTimelineStore): void {
  const entries = collapseOrdinaryAssistantTimelineSegments(store.entries);
  host.taskTimelineBySession.set(sessionId, { ...store, entries });
  const record = host.sessions.get(sessionId);
  // The record gets an array of its own, apart from the one in the cached store.
  if (record) record.taskTimeline = [...entries];
}
