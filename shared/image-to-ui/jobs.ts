export const IMAGE_TO_UI_CODES = [
  "invalid_request",
  "not_found",
  "stale_revision",
  "limit_exceeded",
  "storage_error",
  "plugin_disabled",
  "runtime_unavailable",
  "connection_required",
  "generation_failed",
  "charge_unknown",
  "provider_blocked",
  "provider_interrupted",
  "provider_unavailable",
  "provider_cooldown",
  "provider_invalid",
  "provider_unauthorized",
  "provider_unpaid",
  "cancelled",
  "busy",
  "video_unavailable",
] as const;

export type ImageToUiCode = (typeof IMAGE_TO_UI_CODES)[number];

export const IMAGE_TO_UI_PHASES = ["queued", "running", "succeeded", "failed", "cancelled", "interrupted"] as const;

export type ImageToUiPhase = (typeof IMAGE_TO_UI_PHASES)[number];

/** How far a job is, with the sentence that the thread of the job shows. */
export const IMAGE_TO_UI_STAGE_LABELS = {
  confirmation: "等待你确认本次生成…",
  asset_analysis: "正在分析参考素材…",
  asset_plan: "正在规划图片素材…",
  asset_generation: "正在生成图片素材…",
  code_generation: "正在编写界面代码…",
  asset_check: "正在检查图片是否就位…",
  saving: "正在保存 UI 项目…",
} as const;

export type ImageToUiStage = keyof typeof IMAGE_TO_UI_STAGE_LABELS;

export const IMAGE_TO_UI_PROVIDER_INTERRUPTED_MESSAGE = "模型服务中断了本次输出，已有版本仍保留，请重试。";
export const IMAGE_TO_UI_PROVIDER_UNAVAILABLE_MESSAGE = "模型服务暂时不可用或请求过多，请稍后再试。";
export const IMAGE_TO_UI_PROVIDER_COOLDOWN_MESSAGE = "模型正在冷却，请过几分钟再试。";
export const IMAGE_TO_UI_PROVIDER_INVALID_MESSAGE = "当前账户找不到所需模型，请刷新模型列表后再试。";
export const IMAGE_TO_UI_PROVIDER_UNAUTHORIZED_MESSAGE = "模型服务不接受当前的 API Key，请重新登录。已有版本仍保留。";
export const IMAGE_TO_UI_PROVIDER_UNPAID_MESSAGE = "账户余额不足，请充值后再试。已有版本仍保留。";

/** A job as it is stored. */
export interface ImageToUiJobStatus {
  jobId: string;
  phase: ImageToUiPhase;
  /** From 0 to 1. */
  progress: number;
  documentId?: string;
  revisionId?: string;
  errorCode?: ImageToUiCode;
  requestedVariants?: number;
  completedVariants?: number;
}

/** A job while it runs, and when it has just ended. */
export interface ImageToUiLiveStatus extends ImageToUiJobStatus {
  stage?: ImageToUiStage;
  modelLabel?: string;
  elapsedMs?: number;
  /** What the model service said, if the error code doesn't tell it. */
  errorReason?: string;
}

/** Of several pages that were ordered, not all came about; the error code tells why. */
export const isPartialSuccess = ({
  phase,
  completedVariants = 0,
  requestedVariants = 0,
}: ImageToUiJobStatus): boolean => phase === "succeeded" && completedVariants < requestedVariants;
