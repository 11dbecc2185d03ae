/*
 * Supplies the wording of the quick screens in Chinese and English through one lookup function,
 * which takes a key and the values for its placeholders.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * A placeholder must be spelled alike in both languages and at the call: "delete.title" gets its
 * {title} from confirmDeletion in render-quick.ts.
 */
export const t = defineTexts({
  "hint.close": { "zh-CN": "关闭提示", "en-US": "Dismiss hint" },
  "hint.role": { "zh-CN": "选一个角色，也可以直接开始", "en-US": "Choose a character, or just begin" },
  "hint.confirm": { "zh-CN": "满意后确认生成", "en-US": "Confirm once you like the shots" },
  "hint.continuation": {
    "zh-CN": "用这些角色继续下一集",
    "en-US": "Go on with these characters",
  },

  notJoinable: { "zh-CN": "成片合成服务尚未连接", "en-US": "This film can't be joined right now" },
  pictureType: { "zh-CN": "请选择 PNG、JPG 或 WebP 图片", "en-US": "Choose a PNG, JPG or WebP picture" },
  film: { "zh-CN": "短剧", "en-US": "Film" },
  "delete.title": { "zh-CN": "删除项目「{title}」？", "en-US": "Delete “{title}”?" },
  "delete.text": {
    "zh-CN": "项目中的剧集、镜头和创作记录将被移除；素材库与已导出文件保留。",
    "en-US": "Its episodes, shots and records will be removed. Your library and exported files are kept.",
  },
  "delete.episodes": { "zh-CN": "剧集", "en-US": "Episodes" },
  "delete.shots": { "zh-CN": "镜头", "en-US": "Shots" },
});
