/*
 * Holds the words of the generate button and of the status line, in Chinese and English. Callers
 * ask t for a key and pass values for the names in braces: a count of 3 with generateCount reads
 * "Generate 3" in English. Some texts are compared as well as shown: renderPromptCorvantaOutcome
 * finds the setup failure by its exact wording.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * Both languages of a key need the same names in braces as the caller passes, such as completed,
 * uncertain and failed in completedAndUncertain; a mistyped one would have no value to fill it.
 */
export const t = defineTexts({
  generate: { "zh-CN": "生成", "en-US": "Generate" },
  generateCount: { "zh-CN": "生成 {count} 项", "en-US": "Generate {count}" },
  queueCount: { "zh-CN": "队列 +{count}", "en-US": "Queue {count} more" },
  generateCurrent: { "zh-CN": "生成当前任务", "en-US": "Generate this task" },
  queueCurrent: { "zh-CN": "队列当前任务", "en-US": "Queue this task" },
  retryBilling: { "zh-CN": "重试读取模型与余额", "en-US": "Read models and balance again" },

  completed: { "zh-CN": "已完成 {count} 张。", "en-US": "Images completed: {count}." },
  completedAndFailed: {
    "zh-CN": "已完成 {completed} 张，{failed} 张未成功。",
    "en-US": "Images completed: {completed}, failed: {failed}.",
  },
  completedAndUncertain: {
    "zh-CN": "已完成 {completed} 张，{uncertain} 张待核实，{failed} 张未成功。",
    "en-US": "Images completed: {completed}, unconfirmed: {uncertain}, failed: {failed}.",
  },
  failedCount: {
    "zh-CN": "有 {count} 项未成功，可编辑后重试。",
    "en-US": "Tasks that failed: {count}. You can edit them and try again.",
  },
  noPicture: {
    "zh-CN": "完成，但没有返回可预览图片。",
    "en-US": "Completed, but no image came back.",
  },

  setupFailure: {
    "zh-CN": "图片生成尚未准备好。请先在 Corvanta 设置中完成模型连接。",
    "en-US": "Image generation isn't ready yet. Connect a model in the Corvanta settings first.",
  },
  openSettings: { "zh-CN": "打开设置", "en-US": "Open settings" },
  creditShortfall: { "zh-CN": "余额不足，还差 {count} 次", "en-US": "Not enough credits: {count} more needed" },
  redeem: { "zh-CN": "兑换", "en-US": "Redeem" },
  creditsMissing: {
    "zh-CN": "余额不足，请兑换次数后重试。",
    "en-US": "Not enough credits. Redeem a code, then try again.",
  },
  notFourK: {
    "zh-CN": "图片已生成，但未达到 4K 输出要求，未作为成功结果保存。",
    "en-US": "The image was generated, but it isn't 4K, so it wasn't saved as a result.",
  },
  referencesTooLarge: {
    "zh-CN": "参考图仍然过大，请减少数量或更换图片。",
    "en-US": "The reference images are still too large. Use fewer or other images.",
  },
  failed: { "zh-CN": "生成失败，请重试。", "en-US": "Generation failed. Please try again." },
});
