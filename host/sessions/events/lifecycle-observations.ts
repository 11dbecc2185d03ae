// Generators that finish outside a running turn show what they made; the host turns it into a step of the session.
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { TaskRuntimeStep } from "../../../shared/session/progress/runtime-step.ts";
import type { RuntimeSummary } from "../../../shared/session/progress/runtime-summary.ts";
import type { Session } from "../../../shared/session/session.ts";
import { nowIso } from "../../core/clock.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { SessionExecutionRuntime } from "../runtime/session-runtime.ts";
import { executionOf } from "../settlement/session-execution.ts";
import {
  adaptSpecialRouteLifecycle,
  type SpecialRouteId,
  type SpecialRouteObservations,
  specialRouteLifecycleAdapters,
} from "../special-routes/adapters.ts";
import type { SpecialRouteEvent } from "../special-routes/lifecycle-event.ts";

/** Shows what a passive route did in a session that is idle; returns true if the session took it. */
export function observeSpecialRouteLifecycle<Route extends SpecialRouteId>(
  host: CorvantaBackendHost,
  sessionId: string,
  routeId: Route,
  observation: SpecialRouteObservations[Route],
): boolean {
  // The callback runs inside applyObservation, after the session and its runtime were found.
  // Returning null from it makes the whole call return false before the runtime or the session has
  // been changed.
  return applyObservation(host, sessionId, "Status", (session, runtime) => {
    const { activeSlot, pendingApproval } = runtime.snapshot();
    // One sign of work is enough to refuse: an active slot or approval in the runtime, or an
    // approval, operation or submission that the host holds for the session. A lone entry in
    // operationIdBySession turns the observation away even when the runtime shows nothing.
    const isBusy =
      activeSlot ||
      pendingApproval ||
      host.pendingApprovalBySession.has(sessionId) ||
      host.operationIdBySession.has(sessionId) ||
      host.submissionIdBySession.has(sessionId);
    // A route whose adapter isn't passive is refused here even when the session is idle.
    if (isBusy || specialRouteLifecycleAdapters[routeId].ownership !== "passive") return null;
    return adaptSpecialRouteLifecycle(routeId, session, observation);
  });
}

/** Shows how far an image-to-UI task is in the thread that it has. */
export function emitImageToUiTaskEvent(
  host: CorvantaBackendHost,
  sessionId: string,
  runtimeSummary: RuntimeSummary,
  title: string,
  detail: string,
  status: TaskRuntimeStep["status"],
): boolean {
  // The prefix goes only where the id starts with it: "ui-corvanta-42" gives "42", while an id
  // without it passes whole.
  const jobId = sessionId.replace(/^ui-corvanta-/, "");
  return observeSpecialRouteLifecycle(host, sessionId, "image_to_ui", { jobId, runtimeSummary, title, detail, status });
}

/** Shows an approved image generation in the session whose turn still waits for it. */
export function observeImageGenLifecycle(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
  result: Session,
): boolean {
  const { sessionId } = approval;
  return applyObservation(host, sessionId, "Image Gen status", (_, runtime) => {
    const { operationId, pendingApproval } = runtime.snapshot();
    const submissionId = host.submissionIdBySession.get(sessionId);
    // An operation or submission counts against the approval only if one is set and differs, so a
    // session that has neither still passes. Where the approval names a submission, that one must
    // also be paused for exactly this turn.
    const isForeign =
      result.id !== sessionId ||
      host.pendingApprovalBySession.has(sessionId) ||
      pendingApproval ||
      (operationId && operationId !== approval.operationId) ||
      (submissionId && submissionId !== approval.submissionId) ||
      (approval.submissionId && !isPausedFor(host, approval));
    // The event is built from the result, not from the session that the host holds; the id check
    // above ensures that both mean the same session.
    return isForeign ? null : adaptSpecialRouteLifecycle("image_gen", result, approval);
  });
}

/**
 * Called only where the approval has a submissionId, which is what the non-null assertion below
 * rests on.
 */
function isPausedFor(
  host: CorvantaBackendHost,
  { sessionId, submissionId, operationId, turnMessageId }: ApprovalRequest,
) {
  const item = host.getSessionInbox(sessionId).get(submissionId!);
  // A submission that is no longer in the inbox gives undefined, which isn't "paused", so the
  // answer is false.
  return item?.status === "paused" && item.operationId === operationId && item.turnMessageId === turnMessageId;
}

/** The generator has done its work by now, so nothing that fails here may reach it. */
function applyObservation(
  host: CorvantaBackendHost,
  sessionId: string,
  subject: string,
  observe: (session: Session, runtime: SessionExecutionRuntime) => SpecialRouteEvent | null,
): boolean {
  // Kept outside the try, so that a throw late in the work can't undo the answer that the session
  // took the event.
  let isApplied = false;
  try {
    const session = host.sessions.get(sessionId);
    if (!session || host.cancelledSessions.has(sessionId)) return false;
    // Inside the try, so a throw for want of a runtime ends as a logged warning and false.
    const runtime = host.sessionRuntimeRegistry.require(sessionId);
    const event = observe(session, runtime);
    // The step's id guards against duplicates: the same result observed twice yields true, then
    // false, with nothing saved or sent the second time.
    if (!event || runtime.getRuntimeSteps().some(({ id }) => id === event.step.id)) return false;

    // The runtime gets its new summary and steps before the draft is synced from it and before the
    // snapshot for the event is taken.
    runtime.setRuntimeSummary(event.runtimeSummary);
    runtime.setRuntimeSteps(event.runtimeSteps);
    host.syncSessionRuntimeDraft(sessionId, runtime);
    host.upsertRecentSession(session, nowIso());
    // From here the session counts as having taken the event. If saving or sending throws, the
    // failure is logged and the caller still gets true.
    isApplied = true;
    host.schedulePersist();
    host.pushRuntimeEvent({ ...event, execution: executionOf(host, runtime.snapshot()) });
  } catch (error) {
    // Only the error's name reaches the log, not its message; a thrown value that isn't an Error
    // is logged as "UnknownError".
    const name = error instanceof Error ? error.name : "UnknownError";
    console.warn(`[plugin-lifecycle] ${subject} observation failed for session ${sessionId}.`, name);
  }
  return isApplied;
}
