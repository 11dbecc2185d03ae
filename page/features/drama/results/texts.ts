import { defineTexts } from "../../../texts/texts.ts";

export const t = defineTexts({
  // Generating
  nothingToGenerate: {
    "zh-CN": "这些镜头已完成或正在制作，无需重复生成。",
    "en-US": "These shots are done or being made. There is nothing to generate.",
  },
  confirmTitle: { "zh-CN": "确认生成这 {count} 个镜头", "en-US": "Generate these shots: {count}" },
  confirmCost: {
    "zh-CN": "{price} 失败片段可单独重试。",
    "en-US": "{price} · A shot that fails can be tried again by itself.",
  },
  confirmShot: { "zh-CN": "镜头 {number} · {mode} · {seconds} 秒", "en-US": "Shot {number} · {mode} · {seconds} s" },
  change: { "zh-CN": "返回修改", "en-US": "Back to editing" },
  confirm: { "zh-CN": "确认生成", "en-US": "Generate" },

  // Film preview
  back: { "zh-CN": "返回", "en-US": "Back" },
  noPreview: { "zh-CN": "视频暂时无法预览", "en-US": "The video can't be shown right now" },

  // Layers
  toShot: { "zh-CN": "返回当前镜头", "en-US": "Back to the shot" },
  toCanvas: { "zh-CN": "返回专业画布", "en-US": "Back to the canvas" },
  toDrama: { "zh-CN": "返回短剧制作", "en-US": "Back to the drama" },
  shotGone: {
    "zh-CN": "目标镜头已不存在，请返回画布",
    "en-US": "The shot is no longer there. Go back to the canvas",
  },
  tutorialFileGone: { "zh-CN": "教程文件不可用", "en-US": "The tutorial's file isn't available" },
});
