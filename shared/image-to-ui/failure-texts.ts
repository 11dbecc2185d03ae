/*
 * Holds the texts that tell a user why a task failed and which stage a running one has reached,
 * each in Chinese and English. One table is keyed by failure code, the other by stage. Some of the
 * Chinese texts are taken from the constants in jobs.ts, while all the English ones are written
 * here, so a change of wording there reaches only one language and the English has to be adapted
 * by hand.
 */
import type { TextCatalogue } from "../text/texts.ts";
import {
  IMAGE_TO_UI_PROVIDER_UNAUTHORIZED_MESSAGE,
  IMAGE_TO_UI_PROVIDER_UNPAID_MESSAGE,
  IMAGE_TO_UI_STAGE_LABELS,
  type ImageToUiCode,
  type ImageToUiStage,
} from "./jobs.ts";

/**
 * The texts are fixed and have no room for details, such as which limit was exceeded. Several
 * promise that versions or pictures are kept, so a code with such a text fits only failures that
 * leave them untouched. charge_unknown differs from provider_interrupted on purpose: a repeated
 * order could be charged twice, so it sends the user to the bill first, where the other simply
 * invites a new try.
 */
export const failureTexts: TextCatalogue<ImageToUiCode> = {
  invalid_request: { "zh-CN": "请求内容无效，请检查后重试。", "en-US": "Something in this request isn't valid." },
  not_found: {
    "zh-CN": "找不到对应的项目、版本或素材。",
    "en-US": "This project, version or picture no longer exists.",
  },
  stale_revision: {
    "zh-CN": "项目版本已变化，请重新打开项目后再试。",
    "en-US": "The project has changed. Open it again.",
  },
  limit_exceeded: { "zh-CN": "内容超出大小或数量上限。", "en-US": "This is more than fits." },
  storage_error: {
    "zh-CN": "本地项目数据暂时无法读写，请检查磁盘空间和权限。",
    "en-US": "Your projects can't be read or written. Check the disk.",
  },
  plugin_disabled: { "zh-CN": "请先启用 Tessarin。", "en-US": "Enable Tessarin first." },
  runtime_unavailable: {
    "zh-CN": "生成运行环境尚未就绪，请安装 Tessarin 运行环境。",
    "en-US": "The generator isn't ready. Install it first.",
  },
  connection_required: {
    "zh-CN": "生成服务尚未就绪，请检查账户连接。",
    "en-US": "The model service isn't ready. Check your account.",
  },
  generation_failed: {
    "zh-CN": "生成未完成，素材和已有版本均已保留。",
    "en-US": "The page wasn't finished. Your pictures and versions are kept.",
  },
  charge_unknown: {
    "zh-CN": "图片没有送达，但可能已经扣费。请先查看账单，不要重复提交。",
    "en-US": "The picture didn't arrive, but may have been charged. Check your bill before you order it again.",
  },
  provider_blocked: {
    "zh-CN": "模型服务拦截了本次生成，请调整输入内容后再试。",
    "en-US": "The model service refused this content. Change it and try again.",
  },
  provider_interrupted: {
    "zh-CN": "模型服务中断了本次输出，已有版本仍保留，请重试。",
    "en-US": "The model service broke off. Your versions are kept. Try again.",
  },
  provider_unavailable: {
    "zh-CN": "模型服务暂时不可用或请求过多，请稍后再试。",
    "en-US": "The model service is down or busy. Try again later.",
  },
  provider_cooldown: {
    "zh-CN": "模型正在冷却，请过几分钟再试。",
    "en-US": "The model needs a break. Try again in a few minutes.",
  },
  provider_invalid: {
    "zh-CN": "当前账户找不到所需模型，请刷新模型列表后再试。",
    "en-US": "Your account doesn't have the model. Refresh the list of models.",
  },
  provider_unauthorized: {
    "zh-CN": IMAGE_TO_UI_PROVIDER_UNAUTHORIZED_MESSAGE,
    "en-US": "The model service doesn't accept your API key. Sign in again. Your versions are kept.",
  },
  provider_unpaid: {
    "zh-CN": IMAGE_TO_UI_PROVIDER_UNPAID_MESSAGE,
    "en-US": "Your balance is too low. Top it up and try again. Your versions are kept.",
  },
  cancelled: { "zh-CN": "操作已取消。", "en-US": "Cancelled." },
  busy: { "zh-CN": "另一个任务正在进行，请等它结束后再试。", "en-US": "Another task is running. Wait until it ends." },
  video_unavailable: { "zh-CN": "暂不支持录屏素材。", "en-US": "Recordings can't be used yet." },
};

/**
 * Every Chinese text here comes from IMAGE_TO_UI_STAGE_LABELS under the same key as its entry. A
 * new stage therefore needs a label there and an English text here.
 */
export const stageTexts: TextCatalogue<ImageToUiStage> = {
  confirmation: { "zh-CN": IMAGE_TO_UI_STAGE_LABELS.confirmation, "en-US": "Waiting for your answer…" },
  asset_analysis: { "zh-CN": IMAGE_TO_UI_STAGE_LABELS.asset_analysis, "en-US": "Studying the pictures…" },
  asset_plan: { "zh-CN": IMAGE_TO_UI_STAGE_LABELS.asset_plan, "en-US": "Planning the page's pictures…" },
  asset_generation: { "zh-CN": IMAGE_TO_UI_STAGE_LABELS.asset_generation, "en-US": "Making the page's pictures…" },
  code_generation: { "zh-CN": IMAGE_TO_UI_STAGE_LABELS.code_generation, "en-US": "Writing the page…" },
  asset_check: { "zh-CN": IMAGE_TO_UI_STAGE_LABELS.asset_check, "en-US": "Checking that its pictures show…" },
  saving: { "zh-CN": IMAGE_TO_UI_STAGE_LABELS.saving, "en-US": "Saving the page…" },
};
