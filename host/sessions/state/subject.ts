/*
 * Builds the sessions' part of the host: the plain state is made first and then wrapped with its
 * focused members, which need that state and the host. It also lists the collections keyed by
 * session id, and reads from them what is saved for one session.
 */
import { isCount } from "../../../shared/rules.ts";
import type { Subject } from "../../subject.ts";
import { type FocusedState, withFocusedState } from "./focus/focused-state.ts";
import * as operations from "./operations.ts";
import { createSessionState, type SessionState } from "./session-state.ts";

export const sessionState: Subject<SessionState & FocusedState, typeof operations> = {
  operations,
  createState: (host) => withFocusedState(createSessionState(host), host),
  bySession: (host) => [
    host.sessions,
    host.sessionRuntimeRegistry,
    host.taskTimelineBySession,
    host.pendingApprovalBySession,
    host.sessionEventLogs,
    host.sessionEventCursors,
    host.loggedRecords,
    host.workbenchPanelsBySession,
  ],
  saveBySession: {
    sessions: (host, sessionId) => host.sessions.get(sessionId),
    sessionEventCursors(host, sessionId) {
      const cursor = host.sessionEventCursors.get(sessionId);
      // A missing cursor, or one that isCount refuses, yields undefined.
      return isCount(cursor) ? cursor : undefined;
    },
    sessionRuntimeSnapshots: (host, sessionId) => host.sessionRuntimeRegistry.get(sessionId)?.peek(),
    pendingApprovalsBySession(host, sessionId) {
      const approval = host.pendingApprovalBySession.get(sessionId);
      // An approval that names another session is not saved under this one.
      return approval?.sessionId === sessionId ? approval : undefined;
    },
  },
};
