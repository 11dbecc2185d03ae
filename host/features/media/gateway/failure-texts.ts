// Says what happened to a generation, and whether it was charged.

import { mediaProviderFailureMessage } from "../../../../shared/media/failure-category.ts";
import { CHARGED_WITHOUT_IMAGE } from "../../../../shared/media/generation.ts";
import { PROMPT_CORVANTA_IMAGE_FEEDBACK } from "../../../../shared/media/image-feedback.ts";
import { VIDEO_QUEUE_FULL, VIDEO_REFERENCE_REJECTION } from "../../../../shared/media/video-feedback.ts";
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
const NOT_CHARGED = "本次没有提交，未扣费。";
const otherRequest = "这个任务编号已用于另一个请求，请新建任务后重试。";

const advice: Record<string, string> = {
  velmora_account_required: "请先连接 Velmora 账号。",
  velmora_owner_unavailable: "Velmora 账号已更换或断开，请连接下单时的账号。",
  velmora_catalog_unavailable: "暂时无法读取 Velmora 的模型和余额，请检查网络后重试。",
  velmora_model_access_required: "当前 API Key 不能使用这个模型，请换一个模型。",
  velmora_model_unavailable: "这个模型目前不可用，请换一个模型。",
  velmora_balance_required: "Velmora 余额不足，请充值后重试。",
  velmora_receipt_recovery_required:
    "生成记录暂时无法保存或读取，为避免重复扣费已暂停生成。请检查磁盘空间，或重新启动应用。",
  velmora_receipt_not_saved: "生成记录无法保存，请检查磁盘空间。",
  output_checkpoint_failed: "生成记录无法保存，或账号已更换。",
  velmora_storage_failed: "磁盘已满或无法写入，请腾出空间或检查文件夹权限。",
  velmora_output_outside_workspace: "输出文件夹是指向工作区之外的链接，请移除这个链接。",
  velmora_file_missing: "找不到参考素材或输出文件夹，请重新选择。",
  velmora_receipt_capacity: "本机的生成记录已达上限，请联系支持。",
  velmora_session_deleted: "这个任务的会话已被删除。",
  velmora_interrupted: "应用已退出。",
  velmora_stopped: "已停止等待这个任务。",
  input_conflict: otherRequest,
  video_queue_conflict: otherRequest,
  video_queue_full: VIDEO_QUEUE_FULL,
  invalid_velmora_billing_contract: "这个请求的计费方式无效，请重新打开创作面板。",
  invalid_velmora_task_id: "任务编号无效，请新建任务后重试。",
  invalid_velmora_continuation: "要继续的会话已不存在，请新建任务。",
  invalid_velmora_image_model: "请选择一个可用的图片模型。",
  invalid_velmora_video_model: "请选择一个可用的视频模型。",
  invalid_velmora_request: "提示词或生成参数不符合所选模型的要求，请检查后重试。",
  invalid_velmora_references: "参考素材与所选的生成模式不符，请检查后重试。",
  invalid_velmora_reference: VIDEO_REFERENCE_REJECTION,
  velmora_reference_too_large: VIDEO_REFERENCE_REJECTION,
  velmora_image_task_limit: "一次最多生成 4 张图片，请分批提交。",
  velmora_image_reference_limit: "每张图片最多使用 8 张参考图，请移除多余的图片。",
  velmora_video_failed: "生成供应商报告视频生成失败。",
  velmora_video_cancelled: "生成供应商取消了这个视频任务。",
  velmora_video_pending: "视频仍在生成。",
  video_too_large: "视频超过 512 MiB，无法保存。",
  response_too_large: "返回的结果过大，无法保存。",
  invalid_video_data: "返回的文件不是有效的 MP4 视频。",
  invalid_image_data: "返回的文件不是有效的图片。",
  untrusted_image_url: "图片位于不受信任的地址，未下载。",
  timeout: "等待 Velmora 响应超时。",
  network_error: "与 Velmora 的连接中断。",
  truncated_content: "与 Velmora 的连接中断。",
};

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
  const say = (message: string) => ({ code, message });
  const causeAnd = (charge: string) => say(`${cause ?? "生成未成功。"}${charge}`);

  if (code === "input_conflict") return say(otherRequest);
  if (receipt?.delivery === "delivered") return say("结果已生成并扣费，但文件已被移动、删除或损坏。");
  if (receipt?.billing.status === "not_submitted") return causeAnd(NOT_CHARGED);
  if (receipt?.support.velmoraTaskId) return causeAnd("任务已提交，是否扣费以账单为准。");
  if (receipt?.kind !== "video" && wasGenerated(answer, receipt)) {
    return say(`${CHARGED_WITHOUT_IMAGE}。${cause ?? ""}${wayToImage(host, receipt)}`);
  }
  const status = answer?.httpStatus ?? 0;
  if (status >= 500 || status === 408) return causeAnd("这次请求可能已经扣费，重试前请先查看账单。");
  if (status >= 400) return causeAnd("请求已被拒绝，通常不会扣费，以账单为准。");
  if (receipt || answer?.submitted || code === "submission_unknown" || code === "original_receipt_unavailable") {
    return say(`${answer ? (cause ?? "") : ""}${submissionUncertain}`);
  }
  return receipt === null ? causeAnd(NOT_CHARGED) : say(cause ?? "生成失败，请稍后重试。");
}

function wayToImage(
  { velmoraMediaExecution: execution }: CorvantaBackendHost,
  receipt?: VelmoraMediaReceipt | null,
): string {
  if (!receipt || !execution.awaitsDelivery(receipt)) return "请凭任务编号联系支持。";
  return receipt.locatorCiphertext
    ? "打开原任务即可找回，不会再次扣费。"
    : "在退出应用前解决，图片就会自动找回，不会再次扣费。";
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
  if (Object.hasOwn(advice, code)) return advice[code];
  if (error instanceof VelmoraMediaError && code === "http_error") {
    return mediaProviderFailureMessage(mediaProviderFailure(undefined, error.httpStatus)!.category);
  }
  // A system error can hold Chinese in a path.
  return error instanceof Error && !("syscall" in error) && isChinese(error.message) ? error.message : undefined;
}

export function velmoraSessionDeletedError(): Error {
  return Object.assign(new Error("velmora_session_deleted"), { code: "velmora_session_deleted" });
}

export const isSessionDeleted = (error: unknown): boolean => failureCode(error) === "velmora_session_deleted";
