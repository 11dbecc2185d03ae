/*
 * Holds the wording of the memory cards in Chinese and English and offers it as `t`, which callers
 * ask by key, with values for the placeholders in braces where a text has them. The keys and
 * placeholder names tie it to the callers: the reader panel, for one, asks for `updated` with a
 * `date` and for `summary` with a `title`.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * Both languages of an entry need the same placeholder names, since a caller passes one set of
 * values, but the order is free: `severalSources` starts with the count in English and with the
 * name in Chinese. `localVault` serves the reader panel both as a source without a name and as the
 * start of a location, so its wording must fit both.
 */
export const t = defineTexts({
  title: { "zh-CN": "记忆卡片", "en-US": "Memory cards" },
  deck: { "zh-CN": "记忆卡片阵列", "en-US": "Deck of memory cards" },
  empty: { "zh-CN": "资料准备好后会在这里显示。", "en-US": "Your documents appear here once they are ready." },
  count: { "zh-CN": "{count} 条", "en-US": "{count} shown" },
  pause: { "zh-CN": "暂停播放", "en-US": "Pause" },
  resume: { "zh-CN": "继续播放", "en-US": "Resume" },
  viewCard: { "zh-CN": "查看记忆卡片：{title}", "en-US": "View memory card: {title}" },

  dayFilter: { "zh-CN": "日期筛选", "en-US": "Filter by day" },
  kindFilter: { "zh-CN": "种类筛选", "en-US": "Filter by kind" },
  filterChoice: { "zh-CN": "{name}：{label}，{count} 条", "en-US": "{name}: {label}, {count} shown" },
  allDays: { "zh-CN": "全部日期", "en-US": "All days" },
  unknownDay: { "zh-CN": "时间未知", "en-US": "Undated" },
  allKinds: { "zh-CN": "全部记忆", "en-US": "All memories" },
  unmarked: { "zh-CN": "普通资料", "en-US": "Other documents" },

  markers: { "zh-CN": "关联状态", "en-US": "Linked to" },
  feishu: { "zh-CN": "飞书文档", "en-US": "Feishu document" },
  wecom: { "zh-CN": "企业微信", "en-US": "WeCom" },
  meeting: { "zh-CN": "会议纪要", "en-US": "Meeting notes" },
  file: { "zh-CN": "导入文件", "en-US": "Imported file" },
  profile: { "zh-CN": "个人资料", "en-US": "Profile" },
  project: { "zh-CN": "项目", "en-US": "Project" },
  decision: { "zh-CN": "决定", "en-US": "Decision" },
  creation: { "zh-CN": "创作记录", "en-US": "Creation record" },

  noArticle: { "zh-CN": "暂时没有资料", "en-US": "No documents yet" },
  importFirst: {
    "zh-CN": "先导入资料，再回来查看记忆卡片。",
    "en-US": "Import documents, then come back to browse their cards.",
  },
  updated: { "zh-CN": "{date} 更新", "en-US": "Updated {date}" },
  summary: {
    "zh-CN": "「{title}」已在知识库中，提问时会作为依据被引用。",
    "en-US": "“{title}” is in your knowledge base, and answers can cite it.",
  },
  source: { "zh-CN": "来源", "en-US": "Source" },
  severalSources: { "zh-CN": "{first} 等 {count} 个来源", "en-US": "{count} sources, among them {first}" },
  location: { "zh-CN": "位置", "en-US": "Location" },
  localVault: { "zh-CN": "本地资料库", "en-US": "Local library" },
  nothingChosen: { "zh-CN": "尚未选择", "en-US": "Nothing selected" },
  untagged: { "zh-CN": "未标记", "en-US": "Untagged" },
  openOriginal: { "zh-CN": "打开原文", "en-US": "Open original" },
});
