import type { Session } from "../../../shared/session/session.ts";
import { SessionExecutionRuntimeRegistry } from "../runtime/runtime-registry.ts";
import type { TaskTimelineStore } from "../timeline/timeline-store.ts";

/** The sessions of the host and what it keeps about each beside its record. */
export interface SessionState {
  readonly sessions: Map<string, Session>;
  /** The session in which work last ran; the page may view another. */
  activeSessionId: string | null;
  readonly sessionRuntimeRegistry: SessionExecutionRuntimeRegistry;
  readonly taskTimelineBySession: Map<string, TaskTimelineStore>;
}

export function createSessionState(): SessionState {
  return {
    sessions: new Map(),
    activeSessionId: null,
    sessionRuntimeRegistry: new SessionExecutionRuntimeRegistry(),
    taskTimelineBySession: new Map(),
  };
}
