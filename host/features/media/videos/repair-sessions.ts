// A save takes the threads before the queue, so after a crash a thread can be behind its job.

import { existsSync } from "node:fs";
import { join } from "node:path";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { isInWork } from "../../../sessions/special-routes/lifecycle-event.ts";
import { failedItem, galleryItemsOf, gallerySummary, itemIn } from "../gateway/gallery-session.ts";
import { receiptsOfSession } from "../gateway/session-ownership.ts";
import { showQueuedJob } from "./enqueue-video.ts";
import { saveRelayGallery } from "./relay-session.ts";
import { isFinished, type PromptCorvantaVideoGenerationJob as Job } from "./video-queue.ts";

/**
 * Works in two passes. The first gives a thread to unfinished jobs that have none, the second
 * closes items that are in work without an unfinished job behind them. An item whose job still
 * waits or runs is left alone, because the queue still holds that work.
 */
export function repairVideoSessions(host: CorvantaBackendHost): void {
  const { jobs } = host.promptCorvantaVideoGenerationQueue.snapshot();
  for (const job of jobs) if (!isFinished(job) && !host.sessions.has(job.sessionId)) showQueuedJob(host, job);
  // Loops over a copy of the list, because settling saves threads while the loop runs.
  for (const session of [...host.sessions.values()]) {
    if (!session.id.startsWith("prompt-corvanta-video-job-")) continue;
    for (const item of galleryItemsOf(session, "video").filter(isInWork)) {
      // Both ids must match: a job that belongs to another thread doesn't keep this item at work.
      const job = jobs.find(({ id, sessionId }) => id === item.id && sessionId === session.id);
      // The thread is looked up again for each item, so that the second of two items starts from
      // what settling the first one stored.
      if (!job || isFinished(job)) settle(host, host.sessions.get(session.id)!, item, job);
    }
  }
}

/** Without a job it was run outside the queue. Its caller may resume it, which shows it at work again. */
function settle(host: CorvantaBackendHost, session: Session, item: GalleryItem, job: Job | undefined): void {
  const isOfGateway = item.promptCorvanta?.billingMode === "velmora";
  const receipt = receiptsOfSession(host, session.id).find(({ logicalTaskId }) => logicalTaskId === item.id);
  // The receipt's path wins. Otherwise it is the name that a relay run writes, so job "a1" is
  // looked for as a1.mp4 in its output folder. With neither, the item fails.
  const path = receipt?.verifiedOutputPath ?? (job && join(job.outputDirectory, `${job.id}.mp4`));
  const { code, message } = host.velmoraMediaFailure(new Error("velmora_interrupted"), receipt);
  // The file decides, not the job's status: a job recorded as failed becomes completed if its
  // video is on disk, and one recorded as succeeded becomes failed if the file is gone.
  const settled =
    path && existsSync(path)
      ? { ...itemIn("completed", item, receipt), path }
      : failedItem(item, { code, message: job?.errorMessage ?? message }, receipt);
  if (isOfGateway) host.saveVelmoraGallery(session, settled, "video", settled.error);
  else
    saveRelayGallery(host, session, settled, settled.error ?? "视频已生成。", gallerySummary(settled, settled.error));
}
