import {
  IMAGE_TO_UI_PROVIDER_COOLDOWN_MESSAGE,
  IMAGE_TO_UI_PROVIDER_INTERRUPTED_MESSAGE,
  IMAGE_TO_UI_PROVIDER_INVALID_MESSAGE,
  IMAGE_TO_UI_PROVIDER_UNAUTHORIZED_MESSAGE,
  IMAGE_TO_UI_PROVIDER_UNAVAILABLE_MESSAGE,
  IMAGE_TO_UI_PROVIDER_UNPAID_MESSAGE,
  IMAGE_TO_UI_STAGE_LABELS,
  type ImageToUiCode,
  type ImageToUiLiveStatus,
  type ImageToUiPhase,
  isPartialSuccess,
} from "../../../../shared/image-to-ui/jobs.ts";

export const PHASE_TEXTS: Record<ImageToUiPhase, string> = {
  queued: "Tessarin 排队中",
  running: "Tessarin 生成中",
  succeeded: "Tessarin 已完成",
  failed: "Tessarin 生成失败",
  cancelled: "Tessarin 已取消",
  interrupted: "Tessarin 已中断",
};

/** The notice of a finished job has the same words for these. */
export const PROVIDER_MESSAGES: Partial<Record<ImageToUiCode, string>> = {
  provider_interrupted: IMAGE_TO_UI_PROVIDER_INTERRUPTED_MESSAGE,
  provider_unavailable: IMAGE_TO_UI_PROVIDER_UNAVAILABLE_MESSAGE,
  provider_cooldown: IMAGE_TO_UI_PROVIDER_COOLDOWN_MESSAGE,
  provider_invalid: IMAGE_TO_UI_PROVIDER_INVALID_MESSAGE,
  provider_unauthorized: IMAGE_TO_UI_PROVIDER_UNAUTHORIZED_MESSAGE,
  provider_unpaid: IMAGE_TO_UI_PROVIDER_UNPAID_MESSAGE,
};

const failures: Partial<Record<ImageToUiCode, string>> = {
  ...PROVIDER_MESSAGES,
  video_unavailable: "录屏无法处理，请检查 MP4 格式和时长（最长 60 秒）。",
  runtime_unavailable: "生成运行环境尚未就绪，请安装 Tessarin 运行环境。",
  connection_required: "生成服务尚未就绪，请检查自动选择的生成服务。",
  provider_blocked: "模型服务拦截了本次生成，请调整输入内容后再试。",
};

const endings = {
  succeeded: "UI 项目已保存，可回到 Tessarin 继续预览和修订。",
  cancelled: "任务已取消，已有版本仍保留。",
  interrupted: "任务在应用关闭或重启时中断，已有版本仍保留。",
};

/** What the thread of the job says about it. */
export function detailOf(status: ImageToUiLiveStatus): string {
  const { phase, stage, errorCode, completedVariants, requestedVariants } = status;
  if (phase === "queued" || phase === "running") {
    return stage ? IMAGE_TO_UI_STAGE_LABELS[stage] : "正在生成 UI 项目，请稍候。";
  }
  const isPartial = isPartialSuccess(status);
  if (phase !== "failed" && !isPartial) return endings[phase];
  const reason = (errorCode && failures[errorCode]) ?? "生成未完成，素材和已有版本均已保留。";
  return isPartial ? `已完成 ${completedVariants}/${requestedVariants} 个界面结果。${reason}` : reason;
}
