/*
 * Runs one job of the drama queue from the order to the stored video. `receiveVideo` has the host
 * generate or resume the video and gives back its path, or throws an error that tells the queue
 * whether to wait, retry or give up; progress and log events arrive through callbacks meanwhile.
 * The file is then checked and hashed, and becomes a take of its shot or, for a canvas job, an
 * asset revision on its node. Since a job can be cancelled during a wait, the signal and the job's
 * status are checked again before the video is stored.
 */
import { existsSync } from "node:fs";
import { open } from "node:fs/promises";
import { isAbsolute } from "node:path";
import { DRAMA_ASSET_ROLES } from "../../../../shared/drama/asset-records.ts";
import type { DramaGenerationJob as Job } from "../../../../shared/drama/generation-records.ts";
import { ORDER_UNCERTAIN } from "../../../../shared/drama/project-records.ts";
import type { MediaDiagnosticsEvent, VideoJobResponse } from "../../../../shared/media/generation.ts";
import { isOneOf } from "../../../../shared/rules.ts";
import { executionContext } from "../../../core/call-contexts.ts";
import { nowIso } from "../../../core/clock.ts";
import type { VelmoraMediaReceipt } from "../../../core/records/media-receipt-state.ts";
import { hashFile } from "../../../core/storage/file-digest.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { isVerifiedMp4 } from "../../../velmora/media/signatures.ts";
import { fingerprintOfOwnerId } from "../../media/gateway/execution-context.ts";
import { failureCode } from "../../media/gateway/failure-texts.ts";
import { findGalleryItem } from "../../media/gateway/gallery-session.ts";
import { observeVideo } from "../../media/videos/workers.ts";
import { addRevision } from "../assets/add-revision.ts";
import { requireCanvasNode } from "../canvas/find-node.ts";
import { VIDEO_LOG_LABEL } from "../logs/read-logs.ts";
import { dramaProject } from "../projects/find-project.ts";
import type { DramaRunContext } from "../queue/generation-queue.ts";
import { isOfCanvas } from "../queue/sync-attempts.ts";
import { keepTake } from "./adopt-take.ts";
import { classifyDramaFailure } from "./classify-failure.ts";
import { endOpenVideoLog } from "./end-video-log.ts";
import { dramaVideoFolder } from "./video-folder.ts";

const isAssetRole = isOneOf(DRAMA_ASSET_ROLES);

/**
 * The last resort, when neither the job, the error nor the runtime summary gives a reason.
 */
const NO_VIDEO = "视频生成未成功，请检查服务配置与余额";
const NO_FILE = "生成结果缺少有效的本地 MP4 文件";

/** Orders the video of a job, or looks whether the ordered one has arrived, and keeps it as a take. */
export async function runDramaQueueJob(
  host: CorvantaBackendHost,
  job: Job,
  context: DramaRunContext,
): Promise<{ jobId: string; outputUri: string }> {
  const { signal } = context;
  const { projectId, jobId } = job;
  signal.throwIfAborted();
  const path = await receiveVideo(host, job, context);
  signal.throwIfAborted();
  requireRunning(host, job);
  // A video reported as ready may still come without a path or with a file that isn't an MP4; both
  // end the same way.
  if (!path || !(await isVideoFile(path))) {
    // The run may already have logged a success. Looking the entry up by job id finds the newest
    // one whatever its status, so it can still be corrected.
    endOpenVideoLog(host, projectId, { sourceJobId: jobId }, { status: "failed", errorMessage: NO_FILE });
    throw new Error(NO_FILE);
  }
  const { sha256 } = await hashFile(path);
  signal.throwIfAborted();
  // Nothing below waits any more, so no cancellation can come between this check and the changes
  // to the project.
  requireRunning(host, job);

  // A canvas job has a node instead of a shot's take; `attachVideo` schedules the save itself.
  if (isOfCanvas(job)) {
    attachVideo(host, job, path);
    return { jobId, outputUri: path };
  }
  const project = dramaProject(host, projectId);
  const attempt = attemptOf(host, job);
  // The shot may have been deleted meanwhile: then the video is in the video studio's history only.
  if (project && attempt) keepTake(project, attempt, job, { path, sha256 });
  host.schedulePersist();
  return { jobId, outputUri: path };
}

/**
 * Looked up afresh at each use, because the project or the attempt may be deleted while the video
 * is being made.
 */
const attemptOf = (host: CorvantaBackendHost, { projectId, attemptId }: Job) =>
  dramaProject(host, projectId)?.generationAttempts.find(({ id }) => id === attemptId);

/** Jobs of the image canvas come from older documents. */
function attachVideo(host: CorvantaBackendHost, { projectId, canvasNodeId, providerId, jobId }: Job, path: string) {
  // `canvasNodeId!` rests on `isOfCanvas` having been asked first.
  const { project, node } = requireCanvasNode(
    host,
    { projectId, nodeId: canvasNodeId! },
    "Canvas node no longer exists",
  );
  const { id, title, role } = node;
  // The asset's id comes from the node's, so node n1 gives `canvas-n1` each time its video is
  // made. A role that isn't a known asset role is left out rather than stored.
  const asset = host.createPromptCorvantaAsset({
    ...{ assetId: `canvas-${id}`, kind: "scene", name: title, uri: path, mimeType: "video/mp4" },
    ...(isAssetRole(role) && { roles: [role] }),
    source: { kind: "generated", provider: providerId, jobId },
  });
  Object.assign(node, { assetRevisionId: addRevision(project, asset).id, status: "succeeded" });
  // An error from an earlier run would otherwise stay beside the new success.
  delete node.errorMessage;
  host.schedulePersist();
}

async function receiveVideo(
  host: CorvantaBackendHost,
  job: Job,
  { signal, resumed, onProgress }: DramaRunContext,
): Promise<string | undefined> {
  const { jobId, request, ownerId, projectId } = job;
  // A function, since the receipt can change during the run: it is read once to decide about
  // resuming and again for the outcome. Without a known owner there is none.
  const receipt = () => {
    const owner = ownerId && fingerprintOfOwnerId(ownerId);
    return owner ? host.velmoraMediaReceiptStore.get(owner, jobId) : null;
  };
  // All runs of a job show in one thread.
  const sessionId = `prompt-corvanta-video-job-${jobId}`;
  let response: Partial<VideoJobResponse>;
  let errorCode: string | undefined;
  let refusal: string | undefined;
  try {
    response = await executionContext.run(sessionId, () =>
      host.runPromptCorvantaVideoGen(
        { ...request, continuationSessionId: sessionId },
        (progress) => {
          // The item is passed on even after a cancellation; only the queue is spared late
          // progress, by the check that follows.
          observeVideo(host, progress.item);
          if (signal.aborted || host.dramaGenerationQueue.get(job.id)?.status !== "running") return;
          onProgress({ jobId: progress.job.jobId, providerStatus: progress.job.status });
        },
        {
          // Without a receipt nothing was sent, so nothing can be resumed and nothing was paid.
          resumeOnly: resumed && receipt() !== null,
          signal,
          suppressFocus: true,
          queueMode: true,
          outputDirectory: dramaVideoFolder(host, projectId),
          expectedWalletId: ownerId,
          diagnostics: (event) => recordVideoLog(host, job, event),
        },
      ),
    );
  } catch (error) {
    // The run of a thread that was deleted meanwhile tells what became of its video.
    response = { promptCorvantaVideoJob: (error as { job?: VideoJobResponse["promptCorvantaVideoJob"] }).job };
    errorCode = failureCode(error);
    // Serves only if the job itself has no message.
    refusal = host.velmoraMediaFailure(error, receipt()).message;
  }
  const video = response.promptCorvantaVideoJob;
  // Success alone isn't enough: without a ready artifact the run goes on to the failure below,
  // which becomes a pending error if there is a task id and the receipt doesn't say failed or
  // cancelled.
  if (video?.status === "succeeded" && video.artifactReady) {
    // The receipt's path steps in when the gallery has no item or an item with an empty path. If
    // both are missing, the caller reports `NO_FILE`.
    return findGalleryItem(response.session, "video", video.jobId)?.path || receipt()?.verifiedOutputPath;
  }
  const attempt = attemptOf(host, job);
  // Noted on the attempt before throwing, as the thrown error doesn't carry this code.
  if (attempt && isOrderUncertain(receipt())) attempt.errorCode = ORDER_UNCERTAIN;
  // Messages are chained with `||`, so an empty one gives way to the next: with an empty
  // `errorMessage` and no refusal, the blocking reason is used, and after that `NO_VIDEO`.
  throw classifyDramaFailure({
    job: video,
    errorCode: video?.errorCode ?? errorCode,
    message: video?.errorMessage || refusal || response.runtimeSummary?.blockingReason || NO_VIDEO,
    receipt: receipt(),
  });
}

/**
 * True only if a receipt exists, its submission is unknown, and neither a failed generation nor
 * the billing status settles the matter.
 */
const isOrderUncertain = (receipt: VelmoraMediaReceipt | null) =>
  receipt?.submission === "unknown" && receipt.generation !== "failed" && receipt.billing.status !== "not_submitted";

function recordVideoLog(
  host: CorvantaBackendHost,
  job: Job,
  { sessionId, status, errorMessage }: MediaDiagnosticsEvent,
): void {
  // Cancelling a shot closes its log entry, and a late event would open it again.
  if (host.dramaGenerationQueue.get(job.id)?.status === "cancelled") return;
  // The log tells once that the video is being made, not at every look at it.
  if (status === "running" && job.phase === "polling") return;
  const { projectId, episodeId, shotId: targetId, jobId: sourceJobId, createdAt } = job;
  // Queued and running count as the same event, so waiting in line isn't told apart from being
  // made.
  const event = { succeeded: "success", failed: "failure", queued: "started", running: "started" } as const;
  host.recordDramaGenerationLog(
    projectId,
    {
      ...{ id: sessionId, type: "video", label: VIDEO_LOG_LABEL, status, createdAt, updatedAt: nowIso() },
      ...{ episodeId, targetId, sourceJobId, errorMessage },
    },
    event[status],
  );
}

/**
 * A job that is gone from the queue has no status and so counts as stopped too.
 */
function requireRunning(host: CorvantaBackendHost, { id }: Job): void {
  if (host.dramaGenerationQueue.get(id)?.status !== "running") throw new Error("任务已取消");
}

async function isVideoFile(path: string): Promise<boolean> {
  // A relative path would depend on the process's working directory, and a missing file should be
  // a plain no instead of an error from `open`.
  if (!isAbsolute(path) || !existsSync(path)) return false;
  const file = await open(path);
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(12));
    // A shorter file fills only part of the buffer; the cut keeps the zeros behind it from being
    // judged. Of a 5-byte file, 5 bytes are passed on.
    return isVerifiedMp4(buffer.subarray(0, bytesRead));
  } finally {
    // Also reached when reading throws, so that the handle doesn't stay open.
    await file.close();
  }
}
