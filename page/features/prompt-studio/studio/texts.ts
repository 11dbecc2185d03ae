/*
 * Holds the image studio's labels and its message for a full task list in Chinese and English, by
 * key.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * The 4 in `tasksFull` is plain text and does not follow the limit constant.
 */
export const t = defineTexts({
  steps: { "zh-CN": "创作步骤", "en-US": "Steps" },
  setup: { "zh-CN": "设置", "en-US": "Settings" },
  prompt: { "zh-CN": "Prompt", "en-US": "Prompt" },
  results: { "zh-CN": "结果", "en-US": "Results" },
  previousStep: { "zh-CN": "上一步", "en-US": "Back" },
  output: { "zh-CN": "输出设置", "en-US": "Output" },
  tasksFull: {
    "zh-CN": "最多保留 4 个待处理任务，请先处理已有草稿",
    "en-US": "You can keep up to 4 pending tasks. Finish or remove one first.",
  },
});
