/*
 * Holds the words of the dialog that uploads assets, each in Chinese and English, and exports them
 * as one lookup, `t`. They follow a run from choosing files through naming and saving to the
 * outcome, which differs by whether the assets also went into a project. Braces mark places for
 * values.
 */
import { defineTexts } from "../../../../texts/texts.ts";

/**
 * A placeholder such as `{count}` or `{position}` has to be spelled alike in both languages, as
 * one set of values serves both. The English `partly` ends in a space and the Chinese doesn't, so
 * that another sentence can follow either directly.
 */
export const t = defineTexts({
  title: { "zh-CN": "上传素材", "en-US": "Upload assets" },
  close: { "zh-CN": "关闭", "en-US": "Close" },
  pick: { "zh-CN": "选择图片或视频", "en-US": "Choose pictures or videos" },
  "pick.hint": { "zh-CN": "PNG、JPG、WebP、MP4 或 MOV，可多选", "en-US": "PNG, JPG, WebP, MP4 or MOV, also several" },
  "pick.noService": { "zh-CN": "文件选择暂不可用，请重试。", "en-US": "Files can't be chosen right now. Try again." },
  picked: { "zh-CN": "已选择 {count} 个文件 · 重新选择", "en-US": "{count} chosen · Choose again" },
  "picked.label": {
    "zh-CN": "已选择 {count} 个文件，重新选择文件",
    "en-US": "{count} files chosen. Choose other files",
  },
  name: { "zh-CN": "名称", "en-US": "Name" },
  "name.hint": { "zh-CN": "不填则使用文件名", "en-US": "The file's name, if left empty" },
  kind: { "zh-CN": "类型", "en-US": "Kind" },
  save: { "zh-CN": "保存到素材库", "en-US": "Save to library" },
  "save.inProject": { "zh-CN": "保存并加入项目", "en-US": "Save and add to project" },
  saving: { "zh-CN": "正在保存 {position} / {count}…", "en-US": "Saving {position} of {count}…" },

  none: { "zh-CN": "请先选择文件。", "en-US": "Choose a file first." },
  noService: { "zh-CN": "素材服务尚未连接，请重试。", "en-US": "Assets can't be saved right now. Try again." },
  unsupported: {
    "zh-CN": "暂不支持该素材格式，请选择图片或视频。",
    "en-US": "This format isn't supported. Choose a picture or a video.",
  },
  notAttached: {
    "zh-CN": "素材已保存，但项目服务尚未连接。请在素材卡片上添加到项目。",
    "en-US": "The asset is saved, but couldn't be added to the project. Add it on its card.",
  },
  partly: { "zh-CN": "已保存 {count} 个素材。", "en-US": "Saved: {count}. " },
  saved: { "zh-CN": "已保存 {count} 个素材。", "en-US": "Saved: {count}." },
  savedInProject: {
    "zh-CN": "已保存 {count} 个素材并加入当前项目，可返回分镜继续制作。",
    "en-US": "Saved and added to the project: {count}. You can go back to the shots.",
  },
});
