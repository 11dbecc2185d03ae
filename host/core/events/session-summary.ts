import type { RuntimeSummary } from "../../../shared/session/runtime-summary.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { SessionExecutionRuntimeRegistry } from "../../sessions/runtime/runtime-registry.ts";

export interface SummaryHost {
  readonly sessions: ReadonlyMap<string, Session>;
  readonly sessionRuntimeRegistry: Pick<SessionExecutionRuntimeRegistry, "get">;
  /** What a session shows while the user pauses it. */
  userPauseSummary(sessionId: string): RuntimeSummary | null | undefined;
}

/** What the session shows of its work now; nothing for a session that the host doesn't hold. */
export function runtimeSummaryForSession(host: SummaryHost, sessionId: string): RuntimeSummary | undefined {
  const session = host.sessions.get(sessionId);
  if (!session) return undefined;
  return (
    host.userPauseSummary(sessionId) ??
    host.sessionRuntimeRegistry.get(sessionId)?.getRuntimeSummary() ??
    session.runtimeSummary
  );
}
