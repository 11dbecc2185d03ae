/*
 * Holds the words for the results area in Chinese and English and gives them out through one
 * function, t. The gallery, the actions, saving and the use as a reference all call it with a key
 * and, where a text has a gap, with the values to fill in. The texts for adding to a library come
 * in pairs, according to whether the picture was held before or has just been added, and whether
 * it reached the drama that asked for it.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * A gap such as {id} or {library} must have the same name in both languages, as callers fill it by
 * name: "Saved {name}" with "One.PNG" reads "Saved One.PNG". Some keys never appear in a direct
 * call: the gallery passes a result's status, and the retry button passes "newTask" or
 * "regenerate", so renaming one of these means changing those values too. The limit of 9 drama
 * images is written out in the texts, unlike {max}, and has to be changed here by hand. The page
 * tests compare several Chinese texts word for word.
 */
export const t = defineTexts({
  current: { "zh-CN": "本次结果", "en-US": "Results" },
  history: { "zh-CN": "历史记录", "en-US": "History" },
  results: { "zh-CN": "生成结果", "en-US": "Generated images" },
  empty: { "zh-CN": "结果会显示在这里。", "en-US": "Results appear here." },
  emptyHint: {
    "zh-CN": "写下第一个 Prompt，或从灵感库挑一个开始。",
    "en-US": "Write a first prompt, or begin with one from the library.",
  },

  queued: { "zh-CN": "排队中", "en-US": "Queued" },
  generating: { "zh-CN": "生成中", "en-US": "Generating" },
  preview: { "zh-CN": "预览图片", "en-US": "Preview the image" },
  unreadable: {
    "zh-CN": "无法读取这张图片，文件可能已被移动或删除。",
    "en-US": "This image can't be read. The file may have been moved or deleted.",
  },
  requestNumber: { "zh-CN": "Velmora 请求编号：{id}", "en-US": "Velmora request: {id}" },
  taskNumber: { "zh-CN": "Velmora 任务编号：{id}", "en-US": "Velmora task: {id}" },
  supportNumber: { "zh-CN": "任务编号：{id}", "en-US": "Task number: {id}" },

  save: { "zh-CN": "保存副本", "en-US": "Save a copy" },
  saveUnavailable: {
    "zh-CN": "图片保存暂不可用，请重试。",
    "en-US": "Saving images isn't available right now. Please try again.",
  },
  saveCancelled: { "zh-CN": "已取消保存。", "en-US": "Nothing was saved." },
  saveFailed: { "zh-CN": "图片保存失败，请重试。", "en-US": "Couldn't save the image. Please try again." },
  saved: { "zh-CN": "已保存 {name}", "en-US": "Saved {name}" },
  reveal: { "zh-CN": "在文件夹中显示", "en-US": "Show in folder" },

  useAsReference: { "zh-CN": "用作参考图", "en-US": "Use as a reference" },
  usedAsReference: { "zh-CN": "已用作参考图。", "en-US": "Added as a reference." },
  referencesFull: {
    "zh-CN": "已用作参考图（已达 {max} 张上限）。",
    "en-US": "This task already has its {max} references.",
  },

  regenerate: { "zh-CN": "重新生成", "en-US": "Generate again" },
  fetch: { "zh-CN": "找回图片", "en-US": "Fetch the image" },
  notFetched: {
    "zh-CN": "暂时还取不回这张图片，请稍后再试，不会再次扣费。",
    "en-US": "The image can't be fetched yet. Try again later. It won't be charged again.",
  },
  newTask: { "zh-CN": "新建任务", "en-US": "New task" },
  newTaskHint: {
    "zh-CN": "将创建新的任务，可能再次扣费；请在确认框核对费用。",
    "en-US": "This makes a new task, which may be charged again. Check the price before you confirm.",
  },

  ingest: { "zh-CN": "一键入库", "en-US": "Add to a library" },
  ingested: { "zh-CN": "已入库", "en-US": "In a library" },
  ingesting: { "zh-CN": "入库中…", "en-US": "Adding…" },
  chooseLibrary: { "zh-CN": "选择素材库", "en-US": "Choose a library" },
  character: { "zh-CN": "角色库", "en-US": "Characters" },
  scene: { "zh-CN": "场景库", "en-US": "Scenes" },
  heldAndReturn: { "zh-CN": "已入库，返回应用", "en-US": "Already added: use it in the drama" },
  held: { "zh-CN": "已加入{library}", "en-US": "Already in {library}" },
  addAndReturn: { "zh-CN": "入库并用于当前短剧", "en-US": "Add and use in the drama" },
  add: { "zh-CN": "加入{library}", "en-US": "Add to {library}" },
  noAssets: {
    "zh-CN": "素材服务尚未连接，请重试。",
    "en-US": "The asset libraries aren't connected. Please try again.",
  },
  returned: { "zh-CN": "已将{library}用于当前短剧。", "en-US": "Now used in the drama, from {library}." },
  notReturned: {
    "zh-CN": "已入{library}。请返回短剧选择素材，最多引用 9 张。",
    "en-US": "It is in {library}. Choose it in the drama, which takes up to 9 images.",
  },
  addedAndReturned: {
    "zh-CN": "已加入{library}并用于当前短剧。",
    "en-US": "Added to {library} and used in the drama.",
  },
  addedNotReturned: {
    "zh-CN": "已加入{library}。请返回短剧选择素材，最多引用 9 张。",
    "en-US": "Added to {library}. Choose it in the drama, which takes up to 9 images.",
  },
  added: {
    "zh-CN": "已加入{library}，可在短剧制作中复用。",
    "en-US": "Added to {library}, for use in your dramas.",
  },
  ingestFailed: {
    "zh-CN": "入库失败，请确认图片仍在本地后重试。",
    "en-US": "Couldn't add it. Check that the image is still on this computer, then try again.",
  },
});
