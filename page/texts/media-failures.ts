// The host words a failure in Chinese, and stores it: later it is found again by these words. Only what is shown is
// translated.
import {
  FAILURE_CATEGORIES,
  type MediaFailureCategory,
  mediaProviderFailureMessage,
} from "../../shared/media/failure-category.ts";
import { CHARGE_NOTES, FAILURE_ADVICE } from "../../shared/media/failure-words.ts";
import { CHARGED_WITHOUT_IMAGE } from "../../shared/media/generation.ts";
import { PROMPT_CORVANTA_IMAGE_FEEDBACK } from "../../shared/media/image-feedback.ts";
import { currentLanguage } from "./texts.ts";

/**
 * Shared by two codes, the conflict of an input and that of the video queue.
 */
const otherRequest = "This task number was used for another request. Make a new task.";
/**
 * Covers both an invalid reference and one that is too large, so it has to name each cause.
 */
const referenceRejected = "A reference can't be read, has the wrong format or is too large. Choose another.";
/**
 * Told for a failed connection and for an answer that was cut off.
 */
const disconnected = "The connection to Velmora was lost.";

/**
 * Keyed by the codes of the shared Chinese advice. The type demands an English text for each code,
 * so one added there doesn't compile until it has its words here. The Chinese is matched later by
 * its wording; the code itself is never looked up in a shown text.
 */
const advice: Record<keyof typeof FAILURE_ADVICE, string> = {
  velmora_account_required: "Connect your Velmora account first.",
  velmora_owner_unavailable: "The Velmora account has changed. Connect the one that placed the order.",
  velmora_key_refused: "Velmora doesn't accept your API key. Sign in again.",
  velmora_catalog_unavailable: "Velmora's models and your balance can't be read. Check the connection and try again.",
  velmora_model_access_required: "Your API key can't use this model. Choose another.",
  velmora_model_unavailable: "This model isn't available at the moment. Choose another.",
  velmora_balance_required: "Your Velmora balance is too low. Top it up and try again.",
  velmora_receipt_recovery_required:
    "Orders can't be recorded at the moment, so none are placed that could be charged twice. Check the disk space, or restart the application.",
  velmora_receipt_not_saved: "The order can't be recorded. Check the disk space.",
  output_checkpoint_failed: "The order can't be recorded, or the account has changed.",
  velmora_storage_failed:
    "The disk is full or can't be written to. Free some space, or check the folder's permissions.",
  velmora_output_outside_workspace: "The output folder is a link out of the workspace. Remove the link.",
  velmora_file_missing: "A reference or the output folder is missing. Choose it again.",
  velmora_receipt_capacity: "No more orders can be recorded on this computer. Contact support.",
  velmora_session_deleted: "The chat of this task was deleted.",
  velmora_interrupted: "The application was closed.",
  velmora_stopped: "Nothing waits for this task any more.",
  input_conflict: otherRequest,
  video_queue_conflict: otherRequest,
  video_queue_full: "The video queue is full. Wait until a job has finished.",
  invalid_velmora_billing_contract: "The request can't be billed. Open the studio again.",
  invalid_velmora_task_id: "The task number isn't valid. Make a new task.",
  invalid_velmora_continuation: "The chat to continue is gone. Make a new task.",
  invalid_velmora_image_model: "Choose an image model that is available.",
  invalid_velmora_video_model: "Choose a video model that is available.",
  invalid_velmora_request: "The prompt or the settings don't fit this model. Change them and try again.",
  invalid_velmora_references: "The references don't fit the chosen mode. Change them and try again.",
  invalid_velmora_reference: referenceRejected,
  velmora_reference_too_large: referenceRejected,
  velmora_image_task_limit: "At most 4 images can be ordered at once.",
  velmora_image_reference_limit: "An image takes at most 8 references. Remove some.",
  velmora_video_failed: "The provider reports that the video failed.",
  velmora_video_cancelled: "The provider has cancelled this video.",
  velmora_video_pending: "The video is still being made.",
  video_too_large: "The video is larger than 512 MiB and can't be saved.",
  response_too_large: "The result is too large to be saved.",
  invalid_video_data: "What came back isn't a valid MP4 video.",
  invalid_image_data: "What came back isn't a valid image.",
  untrusted_image_url: "The image lies at an address that isn't trusted, so it wasn't downloaded.",
  timeout: "Velmora didn't answer in time.",
  network_error: disconnected,
  truncated_content: disconnected,
};

/**
 * These notes tell the user whether trying again could cost twice. Keep the difference between
 * nothing ordered, ordered, and unknown when rewording one.
 */
const charges: Record<keyof typeof CHARGE_NOTES, string> = {
  notSubmitted: "Nothing was ordered or charged.",
  submitted: "The order was placed. Your bill shows whether it was charged.",
  unanswered: "It may have been charged. Check your bill before you try again.",
  refused: "Refused orders are usually not charged. Your bill decides.",
};

/**
 * The Chinese for these comes from a function and not from a record, so they are paired by
 * category in the table below instead of by pairs().
 */
const categories: Record<MediaFailureCategory, string> = {
  content_policy: "The provider's content check refused this. Change the prompt or the references.",
  transport: "The connection to the provider was lost and the outcome isn't known. Don't order it again yet.",
  authentication: "The provider refused the channel's login. Contact support.",
  billing: "The provider's billing or quota is limited. Contact support. Your own credits aren't the cause.",
  permission: "The provider refused access. Contact support.",
  rate_limit: "The provider has too many requests. Try again in a moment.",
  unavailable: "The provider isn't available at the moment. Try again later.",
  invalid_request: "The provider didn't accept the settings or references. Check them and try again.",
  provider_rejected: "The provider reports that the task failed. Contact support with its number.",
  invalid_response: "The provider's answer can't be read. Contact support with the task's number.",
};

/**
 * The timeout texts differ in what became of the credit: still being checked, used, or returned.
 * Only the returned ones invite the user to try again at once.
 */
const feedback: Record<keyof typeof PROMPT_CORVANTA_IMAGE_FEEDBACK, string> = {
  submissionUncertain:
    "It isn't known whether this was ordered, and it may have been charged. Check the task and your bill, and don't order it again.",
  timeoutUnknown: "The image took too long. Whether the credit comes back is being checked.",
  timeoutConsumed: "The image took too long, and the credit was used. Try again later.",
  timeoutReleased: "The image took too long. The credit was returned, so you can try again.",
  timeoutReleasedWithReferences:
    "The image took too long. The credit was returned. Try again with fewer or smaller references.",
  referenceTooLarge: "The reference is too large. Use one below 3 MiB.",
  requestTooLarge: "The references are too large together. Use fewer.",
  previewUnavailable: "This result can't be previewed. You can save it to your computer.",
};

/**
 * Order matters, because each entry is replaced inside the text left by the ones before it. A
 * sentence that contains another has to come first: "视频生成未成功。" stands before "生成未成功。", which would
 * otherwise match its end and leave "视频" in front of the English. The Chinese must equal the
 * stored wording to the character, punctuation included, so after a change of wording, texts
 * stored earlier need an entry of their own to be found.
 */
const sentences: readonly (readonly [chinese: string, english: string])[] = [
  ...pairs(PROMPT_CORVANTA_IMAGE_FEEDBACK, feedback),
  ...pairs(FAILURE_ADVICE, advice),
  ...pairs(CHARGE_NOTES, charges),
  ...FAILURE_CATEGORIES.map((category) => [mediaProviderFailureMessage(category), categories[category]] as const),
  [`${CHARGED_WITHOUT_IMAGE}。`, "Velmora has charged this image, but it didn't arrive."],
  ["打开原任务即可找回，不会再次扣费。", "It can still be fetched, and won't be charged again."],
  [
    "在退出应用前解决，图片就会自动找回，不会再次扣费。",
    "If you solve this before you quit, the image is fetched by itself. It won't be charged again.",
  ],
  ["请凭任务编号联系支持。", "Contact support with the task's number."],
  [
    "结果已生成并扣费，但文件已被移动、删除或损坏。",
    "The result was made and charged, but its file was moved, deleted or damaged.",
  ],
  ["暂时无法从 Velmora 取回视频。", "The video can't be fetched from Velmora at the moment."],
  [
    "任务已提交，会自动继续获取，不会再次扣费。",
    "The order was placed. It goes on being fetched by itself, and isn't charged again.",
  ],
  ["任务尚未提交，未扣费。", "Nothing was ordered or charged yet."],
  ["生成失败，请稍后重试。", "The generation failed. Try again later."],
  ["视频生成未成功。", "The video failed."],
  ["生成未成功。", "The generation failed."],
];

/**
 * Joins the two records by key, so their order needn't agree. The shared Key type makes the
 * compiler refuse an English record that lacks a sentence.
 */
function pairs<Key extends string>(chinese: Record<Key, string>, english: Record<Key, string>) {
  // Object.keys is typed as plain strings, hence the cast. The const assertion makes each result a
  // pair and not an array of any length, as the table requires.
  return (Object.keys(chinese) as Key[]).map((key) => [chinese[key], english[key]] as const);
}

/** A failure's text as the user reads it. */
export function failureInLanguage(text: string): string {
  // The stored wording is already Chinese, so it is returned untouched, without the trimming
  // below.
  if (currentLanguage() === "zh-CN") return text;
  // A failure may be several sentences in a row, so all entries are tried and not just the first
  // that fits. Chinese has no space between sentences; the one added after each translation
  // separates them, and trim drops the last. By the entries above, "生成失败，请稍后重试。请凭任务编号联系支持。"
  // becomes "The generation failed. Try again later. Contact support with the task's number." Each
  // entry replaces only its first occurrence, and words without an entry stay as they are.
  return sentences.reduce((told, [chinese, english]) => told.replace(chinese, `${english} `), text).trim();
}
