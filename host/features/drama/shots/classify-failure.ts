import type { PromptCorvantaVideoJobSnapshot } from "../../../../shared/media/generation.ts";
import type { VelmoraMediaReceipt } from "../../../core/records/media-receipt-state.ts";
import { DramaVideoPendingError, RetryableDramaError } from "../queue/generation-queue.ts";

export interface FailedRun {
  job?: PromptCorvantaVideoJobSnapshot;
  errorCode?: string;
  message: string;
  /** Of the job's account. */
  receipt: VelmoraMediaReceipt | null;
}

const PASSING_CODE = /timeout|network|tempor|rate.?limit|unavailable|busy|HTTP[_ -]?5\d\d/i;
const PASSING_MESSAGE = /服务暂不可用|稍后重试|仍在生成|timeout|timed out|network|HTTP 5\d\d/i;

/** What the queue is told of a run that brought no video. */
export function classifyDramaFailure({ job, errorCode = "", message, receipt }: FailedRun): Error {
  const taskId = receipt?.support.velmoraTaskId ?? job?.support?.velmoraTaskId;
  if (taskId && canStillArrive(job, receipt))
    return new DramaVideoPendingError(taskId, errorCode === "velmora_video_pending" ? null : message);
  const isPassing =
    job?.status === "queued" ||
    job?.status === "running" ||
    PASSING_CODE.test(errorCode) ||
    PASSING_MESSAGE.test(message);
  return isPassing ? new RetryableDramaError(message) : new Error(message);
}

/**
 * The gateway makes and bills a video whatever happens on our side: a failed look at it, or a missing account, must not
 * lose it. Only a run that found the result itself unusable ends such a job.
 */
const canStillArrive = (job: PromptCorvantaVideoJobSnapshot | undefined, receipt: VelmoraMediaReceipt | null) =>
  job?.status !== "failed" && receipt?.generation !== "failed" && receipt?.generation !== "cancelled";
