/*
 * Holds the Chinese and English wording for character details, for adding a character as a
 * reference, and for the filters and favourites. Callers pass a key and the values for its
 * placeholders to the exported function and get a sentence back. The messages about adding a
 * picture are picked through a table in use-character.ts that maps outcomes to these keys, so a
 * renamed key has to change there too.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * A name in braces must be the same in both languages and in the caller's values: with max 8,
 * "full" reads "最多支持 8 张参考图，请先移除一张。". The test of characters compares that sentence, "ready" and
 * "unreadable" word for word. The count of references is passed in, but the 3 MiB of "unusable" is
 * part of the wording and doesn't follow a changed limit. The English "casesGone" puts its number
 * last, so it reads the same for one case as for several.
 */
export const t = defineTexts({
  view: { "zh-CN": "查看{name}", "en-US": "Show {name}" },
  age: { "zh-CN": "{age} 岁", "en-US": "{age}" },
  close: { "zh-CN": "关闭角色详情", "en-US": "Close" },
  note: {
    "zh-CN": "选择后添加到当前任务的参考素材，可继续编辑后再生成。",
    "en-US": "The picture becomes a reference of the current task, which you can go on editing.",
  },
  useImage: { "zh-CN": "用于图片", "en-US": "Use in image" },
  useVideo: { "zh-CN": "用于视频", "en-US": "Use in video" },
  preparing: { "zh-CN": "正在准备角色参考图…", "en-US": "Preparing the character's picture…" },
  added: { "zh-CN": "已添加到当前任务。", "en-US": "Added to the current task." },
  refused: {
    "zh-CN": "未添加参考图。请查看提示后重试。",
    "en-US": "The reference wasn't added. See the notice and try again.",
  },
  unreadable: {
    "zh-CN": "角色参考图暂时无法读取，请重试。",
    "en-US": "The character's picture can't be read right now. Please try again.",
  },
  noTask: {
    "zh-CN": "请先选择可编辑的图片任务，再添加角色参考图。",
    "en-US": "Choose an image task that can be edited first, then add the character.",
  },
  full: {
    "zh-CN": "最多支持 {max} 张参考图，请先移除一张。",
    "en-US": "A task takes up to {max} references. Remove one first.",
  },
  unusable: {
    "zh-CN": "角色参考图无法使用，请重试；图片需小于 3 MiB。",
    "en-US": "The character's picture can't be used. Please try again; a reference must be smaller than 3 MiB.",
  },
  ready: {
    "zh-CN": "已添加角色参考图，可继续编辑后生成。",
    "en-US": "The character was added as a reference. Go on editing, then generate.",
  },

  gender: { "zh-CN": "性别", "en-US": "Gender" },
  ageRange: { "zh-CN": "年龄", "en-US": "Age" },
  occupation: { "zh-CN": "职业", "en-US": "Occupation" },
  any: { "zh-CN": "{filter}不限", "en-US": "{filter}: any" },
  years: { "zh-CN": "{from}–{to} 岁", "en-US": "{from} to {to}" },
  yearsUp: { "zh-CN": "{from} 岁以上", "en-US": "{from} and older" },
  noMatch: { "zh-CN": "没有符合条件的角色。", "en-US": "No character matches." },
  clear: { "zh-CN": "清除筛选", "en-US": "Clear the filters" },
  noFavorites: { "zh-CN": "还没有收藏", "en-US": "No favorites yet" },
  "noFavorites.text": {
    "zh-CN": "在灵感或角色的卡片上点心形，就会出现在这里。",
    "en-US": "Cases and characters that you mark with a heart appear here.",
  },
  noFavoriteMatch: { "zh-CN": "收藏中没有符合条件的内容。", "en-US": "None of your favorites match." },
  showImages: { "zh-CN": "去看图片灵感", "en-US": "Show the pictures" },
  favoritesReading: { "zh-CN": "正在读取账号收藏…", "en-US": "Loading your favorites…" },
  favoritesFailed: { "zh-CN": "账号收藏暂时无法读取。", "en-US": "Your favorites can't be loaded right now." },
  casesReading: { "zh-CN": "正在读取收藏的灵感…", "en-US": "Loading your favorite cases…" },
  casesFailed: { "zh-CN": "收藏的灵感暂时无法读取。", "en-US": "Your favorite cases can't be loaded right now." },
  casesGone: {
    "zh-CN": "{count} 条收藏的灵感已不在灵感库中。",
    "en-US": "Favorite cases that have left the library: {count}",
  },
  retry: { "zh-CN": "重新读取", "en-US": "Try again" },
});
