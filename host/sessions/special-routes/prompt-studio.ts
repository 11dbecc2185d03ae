/*
 * Turns what the prompt studio reports about its image batches and videos into steps, after
 * checking the report against the gallery in the session's last message. A start needs a gallery
 * in which no item has settled, and an ordinary end needs all items settled and a session that is
 * completed or failed. Neither adapter changes the session; a changed summary is a copy.
 */
import type { RuntimeSummary } from "../../../shared/session/progress/runtime-summary.ts";
import type { Session } from "../../../shared/session/session.ts";
import { nowIso } from "../../core/clock.ts";
import {
  currentTurn,
  isInWork,
  isSettled,
  latestGallery,
  outcomeWord,
  type SpecialRouteEvent,
  specialRouteLifecycleEvent,
} from "./lifecycle-event.ts";

export interface PromptImageObservation {
  phase: "started" | "settled";
  batchId: string;
  taskId: string;
}

export interface PromptVideoObservation {
  phase: "started" | "settled" | "cancelled" | "interrupted";
  turnMessageId: string | null;
  jobId: string;
}

export function adaptPromptCorvantaImageLifecycle(
  session: Session,
  { phase, batchId, taskId }: PromptImageObservation,
): SpecialRouteEvent | null {
  const started = phase === "started";
  const items = latestGallery(session, "image_gallery")?.items;
  const isOfBatch = items?.every(
    ({ promptCorvanta }) => promptCorvanta?.batchId === batchId && promptCorvanta.taskId === taskId,
  );
  // Without a gallery `isOfBatch` is undefined, which ends here too. One item of another batch or
  // task is enough to refuse the whole gallery.
  if (!batchId || !taskId || !isOfBatch || !items?.every(started ? isInWork : isSettled)) return null;
  // A start shows as executing even if the session is still a draft, which makes the step
  // "active".
  const summary: RuntimeSummary = started ? { ...session.runtimeSummary, state: "executing" } : session.runtimeSummary;
  if (!started && summary.state !== "completed" && summary.state !== "failed") return null;

  const title = `Prompt Corvanta image ${started ? "started" : outcomeWord(summary.state)}`;
  const event = specialRouteLifecycleEvent(session, `prompt-image:${batchId}:${taskId}`, phase, summary, title);
  // The studio's batches belong to no turn.
  delete event.turnMessageId;
  delete event.step.turnMessageId;
  return event;
}

export function adaptPromptCorvantaVideoLifecycle(
  session: Session,
  { phase, turnMessageId, jobId }: PromptVideoObservation,
): SpecialRouteEvent | null {
  const turn = currentTurn(session);
  const gallery = latestGallery(session, "video_gallery");
  const { state } = session.runtimeSummary;
  // A missing turn id is read as null, so it fits only a session without a user message.
  if ((turnMessageId ?? null) !== turn || gallery?.galleryId !== jobId) return null;
  if (phase === "started" && !gallery.items.every(isInWork)) return null;
  // "cancelled" and "interrupted" pass this check and the one before with items in any status,
  // since such a video may never settle.
  if (phase === "settled" && !(gallery.items.every(isSettled) && (state === "completed" || state === "failed"))) {
    return null;
  }
  const summary = videoSummary(session.runtimeSummary, phase);
  const title = `Prompt Corvanta video ${phase === "started" ? "started" : outcomeWord(summary.state)}`;
  // All three ways to end share one boundary, so they share a step id: after "cancelled", a later
  // "settled" for the same job and turn is already known.
  const boundary = phase === "started" ? "started" : "settled";
  return specialRouteLifecycleEvent(
    session,
    `prompt-video:${jobId}:${turn ?? session.id}`,
    boundary,
    summary,
    title,
    turn,
  );
}

function videoSummary(summary: RuntimeSummary, phase: PromptVideoObservation["phase"]): RuntimeSummary {
  if (phase === "started") return { ...summary, state: "executing" };
  if (phase === "settled") return summary;
  return {
    ...summary,
    state: "failed",
    currentPhase: phase === "cancelled" ? "视频已取消" : "视频任务已中断",
    nextStep: "Return to the original video task to retry or continue.",
    blockingReason: phase === "cancelled" ? "Video generation was cancelled." : "Video generation was interrupted.",
    verificationStatus: "failed",
    updatedAt: nowIso(),
  };
}
