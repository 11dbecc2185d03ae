/*
 * Holds the wording of the image canvas in Chinese and English and exports it as one lookup, t.
 * Callers pass a key and, where the text has names in braces, an object with values under those
 * names: t("referenceCount", { count: 2 }) reads "References · 2" in English. Most entries are
 * labels, notes and questions on screen. The template titles and prompts are different:
 * templateNodes passes them on as the title and prompt of new nodes, so they become content that
 * the user edits and the canvas saves.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * A name in braces has to be the same in both languages and in the call. For size, pixelHint
 * spreads the pixels object, so its fields must be called width and height. The keys
 * reference_image and first_frame are spelled exactly like the roles of a shot's images, unlike
 * the camel case of the other keys. Some entries serve in more than one place: remove labels both
 * the button on the card and the confirmation, and promptOf is also thrown as an error when a node
 * that has left the draft status is saved without a description.
 */
export const t = defineTexts({
  title: { "zh-CN": "图片画布", "en-US": "Image canvas" },
  add: { "zh-CN": "添加图片", "en-US": "Add a picture" },
  overview: { "zh-CN": "创作总览", "en-US": "Overview" },
  save: { "zh-CN": "保存画布", "en-US": "Save" },
  saved: { "zh-CN": "已保存", "en-US": "Saved" },
  unsaved: { "zh-CN": "有未保存的修改", "en-US": "Unsaved changes" },
  working: { "zh-CN": "正在处理…", "en-US": "Working…" },
  offline: {
    "zh-CN": "暂时无法读取任务状态，编辑内容仍保留。正在重连…",
    "en-US": "The state of the tasks can't be read right now. Your edits are kept. Reconnecting…",
  },
  newNode: { "zh-CN": "图片 {number}", "en-US": "Picture {number}" },
  zoomIn: { "zh-CN": "放大", "en-US": "Zoom in" },
  zoomOut: { "zh-CN": "缩小", "en-US": "Zoom out" },
  fit: { "zh-CN": "适合窗口", "en-US": "Fit" },

  // A node
  name: { "zh-CN": "图片名称", "en-US": "Name of the picture" },
  remove: { "zh-CN": "移除图片", "en-US": "Remove the picture" },
  removeTitle: { "zh-CN": "移除“{name}”？", "en-US": "Remove “{name}”?" },
  removeText: {
    "zh-CN": "描述会从画布移除，已生成的图片仍保留在项目素材库。",
    "en-US": "Its description leaves the canvas. A finished picture stays among the project's assets.",
  },
  stop: { "zh-CN": "取消生成", "en-US": "Cancel" },
  prompt: { "zh-CN": "画面描述", "en-US": "Description" },
  promptHint: { "zh-CN": "描述想要的画面…", "en-US": "Describe the picture…" },
  empty: { "zh-CN": "描述后生成", "en-US": "Describe it, then generate" },
  model: { "zh-CN": "图片模型", "en-US": "Model" },
  ratio: { "zh-CN": "画面比例", "en-US": "Ratio" },
  resolution: { "zh-CN": "分辨率", "en-US": "Resolution" },
  references: { "zh-CN": "参考图片", "en-US": "References" },
  referenceCount: { "zh-CN": "参考图片 · {count}", "en-US": "References · {count}" },
  ofCanvas: { "zh-CN": "{name}（画布）", "en-US": "{name} (canvas)" },
  inspiration: { "zh-CN": "从灵感库选取", "en-US": "From the library" },
  generate: { "zh-CN": "生成图片", "en-US": "Generate" },
  generateAgain: { "zh-CN": "重新生成", "en-US": "Generate again" },
  promptMissing: { "zh-CN": "请先填写画面描述", "en-US": "Describe the picture first" },
  unconfirmed: {
    "zh-CN": "原任务的结果尚未确认，图片可能仍会送达。再次生成会先找回原任务，找回不另扣费。",
    "en-US":
      "It isn't known yet how the order ended, and its picture may still arrive. Generating again asks for it first, which costs nothing.",
  },
  startOver: { "zh-CN": "放弃原任务，重新生成", "en-US": "Give it up and order again" },
  startOverTitle: { "zh-CN": "放弃原任务并重新生成？", "en-US": "Give up the earlier order?" },
  startOverText: {
    "zh-CN": "原任务可能已经扣费，新的生成会另行计费。",
    "en-US": "It may have been charged. The new one is charged as well.",
  },
  promptOf: { "zh-CN": "请先填写“{name}”的画面描述", "en-US": "Describe “{name}” first" },

  // Confirmation
  confirmTitle: { "zh-CN": "确认生成 1 张图片", "en-US": "Generate 1 picture?" },
  confirmOrder: {
    "zh-CN": "{model} · {ratio} · {resolution}。预计费用 {price}",
    "en-US": "{model} · {ratio} · {resolution}. Price: {price}",
  },
  change: { "zh-CN": "返回修改", "en-US": "Back to editing" },
  confirm: { "zh-CN": "确认生成图片", "en-US": "Generate the picture" },

  // Using an image
  forShot: { "zh-CN": "用于镜头 {number}", "en-US": "For shot {number}" },
  image: { "zh-CN": "图片", "en-US": "Picture" },
  use: { "zh-CN": "用途", "en-US": "Use" },
  reference_image: { "zh-CN": "参考图", "en-US": "Reference" },
  first_frame: { "zh-CN": "首帧", "en-US": "First frame" },
  last_frame: { "zh-CN": "尾帧", "en-US": "Last frame" },
  apply: { "zh-CN": "使用图片", "en-US": "Use the picture" },
  shotGone: {
    "zh-CN": "目标镜头已不存在，请返回画布",
    "en-US": "The shot is no longer there. Go back to the canvas",
  },
  noImage: { "zh-CN": "请先选择一张已完成的图片", "en-US": "Choose a finished picture first" },
  replaceTitle: { "zh-CN": "替换当前镜头的{frame}？", "en-US": "Replace the shot's {frame}?" },
  replaceText: {
    "zh-CN": "原图片仍保留在项目素材库。",
    "en-US": "The earlier picture stays among the project's assets.",
  },
  replace: { "zh-CN": "替换{frame}", "en-US": "Replace {frame}" },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },

  // The empty board
  startTitle: { "zh-CN": "先准备三张视觉参考", "en-US": "Begin with three pictures" },
  startText: {
    "zh-CN": "创建主体、背景和首帧模板，修改描述后生成图片。尾帧可通过添加图片节点准备。",
    "en-US":
      "Create a subject, a background and a first frame, edit their descriptions and generate them. Add another picture for a last frame.",
  },
  startAction: { "zh-CN": "创建三个模板节点", "en-US": "Create three templates" },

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
