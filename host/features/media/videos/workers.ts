// Run one queued job each, and tell the queue what became of it.

import type {
  PromptCorvantaVideoJobSnapshot,
  PromptCorvantaVideoProgress,
} from "../../../../shared/media/generation.ts";
import { PROMPT_CORVANTA_IMAGE_FEEDBACK } from "../../../../shared/media/image-feedback.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import { promptVideoAttentionFromProgress } from "../../../attention/media-attention.ts";
import { executionContext } from "../../../core/call-contexts.ts";
import { getLatestUserTurnMessageId } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { isSettled } from "../../../sessions/special-routes/lifecycle-event.ts";
import { failureCode, isSessionDeleted } from "../gateway/failure-texts.ts";
import { findGalleryItem } from "../gateway/gallery-session.ts";
import { notify } from "../gateway/notify.ts";
import { failedVideoSummary, saveRelayGallery } from "./relay-session.ts";
import {
  type PromptCorvantaVideoGenerationJob as Job,
  videoJobKey,
  type PromptCorvantaVideoQueueWorkerContext as WorkerContext,
} from "./video-queue.ts";
import { videoSnapshot } from "./video-request.ts";

/**
 * Serves both as the error code that is looked for in a snapshot and as the reason given for the
 * deferral.
 */
const OWNER_AWAY = "velmora_owner_unavailable";
const VIDEO_FAILED = "视频生成未成功。";

/**
 * The queue learns the outcome from how this ends: a plain return is success, an error is failure,
 * and defer or markUnknown keep the job open.
 */
export async function gatewayWorker(host: CorvantaBackendHost, job: Job, context: WorkerContext): Promise<void> {
  let snapshot: PromptCorvantaVideoJobSnapshot;
  try {
    snapshot = await run(host, job, context);
  } catch (error) {
    const code = failureCode(error);
    // Codes such as "invalid_velmora_video_model" mean that the request itself is refused, and
    // waiting wouldn't change that.
    if (code.startsWith("invalid_")) throw error;
    // Without its account, or while nothing can be saved, a job must not fail: it may be paid for.
    if (!isSessionDeleted(error)) return context.defer(code);
    // The error for a deleted thread carries the job's snapshot, so the job is still judged by its
    // real outcome. A paid film without a thread thus ends as succeeded.
    snapshot = (error as { job: PromptCorvantaVideoJobSnapshot }).job;
  }
  if (snapshot.status === "succeeded") return;
  if (snapshot.status === "failed") throw new Error(snapshot.errorMessage ?? "velmora_video_failed");
  // What is left has neither succeeded nor failed. It waits for its account, or is marked unknown
  // because the original task is still pending.
  if (snapshot.errorCode === OWNER_AWAY) context.defer(OWNER_AWAY);
  else context.markUnknown("velmora_original_task_pending");
}

/**
 * Unlike the gatewayWorker, this one lets each error fail the job, except for an absent wallet.
 */
export async function relayWorker(host: CorvantaBackendHost, job: Job, context: WorkerContext): Promise<void> {
  let snapshot: PromptCorvantaVideoJobSnapshot;
  try {
    snapshot = await run(host, job, context);
  } catch (error) {
    if (failureCode(error) === "video_queue_owner_unavailable") return context.defer("视频任务正在等待所属钱包恢复。");
    // The thread is updated before the error goes on to the queue. A disposed host is left
    // untouched.
    if (!host.disposed) showRelayFailure(host, job, error instanceof Error ? error.message : VIDEO_FAILED);
    throw error;
  }
  // This is thrown outside the try block, so showRelayFailure doesn't run for a failure that came
  // back as a snapshot.
  if (snapshot.status === "failed") throw new Error(snapshot.errorMessage ?? VIDEO_FAILED);
  if (snapshot.status !== "succeeded") context.markUnknown(PROMPT_CORVANTA_IMAGE_FEEDBACK.submissionUncertain);
}

async function run(
  host: CorvantaBackendHost,
  job: Job,
  context: WorkerContext,
): Promise<PromptCorvantaVideoJobSnapshot> {
  const { request, sessionId, ownerId, outputDirectory } = job;
  // Runs inside the context of the job's thread and passes that thread on, so the result lands
  // there. The job's owner and folder go along too, instead of whatever is current when the job's
  // turn comes. The beforeCreate hook lets the queue note the submission before the task is
  // created.
  const response = await executionContext.run(sessionId, () =>
    host.runPromptCorvantaVideoGen(
      { ...request, continuationSessionId: sessionId },
      (progress) => report(host, job, progress),
      {
        resumeOnly: context.resumeOnly,
        suppressFocus: true,
        expectedWalletId: ownerId,
        outputDirectory,
        beforeCreate: context.markSubmissionStarted,
        signal: host.promptCorvantaVideoQueueController.signal,
        preserveUncertain: true,
      },
    ),
  );
  return response.promptCorvantaVideoJob!;
}

function report(host: CorvantaBackendHost, job: Job, { item, job: snapshot }: PromptCorvantaVideoProgress): void {
  // videoSnapshot leaves the creation time at 0, so the queue's own time is put in before anyone
  // sees the snapshot.
  const progress = { item, job: { ...snapshot, createdAtMs: Date.parse(job.createdAt) } };
  observeVideo(host, item);
  host.recordTaskAttention(promptVideoAttentionFromProgress(progress));
  // Listeners are found by the job's key. A job resumed after a restart may have none, and then
  // the loop does nothing.
  for (const listener of host.promptCorvantaVideoQueueListeners.get(videoJobKey(job)) ?? []) notify(listener, progress);
}

function showRelayFailure(host: CorvantaBackendHost, job: Job, message: string): void {
  const session = host.sessions.get(job.sessionId);
  const shown = findGalleryItem(session, "video", job.id);
  // If the thread or its item is gone, there is nowhere to show the failure, and the job fails
  // without it.
  if (!session || !shown) return;
  const item = { ...shown, status: "failed", error: message } as const;
  saveRelayGallery(host, session, item, message, failedVideoSummary(message));
  // Reported after saving, so a listener that looks at the thread finds the failed item there.
  report(host, job, { item, job: videoSnapshot(job.request, item) });
}

/** A job goes on while no studio is open, also after a restart: then only its thread tells the window of it. */
export function observeVideo(host: CorvantaBackendHost, item: GalleryItem): void {
  const session = host.sessions.get(item.sessionId ?? "");
  // A film can outlive its thread, so an item without a session is passed over quietly.
  if (!session) return;
  host.observeSpecialRouteLifecycle(session.id, "prompt_corvanta_video", {
    phase: isSettled(item) ? "settled" : "started",
    turnMessageId: getLatestUserTurnMessageId(session),
    jobId: item.id,
  });
}
