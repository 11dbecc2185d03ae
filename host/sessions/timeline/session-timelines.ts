import type { Session } from "../../../shared/session/session.ts";
import { collapseOrdinaryAssistantTimelineSegments } from "../../../shared/session/task-timeline.ts";
import { createTaskTimelineStore, type TaskTimelineStore } from "./timeline-store.ts";

export interface TimelineHost {
  readonly sessions: ReadonlyMap<string, Session>;
  /** Each session's store; the session's record holds a copy of its entries, which is what lasts. */
  readonly taskTimelineBySession: Map<string, TaskTimelineStore>;
}

export function taskTimelineStoreForSession(host: TimelineHost, sessionId: string): TaskTimelineStore {
  const known = host.taskTimelineBySession.get(sessionId);
  if (known) return known;
  const record = host.sessions.get(sessionId);
  const store = createTaskTimelineStore(record?.taskTimeline ?? record?.timeline?.entries);
  host.taskTimelineBySession.set(sessionId, store);
  return store;
}

export function saveTaskTimelineStore(host: TimelineHost, sessionId: string, store: TaskTimelineStore): void {
  const entries = collapseOrdinaryAssistantTimelineSegments(store.entries);
  host.taskTimelineBySession.set(sessionId, { ...store, entries });
  const record = host.sessions.get(sessionId);
  if (record) record.taskTimeline = [...entries];
}
