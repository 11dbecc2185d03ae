/*
 * Takes in a video request, records it as a job and waits for its end. Requests part early: some
 * go through the gateway under the account's owner id, the others through the relay under the
 * wallet's id, and both then share the same job input, recording and wait. A new job is shown in
 * its thread as soon as it is recorded, before a drain picks it up. The wait itself sets off the
 * drain, so recording alone runs nothing.
 */
import { join } from "node:path";
import type {
  VideoJobResponse,
  PromptCorvantaVideoGenerationRequest as VideoRequest,
} from "../../../../shared/media/generation.ts";
import { VIDEO_QUEUE_FULL } from "../../../../shared/media/video-feedback.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { prepareVelmoraReferences } from "../../../velmora/media/prepare-references.ts";
import { mediaProjectPath, ownerIdOf } from "../gateway/execution-context.ts";
import { failureSession } from "../gateway/failure-session.ts";
import { failureCode, isSessionDeleted, velmoraSessionDeletedError } from "../gateway/failure-texts.ts";
import { findGalleryItem } from "../gateway/gallery-session.ts";
import { notify } from "../gateway/notify.ts";
import { GENERATED_VIDEOS_FOLDER } from "../output/output-folders.ts";
import type { VideoListener } from "./queue-state.ts";
import { showQueuedRelayVideo } from "./relay-session.ts";
import { type PromptCorvantaVideoGenerationJob as Job, type VideoJobInput, videoJobKey } from "./video-queue.ts";
import {
  chooseVideoJobId,
  gatewayJobId,
  gatewayReferences,
  isForGateway,
  newVideoSessionId,
  queuedVideoItem,
  relayReferences,
  velmoraVideoAttachments,
  velmoraVideoInput,
  velmoraVideoSnapshot,
  videoSnapshot,
} from "./video-request.ts";

/** Resolves when the job has ended, or goes on in the background. */
export async function enqueuePromptCorvantaVideoGeneration(
  host: CorvantaBackendHost,
  request: VideoRequest,
  listener?: VideoListener,
): Promise<VideoJobResponse> {
  if (!isForGateway(request)) return enqueueRelayVideo(host, request, listener);
  try {
    return await host.enqueueVelmoraVideo(request, listener);
  } catch (error) {
    // A deleted session or a closing host gets no failure thread, so these errors go on to the
    // caller. Any other becomes a normal answer that tells the failure.
    if (isSessionDeleted(error) || host.disposed) throw error;
    return failureSession(host, "videoQueue", "velmora-video-request-failed", host.velmoraMediaFailure(error).message);
  }
}

export async function enqueueVelmoraVideo(
  host: CorvantaBackendHost,
  request: VideoRequest,
  listener?: VideoListener,
): Promise<VideoJobResponse> {
  const input = await jobInput(host, request, gatewayJobId(request));
  const context = await host.velmoraExecutionContext(
    input.id,
    input.sessionId,
    input.outputDirectory,
    input.projectPath,
  );
  const ownerId = ownerIdOf(context.ownerFingerprint);
  // A repeated request needs its files no more.
  if (!host.promptCorvantaVideoGenerationQueue.get(ownerId, input.id)) {
    const references = gatewayReferences(request);
    const prepared = await prepareVelmoraReferences(references);
    // The result isn't kept. An exception here comes before `record`, so a request whose input
    // can't be built leaves no job behind.
    velmoraVideoInput(request, prepared);
    input.referenceAttachments = velmoraVideoAttachments(references, prepared);
  }
  return host.waitForPromptVideoQueueJob(record(host, { ...input, ownerId }), listener);
}

async function enqueueRelayVideo(
  host: CorvantaBackendHost,
  request: VideoRequest,
  listener?: VideoListener,
): Promise<VideoJobResponse> {
  const refuse = (id: string, reason: string) =>
    failureSession(host, "videoQueue", `prompt-corvanta-video-${id}-unavailable`, reason);
  if (!host.options.promptCorvantaWalletCredentials) return refuse("queue", "视频生成服务暂不可用，请稍后重试。");
  // A rejected read and a missing wallet end alike, in a refusal without a job.
  const wallet = await host.options.promptCorvantaWalletCredentials().catch(() => null);
  if (!wallet) return refuse("wallet", "视频次数凭据暂不可用，请稍后重试。");
  const input = { ...(await jobInput(host, request, chooseVideoJobId(request))), ownerId: wallet.walletId };
  // Called only for what it throws, and only for a new job: a repeated one has passed this
  // already.
  if (!host.promptCorvantaVideoGenerationQueue.get(input.ownerId, input.id)) relayReferences(request);
  try {
    // The `await` is needed, because without it a rejection during the wait would bypass this
    // `catch`.
    return await host.waitForPromptVideoQueueJob(record(host, input), listener);
  } catch (error) {
    throw failureCode(error) === "video_queue_full" ? new Error(VIDEO_QUEUE_FULL) : error;
  }
}

async function jobInput(
  host: CorvantaBackendHost,
  given: VideoRequest,
  id: string,
): Promise<Omit<VideoJobInput, "ownerId">> {
  // The clone keeps later changes by the caller out of the job. The fingerprint is taken from the
  // same clone, id included, and depends on the order of the members, as JSON text does.
  const request = { ...structuredClone(given), jobId: id };
  const projectPath = await mediaProjectPath(host);
  const outputDirectory = join(projectPath, GENERATED_VIDEOS_FOLDER);
  return {
    id,
    fingerprint: JSON.stringify(request),
    request,
    sessionId: newVideoSessionId(),
    projectPath,
    outputDirectory,
  };
}

function record(host: CorvantaBackendHost, input: VideoJobInput): Job {
  const job = host.promptCorvantaVideoGenerationQueue.enqueue(input);
  // `jobInput` makes a new session id on each call. If the queue hands back an earlier job, that
  // one carries its own session id, so the two differ and its thread isn't reset to queued.
  const isNew = job.sessionId === input.sessionId;
  if (isNew) showQueuedJob(host, job);
  return job;
}

export function showQueuedJob(
  host: CorvantaBackendHost,
  { id, request, sessionId, projectPath, referenceAttachments = [] }: Job,
): void {
  const item = queuedVideoItem(request, id, sessionId);
  if (!isForGateway(request)) return void showQueuedRelayVideo(host, item, projectPath);
  const session = host.velmoraTaskSession(sessionId, projectPath, request.prompt, "video");
  host.saveVelmoraGallery({ ...session, attachmentMemory: referenceAttachments }, item, "video");
}

export async function waitForPromptVideoQueueJob(
  host: CorvantaBackendHost,
  job: Job,
  listener?: VideoListener,
): Promise<VideoJobResponse> {
  const { id, ownerId, request, sessionId } = job;
  // The thread has to exist before the wait, as it is also the fallback for the relay's answer
  // below.
  const before = host.sessions.get(sessionId);
  if (!before) throw new Error("视频任务记录暂不可用。");
  const createdAtMs = Date.parse(job.createdAt);
  const shown = findGalleryItem(before, "video", id);
  if (shown) {
    // The listener hears only these two at first: a job in any status other than running is
    // reported as queued.
    const status = job.status === "running" ? "running" : "queued";
    notify(listener, {
      item: shown,
      job: { ...videoSnapshot(request, shown), status, createdAtMs, updatedAtMs: Date.parse(job.updatedAt) },
    });
  }
  // Registered before the drain starts, so that no progress of this job is missed.
  const stopListening = listen(host, videoJobKey(job), listener);
  try {
    // Not awaited, because a drain serves other jobs too, while this caller waits only for its
    // own.
    void host.drainPromptCorvantaVideoQueue();
    await host.promptCorvantaVideoGenerationQueue.waitFor(ownerId, id);
  } finally {
    stopListening();
  }
  // If this save fails, the next start takes the job up again without paying again.
  await host.saved().catch(() => {});
  // Read again, since the thread may have changed or gone during the wait. A relay job then
  // answers with the thread from before, while a gateway job reports the deletion.
  const session = host.sessions.get(sessionId);
  if (!isForGateway(request)) return host.composeResponse(session ?? before);
  if (!session) throw velmoraSessionDeletedError();
  const item = findGalleryItem(session, "video", id);
  return {
    ...host.composeResponse(session),
    ...(item && { promptCorvantaVideoJob: { ...velmoraVideoSnapshot(request, item), createdAtMs } }),
  };
}

/**
 * Callers waiting for the same job share one set. The returned function removes only its own
 * listener and drops the set with the last one, so the map doesn't grow with finished jobs.
 */
function listen(
  { promptCorvantaVideoQueueListeners: all }: CorvantaBackendHost,
  key: string,
  listener?: VideoListener,
): () => void {
  if (!listener) return () => {};
  const listeners = all.get(key) ?? new Set();
  all.set(key, listeners.add(listener));
  return () => {
    listeners.delete(listener);
    if (listeners.size === 0) all.delete(key);
  };
}
