/*
 * Holds the words for a job's thread and chooses the sentence that fits a status. `taskTexts`
 * reads the catalogue in one language; `detailOf` uses it for the stage of a live job or the
 * closing line of an ended one, and adds a reason where something failed. Reasons in Chinese come
 * first from a table kept here, while the English ones come straight from the shared failure
 * texts.
 */
import { failureTexts, stageTexts } from "../../../../shared/image-to-ui/failure-texts.ts";
import {
  IMAGE_TO_UI_PROVIDER_COOLDOWN_MESSAGE,
  IMAGE_TO_UI_PROVIDER_INTERRUPTED_MESSAGE,
  IMAGE_TO_UI_PROVIDER_INVALID_MESSAGE,
  IMAGE_TO_UI_PROVIDER_UNAUTHORIZED_MESSAGE,
  IMAGE_TO_UI_PROVIDER_UNAVAILABLE_MESSAGE,
  IMAGE_TO_UI_PROVIDER_UNPAID_MESSAGE,
  type ImageToUiCode,
  type ImageToUiLiveStatus,
  type ImageToUiPhase,
  isPartialSuccess,
} from "../../../../shared/image-to-ui/jobs.ts";
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import { type TextCatalogue, textReader } from "../../../../shared/text/texts.ts";

/**
 * A key named after a phase is its headline, and the same key with `.line` is the sentence for its
 * end. There is no `failed.line`, because a failure is told by its reason. `satisfies` demands a
 * headline for every phase and still keeps the exact keys for the reader. Names in braces are
 * filled in by the caller's values.
 */
const texts = {
  queued: { "zh-CN": "Tessarin 排队中", "en-US": "Tessarin is waiting" },
  running: { "zh-CN": "Tessarin 生成中", "en-US": "Tessarin is working" },
  succeeded: { "zh-CN": "Tessarin 已完成", "en-US": "Tessarin has finished" },
  failed: { "zh-CN": "Tessarin 生成失败", "en-US": "Tessarin failed" },
  cancelled: { "zh-CN": "Tessarin 已取消", "en-US": "Tessarin was cancelled" },
  interrupted: { "zh-CN": "Tessarin 已中断", "en-US": "Tessarin was interrupted" },

  "succeeded.line": {
    "zh-CN": "UI 项目已保存，可回到 Tessarin 继续预览和修订。",
    "en-US": "The page is saved. Go on with it in Tessarin.",
  },
  "cancelled.line": {
    "zh-CN": "任务已取消，已有版本仍保留。",
    "en-US": "The job was cancelled. Earlier versions are kept.",
  },
  "interrupted.line": {
    "zh-CN": "任务在应用关闭或重启时中断，已有版本仍保留。",
    "en-US": "Corvanta was closed during the job. Earlier versions are kept.",
  },
  working: { "zh-CN": "正在生成 UI 项目，请稍候。", "en-US": "The page is being made." },
  partly: {
    "zh-CN": "已完成 {done}/{ordered} 个界面结果。{reason}",
    "en-US": "{done} of {ordered} pages are finished. {reason}",
  },

  unnamed: { "zh-CN": "项目生成", "en-US": "New page" },
  summary: { "zh-CN": "Tessarin 项目生成任务。", "en-US": "A page from Tessarin." },
  order: {
    "zh-CN": "生成 UI 项目\n\n{prompt}\n\n代码类型：{stack}\n输入方式：{inputMode}\n参考素材：{inputCount} 个",
    "en-US": "Make a page\n\n{prompt}\n\nCode: {stack}\nInput: {inputMode}\nReferences: {inputCount}",
  },
  preparing: { "zh-CN": "正在准备生成 UI 项目。", "en-US": "Getting ready to make the page." },
  next: { "zh-CN": "等待 UI 项目生成并保存结果。", "en-US": "Wait until the page is made and saved." },
  started: { "zh-CN": "Tessarin 任务已开始", "en-US": "Tessarin has started" },
  awaiting: { "zh-CN": "正在等待生成结果。", "en-US": "Waiting for the page." },
  page: { "zh-CN": "UI 项目 HTML", "en-US": "The page as HTML" },
  log: { "zh-CN": "任务日志", "en-US": "Task log" },
} satisfies TextCatalogue & Record<ImageToUiPhase, unknown>;

/** A thread keeps the language in which each of its texts was written. */
export const taskTexts = (language: Language) => textReader(texts, () => language);

/** The notice of a finished job has the same words for these. */
export const PROVIDER_MESSAGES: Partial<Record<ImageToUiCode, string>> = {
  provider_interrupted: IMAGE_TO_UI_PROVIDER_INTERRUPTED_MESSAGE,
  provider_unavailable: IMAGE_TO_UI_PROVIDER_UNAVAILABLE_MESSAGE,
  provider_cooldown: IMAGE_TO_UI_PROVIDER_COOLDOWN_MESSAGE,
  provider_invalid: IMAGE_TO_UI_PROVIDER_INVALID_MESSAGE,
  provider_unauthorized: IMAGE_TO_UI_PROVIDER_UNAUTHORIZED_MESSAGE,
  provider_unpaid: IMAGE_TO_UI_PROVIDER_UNPAID_MESSAGE,
};

/**
 * Chinese sentences only. A code without an entry gets the general failure text in `detailOf`, so
 * the table needn't be complete.
 */
const failures: Partial<Record<ImageToUiCode, string>> = {
  ...PROVIDER_MESSAGES,
  video_unavailable: "录屏无法处理，请检查 MP4 格式和时长（最长 60 秒）。",
  runtime_unavailable: "生成运行环境尚未就绪，请安装 Tessarin 运行环境。",
  connection_required: "生成服务尚未就绪，请检查自动选择的生成服务。",
  provider_blocked: "模型服务拦截了本次生成，请调整输入内容后再试。",
};

/** What the thread of the job says about it. */
export function detailOf(status: ImageToUiLiveStatus, language: Language): string {
  // A failure without a code is explained as `generation_failed`; missing variant counts become 0.
  const { phase, stage, errorCode = "generation_failed", errorReason } = status;
  const { completedVariants = 0, requestedVariants = 0 } = status;
  const t = taskTexts(language);
  // A live job is described by its stage, or by a general sentence while none is known. An error
  // code has no effect yet.
  if (phase === "queued" || phase === "running") return stage ? stageTexts[stage][language] : t("working");
  const isPartial = isPartialSuccess(status);
  // Ends without a failure stop here. A partial success goes on although its phase isn't `failed`,
  // because the pages that are missing need a reason.
  if (phase !== "failed" && !isPartial) return t(`${phase}.line`);
  const reason =
    language === "zh-CN"
      ? (failures[errorCode] ?? failureTexts.generation_failed[language])
      : failureTexts[errorCode][language];
  // With 1 of 2 variants done this gives "1 of 2 pages are finished." and then the reason.
  // `errorReason` is not added to a partial success.
  if (isPartial) return t("partly", { done: completedVariants, ordered: requestedVariants, reason });
  // The job's own `errorReason` is appended as it came, in whatever language it was written.
  return errorReason ? `${reason} ${errorReason}` : reason;
}
