/*
 * Holds the fixed labels and short figures of the knowledge panel in both languages, while the
 * changing messages of its status line are kept in `status-texts.ts`. The views call `t` while
 * they draw and pass the values for names in braces, such as `count`.
 */
import { defineTexts } from "../../texts/texts.ts";

/**
 * Some entries are pieces of a longer line: `sourcesWithIssues` and `sourcesPromoted` begin with a
 * comma because they are worded to follow `sourcesReady`, as in "3 prepared, 2 to add, 1 to fix".
 * The comma differs between the languages, so it belongs in the text and not in the code that
 * joins the pieces. `ask` and `library` are also the values of the tabs, which look up their
 * labels by them.
 */
export const t = defineTexts({
  title: { "zh-CN": "我的知识库", "en-US": "My knowledge base" },
  subtitle: {
    "zh-CN": "在本地资料中查找答案与整理内容",
    "en-US": "Find answers in your local documents and keep them in order",
  },
  back: { "zh-CN": "返回", "en-US": "Back" },
  checkHealth: { "zh-CN": "资料体检", "en-US": "Check health" },
  checkingHealth: { "zh-CN": "体检中...", "en-US": "Checking..." },

  vaultStatus: { "zh-CN": "资料库状态", "en-US": "Library status" },
  waiting: { "zh-CN": "等待加载", "en-US": "Waiting to load" },
  reading: { "zh-CN": "正在读取资料...", "en-US": "Reading your documents..." },
  notRead: { "zh-CN": "尚未读取本地资料夹。", "en-US": "The local folder has not been read yet." },
  documents: { "zh-CN": "{count} 份资料", "en-US": "Documents: {count}" },
  noDocuments: { "zh-CN": "还没有资料", "en-US": "No documents yet" },
  readingUnknown: { "zh-CN": "阅读状态待刷新", "en-US": "Reading status unknown" },
  askable: { "zh-CN": "可提问", "en-US": "Ready" },
  clues: { "zh-CN": "语义搜索能力已读取 {count} 段线索", "en-US": "Semantic search has read {count} passages" },
  noClues: { "zh-CN": "语义搜索能力待建立", "en-US": "Semantic search is not set up yet" },
  sourcesUnknown: { "zh-CN": "外部资料尚未整理。", "en-US": "No imports have been read yet." },
  noSources: { "zh-CN": "还没有整理外部资料。", "en-US": "Nothing imported yet." },
  sourcesReady: {
    "zh-CN": "{ready} 份已整理，{promotable} 份可入库",
    "en-US": "{ready} prepared, {promotable} to add",
  },
  sourcesWithIssues: { "zh-CN": "，{count} 份需处理", "en-US": ", {count} to fix" },
  sourcesPromoted: { "zh-CN": "，{count} 份已入库", "en-US": ", {count} added" },
  openFolder: { "zh-CN": "打开资料夹", "en-US": "Open folder" },
  refresh: { "zh-CN": "刷新", "en-US": "Refresh" },

  tabs: { "zh-CN": "DOZ Ariz 工作区", "en-US": "DOZ Ariz workspace" },
  ask: { "zh-CN": "问知识库", "en-US": "Ask" },
  library: { "zh-CN": "全部资料", "en-US": "All documents" },

  tags: { "zh-CN": "资料标签", "en-US": "Tags" },
  unknownTime: { "zh-CN": "时间未知", "en-US": "Undated" },
});
