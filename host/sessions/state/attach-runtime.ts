/*
 * Merges three sources into a new session object: the record given, the stored record and the live
 * runtime. The given record is spread first, so whatever follows overrides it, and it is not
 * changed itself.
 */
import type { ToolActionResult } from "../../../shared/agent/tool-action-result.ts";
import type { Session } from "../../../shared/session/session.ts";
import { lifecycleFromRuntime } from "../../core/records/runtime-summary.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { SessionExecutionRuntime } from "../runtime/session-runtime.ts";

/** The page's copy of a session: the given record, with what its runtime and the stored record know better. */
export function attachRuntime(host: CorvantaBackendHost, session: Session): Session {
  const { id } = session;
  const runtime = host.sessionRuntimeRegistry.require(id);
  const stored = host.sessions.get(id);
  // `||` lets a blank title fall through to the next source; with neither, the session keeps its
  // `title`.
  const customTitle = stored?.customTitle?.trim() || session.customTitle?.trim();
  const runtimeSummary = runtime.getRuntimeSummary();
  const runtimeSteps = runtime.getRuntimeSteps();
  const taskTimeline = host.taskTimelineBySession.get(id)?.entries ?? stored?.taskTimeline ?? session.taskTimeline;
  // A confirmed pause outranks the runtime's state, and an empty step list in the runtime does not
  // hide stored steps.
  return {
    ...session,
    ...(customTitle && { title: customTitle, customTitle }),
    expertPreparationRetry: host.expertPreparationRetry(id),
    lifecycleState: host.isUserPauseConfirmed(id) ? "paused" : shownLifecycle(runtime, runtimeSummary.state),
    runtimeSummary: host.userPauseSummary(id) ?? runtimeSummary,
    runtimeSteps: runtimeSteps.length > 0 ? runtimeSteps : (stored?.runtimeSteps ?? session.runtimeSteps ?? []),
    toolActionResults: withoutRepeats([...(stored?.toolActionResults ?? []), ...(session.toolActionResults ?? [])]),
    ...(taskTimeline && { taskTimeline: [...taskTimeline] }),
  };
}

function shownLifecycle(runtime: SessionExecutionRuntime, state: Session["runtimeSummary"]["state"]) {
  return runtime.getPendingApprovalKind() === "wecom_authorization"
    ? "awaiting_authorization"
    : lifecycleFromRuntime(state);
}

/** The first result of each action is the one that counts. */
function withoutRepeats(results: readonly ToolActionResult[]): ToolActionResult[] {
  const seen = new Set<string>();
  // `add` returns the set, which is truthy, so a first occurrence is kept. Stored results come
  // first in the list and so win over the given session's.
  return results.filter(({ actionId }) => !seen.has(actionId) && seen.add(actionId));
}
