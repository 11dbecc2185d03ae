/*
 * Turns the results of two kinds of job into timeline steps. A UI job brings its own summary and
 * may report many times while it runs; a video render is reported once it has ended, and is
 * checked against the context, tool results and summary that the session already holds. Both
 * return null when the observation does not belong to the session.
 */
import { isRecord } from "../../../shared/rules.ts";
import type { TaskRuntimeStep } from "../../../shared/session/progress/runtime-step.ts";
import type { RuntimeSummary } from "../../../shared/session/progress/runtime-summary.ts";
import { MAX_RUNTIME_STEPS } from "../../../shared/session/progress/step-rules.ts";
import type { Session } from "../../../shared/session/session.ts";
import { currentTurn, type SpecialRouteEvent, specialRouteLifecycleEvent } from "./lifecycle-event.ts";

export interface ImageToUiObservation {
  jobId: string;
  runtimeSummary: RuntimeSummary;
  title: string;
  detail: string;
  status: TaskRuntimeStep["status"];
}

/** A video render that ended while nobody watched. */
export interface VideoSettlementObservation {
  status: string;
  taskId: string;
  frozenEnvelopeHash: string;
  renderId: string;
  mp4ArtifactId: string;
}

/** Every report of a running job is a step; one that repeats the title of the latest takes its place. */
export function adaptImageToUiLifecycle(
  session: Session,
  { jobId, runtimeSummary, title, detail, status }: ImageToUiObservation,
): SpecialRouteEvent | null {
  if (session.id !== `ui-corvanta-${jobId}`) return null;
  const hasEnded = runtimeSummary.state === "completed" || runtimeSummary.state === "failed";
  // A running job gets a step id for each `updatedAt`, so a report with the same time counts as
  // known. Once ended, the boundary is fixed and the end is told once.
  const boundary = hasEnded ? "settled" : runtimeSummary.updatedAt;
  const event = specialRouteLifecycleEvent(session, `tessarin:${jobId}`, boundary, runtimeSummary, title);
  const step = { ...event.step, detail, status };
  const earlier = session.runtimeSteps ?? [];
  // The list is built anew from the session's steps, because the event's own list holds the step
  // without this detail and status. Only the latest title is compared; an older step with the same
  // title stays.
  const kept = earlier[0]?.title === title ? earlier.slice(1) : earlier;
  return { ...event, step, runtimeSteps: [step, ...kept].slice(0, MAX_RUNTIME_STEPS) };
}

export function adaptVideoCorvantaSettlementLifecycle(
  session: Session,
  { status, taskId, frozenEnvelopeHash, renderId, mp4ArtifactId }: VideoSettlementObservation,
): SpecialRouteEvent | null {
  const context = session.videoCorvantaContext;
  if (status !== "complete" || taskId !== session.id) return null;
  if (!isRecord(context) || context.envelopeHash !== frozenEnvelopeHash) return null;
  const turn = currentTurn(session);
  const action = session.toolActionResults?.find(({ actionId }) => actionId === `video-render-reconciled-${renderId}`);
  const delivered = action?.artifacts.some(({ path, exists }) => path === mp4ArtifactId && exists === true);
  // The action must belong to the current turn, so a render from before the last user message
  // gives no step.
  if (action?.status !== "succeeded" || !delivered || action.turnMessageId !== turn) return null;
  if (session.runtimeSummary.state !== "completed") return null;
  return specialRouteLifecycleEvent(
    session,
    `video-render:${renderId}`,
    "settled",
    session.runtimeSummary,
    "Video render recovered",
    turn,
  );
}
