// What the user reads when a film could not be made.
import { safeMediaContentPolicyMessage } from "../../../../../shared/media/content-policy.ts";
import { isWordedForUser } from "../../../../../shared/media/failure-words.ts";
import { PROMPT_CORVANTA_IMAGE_FEEDBACK } from "../../../../../shared/media/image-feedback.ts";
import { VIDEO_QUEUE_FULL, VIDEO_REFERENCE_REJECTION } from "../../../../../shared/media/video-feedback.ts";
import { isRecord } from "../../../../../shared/rules.ts";
import { failureInLanguage } from "../../../../texts/media-failures.ts";
import { defineTexts } from "../../../../texts/texts.ts";
import type { VideoSubmissionFailure } from "../studio.ts";

const t = defineTexts({
  queueFull: {
    "zh-CN": VIDEO_QUEUE_FULL,
    "en-US": "The video queue is full (5 jobs at most, 2 of them at once). Wait until a job has finished.",
  },
  tooManyJobs: {
    "zh-CN": "同时进行的视频任务已达上限，请等待已有任务完成。",
    "en-US": "Too many videos are being made at once. Wait until one has finished.",
  },
  promptTooLong: {
    "zh-CN": "视频 Prompt 过长，请缩短后重试。",
    "en-US": "The video prompt is too long. Shorten it and try again.",
  },
  noCredits: {
    "zh-CN": "视频次数不足，请先兑换。",
    "en-US": "There are no video credits left. Redeem a voucher first.",
  },
  failed: { "zh-CN": "视频生成未成功，请重试。", "en-US": "The video couldn't be made. Try again." },
});

const { submissionUncertain, previewUnavailable } = PROMPT_CORVANTA_IMAGE_FEEDBACK;
const SERVICE_UNAVAILABLE = "视频生成服务暂不可用，任务未提交，未扣除次数。请联系支持。";

/** Sentences of the host that say more than ours would. */
const OWN_TEXTS = [VIDEO_REFERENCE_REJECTION, submissionUncertain, previewUnavailable, SERVICE_UNAVAILABLE];

/** The first that fits decides. */
const CAUSES = [
  [/queue_full|同时进行.*任务|达到.*上限/s, "tooManyJobs"],
  [/prompt(?:_is)?_too_long|prompt is too long|Prompt 过长/i, "promptTooLong"],
  [/insufficient|还差/i, "noCredits"],
] as const;

export function friendlyFailure(message: string): string {
  if (message === "video_queue_full" || message === VIDEO_QUEUE_FULL) return t("queueFull");
  if (OWN_TEXTS.includes(message) || safeMediaContentPolicyMessage(message)) return failureInLanguage(message);
  const cause = CAUSES.find(([pattern]) => pattern.test(message))?.[1];
  if (cause) return t(cause);
  // "Try again" in place of what the host says of the charge would invite a second payment, and in place of its advice it
  // would fail again.
  return message.includes("扣费") || isWordedForUser(message) ? failureInLanguage(message) : t("failed");
}

const UUID = /^[\da-f]{8}-[\da-f]{4}-[1-5][\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/i;

/** Undefined if the order may have reached the gateway. */
export function localVideoSubmissionFailure(failure: unknown): VideoSubmissionFailure | undefined {
  if (!isRecord(failure) || failure.status !== 400 || failure.code !== "invalid_reference") return undefined;
  const { supportId } = failure;
  return { notSubmitted: true, ...(typeof supportId === "string" && UUID.test(supportId) && { supportId }) };
}
