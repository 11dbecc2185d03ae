// Says what happened to a generation, and whether it was charged.

import { mediaProviderFailureMessage } from "../../../../shared/media/failure-category.ts";
import { CHARGE_NOTES, FAILURE_ADVICE } from "../../../../shared/media/failure-words.ts";
import { CHARGED_WITHOUT_IMAGE, NOT_CHARGED_AGAIN } from "../../../../shared/media/generation.ts";
import { PROMPT_CORVANTA_IMAGE_FEEDBACK } from "../../../../shared/media/image-feedback.ts";
import type { VelmoraMediaReceipt } from "../../../core/records/media-receipt-state.ts";
import { isStorageFailure } from "../../../core/storage/storage-failure.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { mediaProviderFailure } from "../../../velmora/media/media-failure.ts";
import { VelmoraMediaError } from "../../../velmora/media-client/media-error.ts";

export interface MediaFailure {
  code: string;
  message: string;
}

const { submissionUncertain } = PROMPT_CORVANTA_IMAGE_FEEDBACK;

const storeCodes = new Map([
  ["Velmora receipt input conflict", "input_conflict"],
  ["Velmora receipt capacity reached", "velmora_receipt_capacity"],
]);

const isChinese = (text: string) => /\p{Script=Han}/u.test(text);

/** With the task's receipt, or null for a task without one, the text also tells of the charge. */
export function velmoraMediaFailure(
  host: CorvantaBackendHost,
  error: unknown,
  receipt?: VelmoraMediaReceipt | null,
): MediaFailure {
  const code = failureCode(error);
  const cause = causeOf(error, code);
  const answer = error instanceof VelmoraMediaError ? error : undefined;
  const say = (message: string) => ({ code: categoryOf(answer) ?? code, message });
  const causeAnd = (charge: string) => say(`${cause ?? "生成未成功。"}${charge}`);

  if (code === "input_conflict") return say(FAILURE_ADVICE.input_conflict);
  if (receipt?.delivery === "delivered") return say("结果已生成并扣费，但文件已被移动、删除或损坏。");
  if (receipt?.billing.status === "not_submitted") return causeAnd(CHARGE_NOTES.notSubmitted);
  if (receipt?.support.velmoraTaskId) return causeAnd(CHARGE_NOTES.submitted);
  if (receipt?.kind !== "video" && wasGenerated(answer, receipt)) {
    // A status is that of the download, and says nothing about the order.
    const reason = code === "http_error" ? "" : (cause ?? "");
    return { code, message: `${CHARGED_WITHOUT_IMAGE}。${reason}${wayToImage(host, receipt)}` };
  }
  // The gateway had refused it before this call, which could send nothing any more.
  if (code === "submission_unknown" && receipt?.generation === "failed") return causeAnd(CHARGE_NOTES.refused);
  const status = answer?.httpStatus ?? 0;
  if (status >= 500 || status === 408) return causeAnd(CHARGE_NOTES.unanswered);
  if (status >= 400) return causeAnd(CHARGE_NOTES.refused);
  if (receipt || answer?.submitted || code === "submission_unknown" || code === "original_receipt_unavailable") {
    return say(`${answer ? (cause ?? "") : ""}${submissionUncertain}`);
  }
  return receipt === null ? causeAnd(CHARGE_NOTES.notSubmitted) : say(cause ?? "生成失败，请稍后重试。");
}

/** What a refusal means; its status alone would tell the task centre nothing. */
const categoryOf = ({ code, httpStatus }: Partial<VelmoraMediaError> = {}) =>
  code === "http_error" ? mediaProviderFailure(undefined, httpStatus)?.category : undefined;

function wayToImage(
  { velmoraMediaExecution: execution }: CorvantaBackendHost,
  receipt?: VelmoraMediaReceipt | null,
): string {
  if (!receipt || !execution.awaitsDelivery(receipt)) return "请凭任务编号联系支持。";
  return receipt.locatorCiphertext
    ? `打开原任务即可找回，${NOT_CHARGED_AGAIN}`
    : `在退出应用前解决，图片就会自动找回，${NOT_CHARGED_AGAIN}`;
}

function wasGenerated(answer: VelmoraMediaError | undefined, receipt: VelmoraMediaReceipt | null | undefined): boolean {
  if (answer?.code === "untrusted_image_url") return true;
  return (
    receipt?.submission === "submitted" || Boolean(answer?.submitted && answer.httpStatus && answer.httpStatus < 300)
  );
}

export function failureCode(error: unknown): string {
  if (!(error instanceof Error)) return "velmora_media_failed";
  const { code, message } = error as NodeJS.ErrnoException;
  if (isStorageFailure(error) || code === "EACCES" || code === "EPERM") return "velmora_storage_failed";
  if (code === "ENOENT") return "velmora_file_missing";
  return storeCodes.get(message) ?? (/^[a-z][a-z0-9_]{0,63}$/.test(message) ? message : "velmora_media_failed");
}

/** What happened, in one sentence; nothing for an error whose own words are not meant for the user. */
export function causeOf(error: unknown, code = failureCode(error)): string | undefined {
  if (Object.hasOwn(FAILURE_ADVICE, code)) return FAILURE_ADVICE[code as keyof typeof FAILURE_ADVICE];
  if (error instanceof VelmoraMediaError && code === "http_error") {
    // The order is sent with the user's own key and paid from the user's balance.
    if (error.httpStatus === 401) return FAILURE_ADVICE.velmora_key_refused;
    if (error.httpStatus === 402) return FAILURE_ADVICE.velmora_balance_required;
    return mediaProviderFailureMessage(mediaProviderFailure(undefined, error.httpStatus)!.category);
  }
  // A system error can hold Chinese in a path.
  return error instanceof Error && !("syscall" in error) && isChinese(error.message) ? error.message : undefined;
}

export function velmoraSessionDeletedError(): Error {
  return Object.assign(new Error("velmora_session_deleted"), { code: "velmora_session_deleted" });
}

export const isSessionDeleted = (error: unknown): boolean => failureCode(error) === "velmora_session_deleted";
