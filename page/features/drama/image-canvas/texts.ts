import { defineTexts } from "../../../texts/texts.ts";

export const t = defineTexts({
  // Templates
  subjectTitle: { "zh-CN": "主体参考", "en-US": "Subject" },
  subjectPrompt: {
    "zh-CN": "短发女孩，黄色雨衣，温柔但坚定，清晰的人物设定图。",
    "en-US": "A girl with short hair in a yellow raincoat, gentle but determined, a clear character sheet.",
  },
  backgroundTitle: { "zh-CN": "场景背景", "en-US": "Background" },
  backgroundPrompt: {
    "zh-CN": "雨夜车站，湿润地面，暖色站灯，空镜头，无人物。",
    "en-US": "A station on a rainy night, wet ground, warm platform lights, an empty shot without people.",
  },
  framesTitle: { "zh-CN": "首尾帧参考", "en-US": "First and last frame" },
  framesPrompt: {
    "zh-CN": "女孩撑伞走向站台尽头，安静的雨夜，电影构图，镜头起始画面。",
    "en-US":
      "The girl walks with her umbrella to the end of the platform, a quiet rainy night, cinematic framing, the opening of the shot.",
  },

  // Sizes
  size: {
    "zh-CN": "目标 {width} × {height} · 按模型支持的尺寸生成",
    "en-US": "Aims at {width} × {height}, as the model supports it",
  },
  sizeLater: {
    "zh-CN": "{resolution} 图片 · 生成后显示实际像素尺寸",
    "en-US": "{resolution} image · its size in pixels is shown afterwards",
  },
  sizeUnsupported: { "zh-CN": "此模型暂不支持该尺寸", "en-US": "This model doesn't support this size" },
});
