/*
 * Holds the words for a video draft in Chinese and English and turns them into the lookup t. They
 * cover the labels of the modes, the reasons why a draft doesn't suit its model or mode, and the
 * questions about references that a switch would remove. The code calls t with a key and, where
 * the text has names in braces, with an object of values for them. In this folder modeLabel and
 * modeUnavailableReason work that way, the second passing the label from the first into its own
 * sentence.
 */
import { defineTexts } from "../../../../texts/texts.ts";

/**
 * Because modeLabel joins "mode." and the mode to a key, a new video mode needs an entry here
 * under its exact name. Names in braces have to agree between both languages and with what the
 * caller passes: for tokenhub and extend, modeMissing reads "H3高速 doesn't offer “Extend”" in
 * English. The 64 MiB of totalTooLarge is written into both texts, so it has to be changed by hand
 * together with the limit.
 */
export const t = defineTexts({
  "mode.text": { "zh-CN": "文生视频", "en-US": "Text" },
  "mode.first-frame": { "zh-CN": "首帧", "en-US": "First frame" },
  "mode.first-last-frame": { "zh-CN": "首尾帧", "en-US": "Two frames" },
  "mode.reference": { "zh-CN": "参考素材", "en-US": "References" },
  "mode.edit": { "zh-CN": "编辑视频", "en-US": "Edit" },
  "mode.extend": { "zh-CN": "延长视频", "en-US": "Extend" },
  modeMissing: { "zh-CN": "{provider}不支持{mode}", "en-US": "{provider} doesn't offer “{mode}”" },

  unsupportedMode: {
    "zh-CN": "当前模型不支持所选生成方式。",
    "en-US": "The current model doesn't offer this way of generating.",
  },
  unsupportedResolution: {
    "zh-CN": "当前模型不支持所选分辨率。",
    "en-US": "The current model doesn't offer this resolution.",
  },
  unsupportedDuration: {
    "zh-CN": "当前模型不支持所选时长。",
    "en-US": "The current model doesn't offer this length.",
  },
  unsupportedRatio: {
    "zh-CN": "当前模型不支持所选画面比例。",
    "en-US": "The current model doesn't offer this aspect ratio.",
  },
  unreadableReference: {
    "zh-CN": "参考素材无法读取，请重新选择支持的本机文件。",
    "en-US": "The reference can't be read. Choose a supported file on this computer.",
  },
  emptyReference: {
    "zh-CN": "参考素材包含空文件，请重新选择。",
    "en-US": "One of the references is an empty file. Choose another.",
  },
  largeReference: {
    "zh-CN": "参考素材包含超过大小限制的文件。",
    "en-US": "One of the references is over the size limit.",
  },
  totalTooLarge: {
    "zh-CN": "参考素材总大小不能超过 64 MiB。",
    "en-US": "The references may be 64 MiB together at most.",
  },
  textWithReferences: {
    "zh-CN": "文生视频不能携带参考素材。",
    "en-US": "A video from text takes no references.",
  },
  needsReference: { "zh-CN": "请至少添加一个参考素材。", "en-US": "Add at least one reference." },
  needsPicture: { "zh-CN": "请添加图片或视频参考素材。", "en-US": "Add a picture or a video as reference." },
  needsFirstFrame: { "zh-CN": "请添加一张首帧图片。", "en-US": "Add a picture as the first frame." },
  needsBothFrames: {
    "zh-CN": "请添加首帧和尾帧图片。",
    "en-US": "Add pictures as the first and the last frame.",
  },
  editNeedsSource: {
    "zh-CN": "编辑视频模式需要且只能使用 1 段源视频。",
    "en-US": "Editing takes exactly one source video.",
  },
  editWithFrames: {
    "zh-CN": "编辑视频模式不能使用首帧或尾帧图片。",
    "en-US": "Editing takes no first or last frame.",
  },
  editOneSource: {
    "zh-CN": "编辑视频模式只能使用 1 段源视频。",
    "en-US": "Editing takes only one source video.",
  },
  editAdaptive: {
    "zh-CN": "编辑视频模式必须使用自适应比例。",
    "en-US": "Editing keeps the aspect ratio of the source.",
  },
  editKeepsDuration: {
    "zh-CN": "编辑视频模式必须继承源视频时长。",
    "en-US": "Editing keeps the length of the source.",
  },
  extendNeedsSource: {
    "zh-CN": "延长视频模式需要且只能使用 1 段源视频。",
    "en-US": "Extending takes exactly one source video.",
  },
  extendAdaptive: {
    "zh-CN": "延长视频模式必须使用自适应比例。",
    "en-US": "Extending keeps the aspect ratio of the source.",
  },
  tooManyReferences: {
    "zh-CN": "参考素材超出当前模型支持的角色或数量上限。",
    "en-US": "The current model doesn't take these references, or not so many.",
  },

  discards: { "zh-CN": "移除参考素材", "en-US": "Remove references" },
  modeDiscards: {
    "zh-CN": "切换生成方式会移除不支持的参考素材，是否继续？",
    "en-US": "This removes the references that the new way doesn't take. Continue?",
  },
  modelDiscards: {
    "zh-CN": "切换模型会移除不支持的参考素材，是否继续？",
    "en-US": "This removes the references that the new model doesn't take. Continue?",
  },
  keep: { "zh-CN": "取消", "en-US": "Cancel" },
  continue: { "zh-CN": "继续", "en-US": "Continue" },
});
