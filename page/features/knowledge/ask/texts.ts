/*
 * Holds the wording of the ask column in Chinese and English, as two tables built by defineTexts.
 * Each entry pairs a "zh-CN" text with an "en-US" one, and names in braces are filled from the
 * values passed with the key. The first table serves the column, the answer card, the template
 * guide and the recent records. The second serves the health report, which imports it under the
 * name t, so the same call there reads a different table. The notes on how a search went are kept
 * apart, in answer-notes.ts.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * Some keys are put together at the call, so a search for the full name won't find their use: the
 * guide adds "Text" to profile, projects and decisions, and "Status" to prepare, read, approve and
 * reuse. Rename both entries of such a pair together, along with the list that names them. The
 * suggested questions serve as button label and as the question put in the field, so they must
 * read as something a user would ask. prepareStatus names 3 files, matching the three templates
 * listed in starter-templates.ts.
 */
export const t = defineTexts({
  column: { "zh-CN": "整库提问", "en-US": "Ask the whole library" },
  question: { "zh-CN": "你的问题", "en-US": "Your question" },
  placeholder: {
    "zh-CN": "例如：下次评审前要准备哪些材料？",
    "en-US": "What do I need to prepare?",
  },
  search: { "zh-CN": "查找答案", "en-US": "Find answer" },
  hint: {
    "zh-CN": "试着问一个和你身份、偏好、项目事实或最近决定有关的问题。",
    "en-US": "Try a question about who you are, your preferences, your projects or recent decisions.",
  },
  suggestions: { "zh-CN": "常见问题", "en-US": "Common questions" },
  aboutMe: { "zh-CN": "我是谁，我偏好什么？", "en-US": "Who am I, and what do I prefer?" },
  nextEvent: { "zh-CN": "我最近的一个日程是什么？", "en-US": "What is next on my agenda?" },
  recentDecisions: { "zh-CN": "最近的重要决定是什么？", "en-US": "What important decisions were made recently?" },
  noQuestion: {
    "zh-CN": "请输入一个问题，例如：我写 PRD 有哪些偏好？",
    "en-US": "Type a question, such as: How do I like a PRD to be written?",
  },

  answerArea: { "zh-CN": "回答", "en-US": "Answer" },
  answer: { "zh-CN": "答案", "en-US": "Answer" },
  citations: { "zh-CN": "依据（{count}）", "en-US": "Sources ({count})" },
  gaps: { "zh-CN": "资料缺口", "en-US": "What is missing" },
  showLibrary: { "zh-CN": "查看全部资料", "en-US": "Show all documents" },

  guideEyebrow: { "zh-CN": "还没有资料？", "en-US": "No documents yet?" },
  guideTitle: { "zh-CN": "从模板开始", "en-US": "Start from templates" },
  guideText: {
    "zh-CN": "还没有资料。先让 Corvanta 认识你和这个项目。",
    "en-US": "Let Corvanta get to know you and this project first.",
  },
  addTemplates: { "zh-CN": "放入模板", "en-US": "Add templates" },
  profile: { "zh-CN": "关于我", "en-US": "About me" },
  profileText: {
    "zh-CN": "你的角色，以及工作和回答的偏好。",
    "en-US": "Your role, and how you like to work and be answered.",
  },
  projects: { "zh-CN": "当前项目", "en-US": "Current projects" },
  projectsText: { "zh-CN": "每个项目的目标、进展和下一步。", "en-US": "Each project's goal, progress and next step." },
  decisions: { "zh-CN": "最近决定", "en-US": "Recent decisions" },
  decisionsText: { "zh-CN": "重要的决定和当时的理由。", "en-US": "Important decisions and the reasons for them." },

  flow: { "zh-CN": "资料使用流程", "en-US": "How documents are used" },
  prepare: { "zh-CN": "准备资料", "en-US": "Prepare documents" },
  prepareStatus: { "zh-CN": "先放 3 份 Markdown", "en-US": "Start with 3 Markdown files" },
  read: { "zh-CN": "Corvanta 读取", "en-US": "Corvanta reads them" },
  readStatus: { "zh-CN": "刷新后建立语义搜索能力", "en-US": "A refresh sets up semantic search" },
  approve: { "zh-CN": "你批准写入", "en-US": "You approve each write" },
  approveStatus: { "zh-CN": "写入前会先弹审批卡片", "en-US": "An approval card comes first" },
  reuse: { "zh-CN": "下次继续用", "en-US": "Use them next time" },
  reuseStatus: { "zh-CN": "批准后会留下记录", "en-US": "Every approved write leaves a record" },

  recent: { "zh-CN": "最近记录", "en-US": "Recent records" },
  noRecent: { "zh-CN": "还没有可回看的记忆条目。", "en-US": "There is nothing to look back on yet." },
  openMarkdown: { "zh-CN": "打开本地 Markdown", "en-US": "Open the local Markdown file" },
});

/**
 * Each issue kind has three entries: the bare kind is the headline, ".action" the badge and
 * ".text" the explanation; broken-link has a fourth for a link without a target. The captions for
 * articles, chunks and issuesFigure stand after a figure drawn separately, so the English ones
 * leave the number out: 12 articles read "12 Documents". The English issues heading puts its count
 * last, so "Things to look at: 1" needs no separate singular. The time in checkedAt arrives
 * already formatted, and justChecked takes its place when there is none.
 */
export const healthText = defineTexts({
  sectionEyebrow: { "zh-CN": "资料体检结果", "en-US": "Health check results" },
  sectionTitle: { "zh-CN": "资料库诊断", "en-US": "Library diagnosis" },
  check: { "zh-CN": "资料体检", "en-US": "Health check" },
  checking: {
    "zh-CN": "正在检查资料之间的连接和更新情况...",
    "en-US": "Checking links and updates between your documents...",
  },
  failed: { "zh-CN": "这次体检没有完成", "en-US": "The check did not finish" },
  failedHeadline: { "zh-CN": "请稍后再试", "en-US": "Try again later" },
  failedAction: { "zh-CN": "体检暂时失败", "en-US": "Check failed" },
  failedText: { "zh-CN": "请稍后重试。", "en-US": "Please try again in a moment." },
  issues: { "zh-CN": "发现 {count} 个需要留意的地方", "en-US": "Things to look at: {count}" },
  issuesFigure: { "zh-CN": "发现 {count} 个需要留意的地方", "en-US": "Things to look at" },
  healthyEyebrow: { "zh-CN": "资料状态正常", "en-US": "All is well" },
  healthy: { "zh-CN": "这次没有发现需要你处理的问题", "en-US": "Nothing needs your attention" },
  checkedAt: { "zh-CN": "{time} 检查", "en-US": "Checked {time}" },
  justChecked: { "zh-CN": "刚刚检查过", "en-US": "Just checked" },
  articles: { "zh-CN": "共 {count} 份资料", "en-US": "Documents" },
  chunks: { "zh-CN": "可提问线索 {count} 段", "en-US": "Searchable passages" },
  untitled: { "zh-CN": "未命名资料", "en-US": "Untitled document" },
  localVault: { "zh-CN": "本地资料库", "en-US": "Local library" },
  target: { "zh-CN": "相关位置：{target}", "en-US": "Refers to: {target}" },

  "broken-link": { "zh-CN": "链接指向的资料不存在", "en-US": "A link leads nowhere" },
  "broken-link.action": { "zh-CN": "补建或改链接", "en-US": "Create or relink" },
  "broken-link.text": {
    "zh-CN":
      "文中写了 [[{target}]]，但本地资料库里还没有对应的 Markdown。可以新建同名资料，或者把这个链接改成已有资料名。",
    "en-US":
      "The text links to [[{target}]], but the library has no such Markdown file. Create it, or point the link at an existing document.",
  },
  "broken-link.unnamed": {
    "zh-CN":
      "文中有一个 [[资料名]] 链接，但本地资料库里还没有对应的 Markdown。可以新建同名资料，或者把链接改成已有资料名。",
    "en-US":
      "The text has a [[name]] link to a Markdown file that the library lacks. Create it, or point the link at an existing document.",
  },
  "orphan-article": { "zh-CN": "还没有被其他资料链接", "en-US": "Nothing links here" },
  "orphan-article.action": { "zh-CN": "可以稍后整理", "en-US": "Can wait" },
  "orphan-article.text": {
    "zh-CN":
      "这份资料可以被搜索和回答引用，只是暂时没有被其他 Markdown 用 [[资料名]] 链接到。需要整理知识网络时，再从相关资料加一个链接即可。",
    "en-US":
      "This document can be found and cited, but no other one links to it with [[name]]. Add a link from a related document when you tidy up.",
  },
  "index-drift": { "zh-CN": "读取记录需要更新", "en-US": "The index is out of date" },
  "index-drift.action": { "zh-CN": "刷新资料", "en-US": "Refresh" },
  "index-drift.text": {
    "zh-CN": "这份资料的读取记录需要更新。点击“刷新资料”后，Corvanta 会重新读取本地 Markdown，再用于后续提问。",
    "en-US":
      "What was read of this document is out of date. After a refresh Corvanta reads the local Markdown again for later questions.",
  },
});
