// What the host says of a generation that failed: what happened, and whether it was charged. The page shows these
// sentences as they are, and no other text of a failure.

import { VIDEO_QUEUE_FULL, VIDEO_REFERENCE_REJECTION } from "./video-feedback.ts";

const otherRequest = "这个任务编号已用于另一个请求，请新建任务后重试。";

/** By code. */
export const FAILURE_ADVICE = {
  velmora_account_required: "请先连接 Velmora 账号。",
  velmora_owner_unavailable: "Velmora 账号已更换或断开，请连接下单时的账号。",
  velmora_key_refused: "Velmora 不接受当前的 API Key，请重新登录。",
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
} as const;

/** One of them ends the text of a failed order. */
export const CHARGE_NOTES = {
  notSubmitted: "本次没有提交，未扣费。",
  submitted: "任务已提交，是否扣费以账单为准。",
  unanswered: "这次请求可能已经扣费，重试前请先查看账单。",
  refused: "请求已被拒绝，通常不会扣费，以账单为准。",
} as const;

const advice: readonly string[] = Object.values(FAILURE_ADVICE);
const notes: readonly string[] = Object.values(CHARGE_NOTES);

/** Whether the host has written a failure's message for the user to read. */
export const isWordedForUser = (message: string): boolean =>
  advice.includes(message) || notes.some((note) => message.endsWith(note));
