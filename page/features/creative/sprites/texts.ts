/*
 * Holds the wording of the sprite panel in Chinese and English, each entry under one key with a
 * zh-CN and an en-US text. The panel's state passes keys and values around instead of finished
 * sentences: Sprites keeps a function that calls t at each render, so a message already on show
 * can follow a change of language. A text with a name in braces expects a value of that name along
 * with the key. TextKey is taken from t itself, so the list of keys isn't written out a second
 * time.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * The names in braces have to be the same in both languages and in the code that passes the
 * values: previewLoaded holds {name} and Sprites says it with a name, while previewFailed,
 * loadFailed and referenceFailed take a reason. The five picture formats are spelled out in
 * notPicture and again in notSheet, so a change to them touches four sentences. noneCompleted and
 * withoutPictures tell two outcomes apart: nothing was generated, or the work ended without a
 * picture to show.
 */
export const t = defineTexts({
  title: { "zh-CN": "Revuro Revazer", "en-US": "Revuro Revazer" },
  subtitle: {
    "zh-CN": "上传角色参考图，生成精灵序列帧和可预览的动作循环。",
    "en-US": "Turn a picture of a character into an animated sprite",
  },
  reset: { "zh-CN": "重新开始", "en-US": "Start over" },
  back: { "zh-CN": "返回目录", "en-US": "Back to catalog" },

  reference: { "zh-CN": "角色参考图", "en-US": "Character" },
  pick: { "zh-CN": "选择参考图", "en-US": "Choose a reference" },
  dropHere: { "zh-CN": "拖入角色参考图", "en-US": "Drop a picture of the character" },
  dropHint: {
    "zh-CN": "全身清晰、单主体更稳定；跳跃/奔跑需要完整肢体。",
    "en-US": "One character, the whole body in sight. Jumps and runs need all limbs.",
  },
  actions: { "zh-CN": "动作", "en-US": "Movement" },
  battle: { "zh-CN": "战斗组合", "en-US": "Fight" },
  movement: { "zh-CN": "移动组合", "en-US": "Move" },
  all: { "zh-CN": "全选", "en-US": "All" },
  clear: { "zh-CN": "清空", "en-US": "None" },
  customPrompt: { "zh-CN": "自定义动作提示词", "en-US": "Describe your own movement" },
  customHint: { "zh-CN": "选择“自定义”动作时填写", "en-US": "For the movement “Custom”" },
  size: { "zh-CN": "尺寸", "en-US": "Size" },
  generate: { "zh-CN": "生成精灵图", "en-US": "Generate the sheet" },
  cost: {
    "zh-CN": "一次生成一张图，费用以当前模型服务的账单为准。",
    "en-US": "One picture, billed by the model service in use.",
  },

  needReference: { "zh-CN": "请先选择角色参考图。", "en-US": "Choose a picture of the character first." },
  needAction: { "zh-CN": "请至少选择一个动作。", "en-US": "Choose a movement." },
  needPrompt: {
    "zh-CN": "选择“自定义”动作时需要填写提示词。",
    "en-US": "Describe the movement that you want.",
  },
  running: { "zh-CN": "正在生成 {count} 张精灵图...", "en-US": "Generating {count} sprite sheet..." },
  completed: { "zh-CN": "已生成 {count} 张精灵图。", "en-US": "Generated {count} sprite sheet." },
  noneCompleted: { "zh-CN": "精灵图没有生成成功。", "en-US": "The sprite sheet wasn't generated." },
  withoutPictures: {
    "zh-CN": "已完成，但没有返回可预览图片。",
    "en-US": "Done, but no picture came back.",
  },
  runFailed: { "zh-CN": "生成失败：{reason}", "en-US": "Generation failed: {reason}" },
  unknownReason: { "zh-CN": "未知错误", "en-US": "unknown error" },
  notPicture: {
    "zh-CN": "请选择 PNG、JPG、WebP、GIF 或 BMP 图片。",
    "en-US": "Choose a PNG, JPG, WebP, GIF or BMP picture.",
  },
  referenceFailed: { "zh-CN": "读取参考图失败：{reason}", "en-US": "The reference can't be read: {reason}" },

  galleryEmpty: { "zh-CN": "生成结果会显示在这里。", "en-US": "What you generate is shown here." },
  tileRunning: { "zh-CN": "正在生成 {name}", "en-US": "Generating {name}" },
  tileRunningUnnamed: { "zh-CN": "正在生成精灵图", "en-US": "Generating the sprite sheet" },
  tileNote: {
    "zh-CN": "正在保持角色一致性并生成 4x4 动作帧，请保持窗口打开。",
    "en-US": "Drawing 4 × 4 frames of the same character. Keep the window open.",
  },
  tileFailed: { "zh-CN": "生成失败：{reason}", "en-US": "Failed: {reason}" },
  preview: { "zh-CN": "预览", "en-US": "Preview" },
  sheet: { "zh-CN": "精灵图", "en-US": "sprite sheet" },

  previewEmpty: { "zh-CN": "预览区：可拖入已有精灵图", "en-US": "Preview: drop any sprite sheet here" },
  dropSheet: { "zh-CN": "拖入已有精灵图到这里预览", "en-US": "Drop a sprite sheet here to play it" },
  notSheet: {
    "zh-CN": "请拖入 PNG、JPG、WebP、GIF 或 BMP 精灵图。",
    "en-US": "Drop a sprite sheet as PNG, JPG, WebP, GIF or BMP.",
  },
  previewFailed: { "zh-CN": "预览失败：{reason}", "en-US": "The preview failed: {reason}" },
  previewLoaded: { "zh-CN": "已载入预览：{name}。", "en-US": "Loaded {name}." },
  loadFailed: { "zh-CN": "载入预览失败：{reason}", "en-US": "The sheet can't be loaded: {reason}" },
  play: { "zh-CN": "播放", "en-US": "Play" },
  pause: { "zh-CN": "暂停", "en-US": "Pause" },
  speed: { "zh-CN": "速度", "en-US": "Speed" },
  background: { "zh-CN": "背景", "en-US": "Background" },
  checker: { "zh-CN": "棋盘格", "en-US": "Checkerboard" },
  transparent: { "zh-CN": "透明", "en-US": "Transparent" },
  light: { "zh-CN": "浅色", "en-US": "Light" },
  frames: { "zh-CN": "播放的帧", "en-US": "Frames that play" },
  downloadSheet: { "zh-CN": "整张 PNG", "en-US": "Whole sheet" },
  downloadStrip: { "zh-CN": "横条 PNG", "en-US": "Strip" },
  downloadGif: { "zh-CN": "GIF", "en-US": "GIF" },
  gifDone: { "zh-CN": "已导出 {count} 帧 GIF。", "en-US": "Exported a GIF of {count} frames." },
  exportFailed: { "zh-CN": "导出失败：{reason}", "en-US": "The export failed: {reason}" },
  downloadFailed: { "zh-CN": "下载失败：{reason}", "en-US": "The download failed: {reason}" },
});

/**
 * The type of the first argument of t, so it follows the entries above by itself. say and fail in
 * Sprites take it and can hand the key on to t without a cast.
 */
export type TextKey = Parameters<typeof t>[0];
