import type { RuntimeSummary } from "../../../shared/session/progress/runtime-summary.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** What the session shows of its work now; nothing for a session that the host doesn't hold. */
export function runtimeSummaryForSession(host: CorvantaBackendHost, sessionId: string): RuntimeSummary | undefined {
  const session = host.sessions.get(sessionId);
  if (!session) return undefined;
  return (
    host.userPauseSummary(sessionId) ??
    host.sessionRuntimeRegistry.get(sessionId)?.getRuntimeSummary() ??
    session.runtimeSummary
  );
}
