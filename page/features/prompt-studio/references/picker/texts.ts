/*
 * Holds the wording of the reference dialog in Chinese and English and hands it out by key through
 * t(). Some keys are not written out where they are used: the dialog passes a tab's value,
 * "characters" or "favorites", straight to t(), and builds others from a kind and an ending, as in
 * "noFavorites" and ".action". Renaming a key therefore takes a look at those places too. One
 * text, favoriteImage, also serves as the description of each favourite picture, and so takes part
 * in the search.
 */
import { defineTexts } from "../../../../texts/texts.ts";

/**
 * The {title} in "choose" and "chosen" is filled by the caller, so a title "Mia" gives "Choose
 * Mia"; it has to stay in both languages. "refused" answers an addition that resolved to false and
 * points to a notice outside these texts, while "failed" answers one that rejected. "preparing"
 * stands in the status line while "adding" stands on the button.
 */
export const t = defineTexts({
  title: { "zh-CN": "添加参考图", "en-US": "Add a reference" },
  lead: {
    "zh-CN": "从角色库或收藏中选择一张图片，添加后可继续编辑。",
    "en-US": "Choose a picture from the characters or your favorites. You can go on editing afterwards.",
  },
  close: { "zh-CN": "关闭参考图选择", "en-US": "Close" },
  sources: { "zh-CN": "参考图来源", "en-US": "Source of the reference" },
  characters: { "zh-CN": "角色库", "en-US": "Characters" },
  favorites: { "zh-CN": "我的收藏", "en-US": "My favorites" },
  search: { "zh-CN": "搜索参考图", "en-US": "Search the references" },
  "search.hint": { "zh-CN": "搜索名称或描述", "en-US": "Name or description" },
  favoriteImage: { "zh-CN": "收藏图片", "en-US": "Favorite picture" },
  "note.video": {
    "zh-CN": "图片仅用作普通参考图；Seedance 人物身份功能尚未接入。",
    "en-US": "The picture serves as a plain reference. Seedance's character identities are not supported yet.",
  },
  "note.favorites": {
    "zh-CN": "仅显示可添加的图片和角色，视频收藏暂不支持。",
    "en-US": "Only pictures and characters are shown: a favorite video can't be a reference.",
  },
  "note.characters": {
    "zh-CN": "角色图片作为普通参考图使用，添加后可继续调整。",
    "en-US": "A character's picture serves as a plain reference, which you can adjust afterwards.",
  },
  choose: { "zh-CN": "选择{title}", "en-US": "Choose {title}" },
  more: { "zh-CN": "加载更多", "en-US": "Show more" },
  none: { "zh-CN": "选择一张参考图", "en-US": "Choose a picture" },
  chosen: { "zh-CN": "已选择：{title}", "en-US": "Chosen: {title}" },
  add: { "zh-CN": "添加参考图", "en-US": "Add reference" },
  adding: { "zh-CN": "正在添加…", "en-US": "Adding…" },
  preparing: { "zh-CN": "正在准备参考图…", "en-US": "Preparing the picture…" },
  refused: {
    "zh-CN": "未添加参考图，请查看提示后重试。",
    "en-US": "The reference wasn't added. See the notice and try again.",
  },
  failed: {
    "zh-CN": "参考图暂时无法读取，请重试。",
    "en-US": "The picture can't be read right now. Please try again.",
  },
  "favorites.loading": { "zh-CN": "正在读取收藏图片…", "en-US": "Loading your favorite pictures…" },
  "favorites.failed": { "zh-CN": "收藏图片暂时无法读取", "en-US": "Your favorite pictures can't be loaded right now" },
  retry: { "zh-CN": "重新读取", "en-US": "Try again" },
  "noMatch.title": { "zh-CN": "没有找到匹配的参考图", "en-US": "No picture matches" },
  "noMatch.text": { "zh-CN": "换个关键词，或清除搜索后再选。", "en-US": "Try another word, or clear the search." },
  "noMatch.action": { "zh-CN": "清除搜索", "en-US": "Clear the search" },
  "noFavorites.title": { "zh-CN": "还没有可用的收藏图片", "en-US": "No favorites to use yet" },
  "noFavorites.text": {
    "zh-CN": "先去角色库挑选角色；收藏图片后，也可以在这里找到。",
    "en-US": "Choose a character instead. Pictures that you mark as favorites appear here too.",
  },
  "noFavorites.action": { "zh-CN": "去角色库", "en-US": "Show the characters" },
  "noCharacters.title": { "zh-CN": "角色库暂时没有可用角色", "en-US": "No characters are available right now" },
  "noCharacters.text": {
    "zh-CN": "稍后重新打开角色库，或从我的收藏中选择图片。",
    "en-US": "Come back later, or choose a picture from your favorites.",
  },
  "noCharacters.action": { "zh-CN": "查看我的收藏", "en-US": "Show my favorites" },
});
