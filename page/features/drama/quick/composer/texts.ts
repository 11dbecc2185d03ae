/*
 * Holds the wording of the quick composer, its dialogs and its film list in Chinese and English,
 * and gives it out through t. Callers pass a key and the values for the names in braces:
 * "use.count" with a count of 9 reads "Use references · 9". Some keys are made from data: each
 * ratio is its own key, and a material kind is used both alone and after "own.". A new ratio or
 * kind therefore needs its entry here.
 */
import { defineTexts } from "../../../../texts/texts.ts";

/**
 * Some numbers are fixed in the wording and must follow the constants of the draft: the 3 in
 * "duration" is QUICK_SHOT_COUNT, and the 9 in "limit", "full" and "full.uploaded" is
 * MAX_QUICK_REFERENCES. The browser tests find buttons and notices by the Chinese texts, so a
 * change there has to be made in the tests too. "example.brief" is more than a label: it is
 * written into the draft as the story, and stays in the language it was taken in.
 */
export const t = defineTexts({
  revision: { "zh-CN": "第 {revision} 版设定", "en-US": "Settings, version {revision}" },
  title: { "zh-CN": "你想拍什么？", "en-US": "What film do you have in mind?" },
  brief: { "zh-CN": "故事想法", "en-US": "Idea of the story" },
  "brief.hint": {
    "zh-CN": "写下一句话的故事。比如：一位警长从空荡的医院醒来，决定出去寻找家人。",
    "en-US":
      "Write a story in one sentence. For example: A sheriff wakes in an empty hospital and sets out to find his family.",
  },
  example: { "zh-CN": "医院苏醒", "en-US": "Waking in a hospital" },
  "example.brief": {
    "zh-CN": "一位警长从空荡的医院醒来，决定出去寻找家人。",
    "en-US": "A sheriff wakes in an empty hospital and sets out to find his family.",
  },
  ratio: { "zh-CN": "画面比例", "en-US": "Ratio" },
  "9:16": { "zh-CN": "竖屏 9:16", "en-US": "Portrait 9:16" },
  "16:9": { "zh-CN": "横屏 16:9", "en-US": "Landscape 16:9" },
  "1:1": { "zh-CN": "方形 1:1", "en-US": "Square 1:1" },
  length: { "zh-CN": "{seconds} 秒 · {model}", "en-US": "{seconds} s · {model}" },
  more: { "zh-CN": "更多设置", "en-US": "More settings" },
  begin: { "zh-CN": "开始制作", "en-US": "Make the film" },
  saved: { "zh-CN": "草稿已保存", "en-US": "Draft saved" },

  character: { "zh-CN": "角色", "en-US": "Characters" },
  scene: { "zh-CN": "场景", "en-US": "Scenes" },
  remove: { "zh-CN": "移除 {name}", "en-US": "Remove {name}" },

  settings: { "zh-CN": "成片设置", "en-US": "Film settings" },
  duration: { "zh-CN": "{seconds} 秒 · 3 × {each} 秒", "en-US": "{seconds} s · 3 × {each} s" },
  done: { "zh-CN": "完成", "en-US": "Done" },

  films: { "zh-CN": "我的短剧", "en-US": "My films" },
  "films.all": { "zh-CN": "查看全部", "en-US": "Show all" },
  "films.none": { "zh-CN": "你的作品会保存在这里", "en-US": "Your films will be kept here" },
  seconds: { "zh-CN": "{seconds} 秒", "en-US": "{seconds} s" },
  draft: { "zh-CN": "草稿", "en-US": "Draft" },
  untitled: { "zh-CN": "未命名短剧", "en-US": "Untitled film" },
  close: { "zh-CN": "关闭", "en-US": "Close" },

  library: { "zh-CN": "我的素材库", "en-US": "My references" },
  "library.close": { "zh-CN": "关闭素材库", "en-US": "Close references" },
  search: { "zh-CN": "搜索素材", "en-US": "Search references" },
  limit: { "zh-CN": "可多选 · 最多 9 张参考图", "en-US": "Choose up to 9 pictures" },
  builtin: { "zh-CN": "示例角色 · 可直接选用", "en-US": "Example characters, ready to use" },
  "own.character": { "zh-CN": "我的角色", "en-US": "My characters" },
  "own.scene": { "zh-CN": "我的场景", "en-US": "My scenes" },
  noMatch: {
    "zh-CN": "还没有匹配素材，可以从灵感库生成或上传图片。",
    "en-US": "Nothing matches yet. Make a picture from an idea, or upload one.",
  },
  loading: { "zh-CN": "正在加载…", "en-US": "Loading…" },
  noPreview: { "zh-CN": "预览暂不可用", "en-US": "No preview" },
  full: { "zh-CN": "最多选择 9 张参考图，请先取消一项。", "en-US": "9 pictures are the most. Take one out first." },
  "full.uploaded": {
    "zh-CN": "图片已入库；最多引用 9 张，请先取消一项再选择。",
    "en-US": "The picture is in your library. Take one of the 9 out to use it.",
  },
  inspiration: { "zh-CN": "从灵感库生成", "en-US": "Make one from an idea" },
  upload: { "zh-CN": "上传图片", "en-US": "Upload a picture" },
  summary: {
    "zh-CN": "已选 {characters} 个角色 · {scenes} 个场景",
    "en-US": "Chosen characters: {characters}, scenes: {scenes}",
  },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },
  use: { "zh-CN": "使用素材", "en-US": "Use references" },
  "use.count": { "zh-CN": "使用素材 · {count}", "en-US": "Use references · {count}" },
});
