import type { RuntimeState, RuntimeSummary } from "../../../shared/session/progress/runtime-summary.ts";
import type { Session } from "../../../shared/session/session.ts";
import {
  createRuntimeSummary,
  lifecycleFromRuntime,
  type RuntimeSummaryOverrides,
} from "../../core/records/runtime-summary.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { SessionExecutionRuntime } from "../runtime/session-runtime.ts";
import { sessionScopedStateId } from "./execution-scope.ts";

/** Returns the summary that holds now: while an approval is pending, the runtime goes on waiting for it. */
export function setRuntimeSummary(
  host: CorvantaBackendHost,
  state: RuntimeState,
  overrides?: RuntimeSummaryOverrides,
): RuntimeSummary {
  host.runtimeSummary = createRuntimeSummary(state, overrides);
  const active = host.sessions.get(host.activeSessionId ?? "");
  if (active && sessionScopedStateId(host) === null) showRuntimeSummary(active, host.runtimeSummary);
  return host.runtimeSummary;
}

/** Copies what the runtime shows into the session's record, which is what lasts. */
export function syncSessionRuntimeDraft(
  host: CorvantaBackendHost,
  sessionId: string,
  runtime: SessionExecutionRuntime,
): void {
  const session = host.sessions.get(sessionId);
  if (!session) return;
  showRuntimeSummary(session, runtime.getRuntimeSummary());
  session.runtimeSteps = runtime.getRuntimeSteps();
}

export function showRuntimeSummary(session: Session, summary: RuntimeSummary): void {
  session.runtimeSummary = summary;
  session.lifecycleState = lifecycleFromRuntime(summary.state);
}
