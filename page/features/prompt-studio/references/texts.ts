/*
 * Holds the wording of the references in Chinese and English. Callers look a text up by its key
 * through `t` and hand in the values for the names in braces, so keys and names have to match the
 * calling code. The names of the roles form a table of their own, which is reached through
 * `referenceRoleLabel`.
 */
import type { ImageReferenceRole } from "../../../../shared/media/reference-limits.ts";
import { defineTexts } from "../../../texts/texts.ts";

/**
 * With 3 references and a limit of 8, `count` ends in "3 of 8 added". Both languages are filled
 * from the same values, so a name in braces needs the same spelling in each. The 3 MiB of
 * `tooLarge.text` is written out, not filled in, and has to be changed together with the limit on
 * the bytes.
 */
export const t = defineTexts({
  count: {
    "zh-CN": "PNG / JPG / WebP · 已添加 {count} / {max} 张",
    "en-US": "PNG / JPG / WebP · {count} of {max} added",
  },
  references: { "zh-CN": "参考图", "en-US": "References" },
  add: { "zh-CN": "添加参考图", "en-US": "Add references" },
  drop: { "zh-CN": "拖放、粘贴或选择，最多 {max} 张", "en-US": "Drop, paste or choose up to {max}" },
  preparing: { "zh-CN": "正在准备参考图…", "en-US": "Preparing the pictures…" },
  role: { "zh-CN": "参考图 {position}：{name} 的角色", "en-US": "Role of reference {position}: {name}" },
  remove: { "zh-CN": "移除参考图 {position}：{name}", "en-US": "Remove reference {position}: {name}" },
  overflow: {
    "zh-CN": "最多支持 {max} 张参考图，已忽略 {ignored} 张",
    "en-US": "A task takes up to {max} references. {ignored} left out.",
  },
  kinds: {
    "zh-CN": "参考图仅支持 PNG、JPG 或 WebP。",
    "en-US": "References can be PNG, JPG or WebP pictures only.",
  },
  unreadable: {
    "zh-CN": "参考图无法读取，请重新选择。",
    "en-US": "The picture can't be read. Please choose another one.",
  },
  failed: {
    "zh-CN": "{name}：参考图处理失败，请更换图片后重试。",
    "en-US": "{name} couldn't be processed. Please try another picture.",
  },
  "tooLarge.title": { "zh-CN": "参考图无法添加", "en-US": "Reference not added" },
  "tooLarge.text": {
    "zh-CN": "参考图需小于 3 MiB。请压缩图片或换一张后重试：",
    "en-US": "A reference must be smaller than 3 MiB. Compress the picture, or choose another one:",
  },
  "tooLarge.close": { "zh-CN": "知道了", "en-US": "OK" },
  characters: { "zh-CN": "角色库", "en-US": "Characters" },
  favorites: { "zh-CN": "我的收藏", "en-US": "My favorites" },
});

/**
 * The keys are the values that references carry as their role; a label can be reworded without
 * touching stored references.
 */
const roles = defineTexts<ImageReferenceRole>({
  subject: { "zh-CN": "主体", "en-US": "Subject" },
  background: { "zh-CN": "背景", "en-US": "Background" },
  style: { "zh-CN": "风格", "en-US": "Style" },
  composition: { "zh-CN": "构图", "en-US": "Composition" },
  color: { "zh-CN": "色彩", "en-US": "Color" },
  lighting: { "zh-CN": "光线", "en-US": "Lighting" },
  material: { "zh-CN": "材质", "en-US": "Material" },
  typography: { "zh-CN": "文字", "en-US": "Lettering" },
  other: { "zh-CN": "其他", "en-US": "Other" },
});

export const referenceRoleLabel = (role: ImageReferenceRole): string => roles(role);
