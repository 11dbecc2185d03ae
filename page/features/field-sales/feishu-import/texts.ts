/*
 * Holds the wording of the import in Chinese and English, and turns raw errors and warnings into
 * sentences that a user can act on. The functions search a foreign message for known fragments,
 * pick the key of a text and let `t` give the wording. Where no fragment fits, a general text is
 * used, so the raw message isn't shown. `isStaleImport` works on the same kind of message but
 * answers yes or no, so that a caller can tell an outdated preview from other failures.
 */
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { defineTexts } from "../../../texts/texts.ts";

/**
 * Names in braces are places for values that the caller hands to `t`, as `count` is for `applied`.
 * Both languages of an entry need the same names, or a value would be missing from one of them.
 * `as const` keeps the entries as literal types.
 */
const texts = {
  eyebrow: { "zh-CN": "拜访计划", "en-US": "Visit plans" },
  title: { "zh-CN": "从飞书导入计划", "en-US": "Import plans from Feishu" },
  close: { "zh-CN": "关闭", "en-US": "Close" },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },
  apply: { "zh-CN": "确认应用", "en-US": "Apply" },
  address: { "zh-CN": "飞书链接", "en-US": "Feishu link" },
  addressHint: { "zh-CN": "粘贴飞书计划链接", "en-US": "Paste the link of a Feishu document" },
  read: { "zh-CN": "读取预览", "en-US": "Read preview" },
  reading: { "zh-CN": "正在读取预览…", "en-US": "Reading the preview…" },
  consentPending: {
    "zh-CN": "飞书已在浏览器中请求授权。请在那里同意，随后会继续读取预览。",
    "en-US": "Feishu asks for access in your browser. Approve it there, and the preview goes on.",
  },
  applying: { "zh-CN": "正在应用…", "en-US": "Applying…" },
  found: {
    "zh-CN": "《{title}》中有 {count} 个拜访计划，请核对后应用。",
    "en-US": "“{title}” has visit plans: {count}. Check them, then apply.",
  },
  noneFound: { "zh-CN": "文档中没有找到拜访计划。", "en-US": "The document has no visit plans." },

  downloadFailed: {
    "zh-CN": "飞书连接组件下载失败，请检查网络后重试。",
    "en-US": "The Feishu client could not be downloaded. Check the network and try again.",
  },
  offline: {
    "zh-CN": "飞书暂时无法连接，请检查网络后重试。",
    "en-US": "Feishu can't be reached. Check the network and try again.",
  },
  wrongLink: {
    "zh-CN": "请粘贴飞书 Doc/Wiki 链接后重试。",
    "en-US": "Paste the link of a Feishu Doc or Wiki page and try again.",
  },
  previewFailed: {
    "zh-CN": "读取预览失败，请稍后重试。",
    "en-US": "The preview could not be read. Try again later.",
  },
  stale: {
    "zh-CN": "内容已更新，请重新读取预览。",
    "en-US": "The content has changed. Read the preview again.",
  },
  applyFailed: { "zh-CN": "应用失败，请稍后重试。", "en-US": "The plans could not be applied. Try again later." },

  tableWarning: {
    "zh-CN": "文档包含未展开的飞书表格内容，本次仅按正文生成计划。",
    "en-US": "The document embeds Feishu tables that can't be read. The plans come from its text alone.",
  },
  cutWarning: {
    "zh-CN": "文档较长，本次预览仅包含已读取内容。",
    "en-US": "The document is long. This preview covers only the part that was read.",
  },
  otherWarning: { "zh-CN": "有内容需要确认", "en-US": "Some content needs your check" },

  applied: { "zh-CN": "已应用 {count} 个拜访计划", "en-US": "Visit plans applied: {count}" },

  choosePlan: { "zh-CN": "请选择可更新的现有计划", "en-US": "Choose a plan that can be updated" },
  choosePlace: { "zh-CN": "请为{company}选择地点", "en-US": "Choose a place for {company}" },

  action: { "zh-CN": "如何导入", "en-US": "How to import" },
  create: { "zh-CN": "新建", "en-US": "Create" },
  update: { "zh-CN": "更新", "en-US": "Update" },
  skip: { "zh-CN": "跳过", "en-US": "Skip" },
  planToUpdate: { "zh-CN": "要更新的计划", "en-US": "Plan to update" },
  noPlan: { "zh-CN": "选择计划", "en-US": "Choose a plan" },
  owner: { "zh-CN": "负责人 {owner}", "en-US": "Owner: {owner}" },
  visits: { "zh-CN": "{count} 次拜访", "en-US": "Visits: {count}" },
  unscheduled: { "zh-CN": "未排期", "en-US": "No day yet" },
  placeOf: { "zh-CN": "{company}的地点", "en-US": "Place of {company}" },
  noPlace: { "zh-CN": "选择地点", "en-US": "Choose a place" },
  existingPlaces: { "zh-CN": "已有地点", "en-US": "Known places" },
  newPlaces: { "zh-CN": "新增地点", "en-US": "New place" },
  newPlaceOf: { "zh-CN": "为{company}新增此地址", "en-US": "Add this address to {company}" },
  noAddress: { "zh-CN": "无地址", "en-US": "No address" },
  matched: { "zh-CN": "已匹配", "en-US": "Matched" },
  remembered: { "zh-CN": "沿用上次", "en-US": "As last time" },
  newCustomer: { "zh-CN": "新客户", "en-US": "New customer" },

  localOnly: { "zh-CN": "文档中没有的拜访", "en-US": "Visits that the document doesn't have" },
  keep: { "zh-CN": "保留", "en-US": "Keep" },
  willBeRemoved: { "zh-CN": "将移除", "en-US": "Will be removed" },
  keptAsHistory: { "zh-CN": "保留为历史", "en-US": "Kept as history" },
  conflicts: { "zh-CN": "与你锁定的时间不同", "en-US": "Differs from the times you fixed" },
  localTimes: { "zh-CN": "本地 {times}", "en-US": "Here {times}" },
  documentTimes: { "zh-CN": "飞书 {times}", "en-US": "Feishu {times}" },
  noTimes: { "zh-CN": "未定", "en-US": "open" },
  useDocumentTimes: { "zh-CN": "采用飞书时间", "en-US": "Use the Feishu times" },
} as const;

export const t = defineTexts(texts);
/**
 * Taken from the table itself, so a reason below that names a missing text fails the type check.
 */
type Text = keyof typeof texts;

/** The user reads what to do; the message itself is for the log. */
export function formatFeishuPlanPreviewError(error: unknown): string {
  // The order matters, as the first pattern that matches decides. A message such as "runtime
  // download failed: network" gives `downloadFailed` and not `offline`, though it fits both. The
  // patterns are in lower case because the message is lowered before the search; one with a
  // capital letter would never match.
  const reasons: [RegExp, Text][] = [
    [/agenda\.runtimeinstallfailed|agenda_runtime_install_failed|runtime download failed/, "downloadFailed"],
    [/fetch failed|network/, "offline"],
    [/use only a feishu doc\/wiki url|invalid feishu document url/, "wrongLink"],
  ];
  const message = errorMessage(error).toLowerCase();
  // `find` gives undefined when no pattern fits, and the general text takes over.
  return t(reasons.find(([pattern]) => pattern.test(message))?.[1] ?? "previewFailed");
}

/**
 * Unlike the errors, a warning isn't lowered first, so these patterns carry the `i` flag.
 */
export function mapFeishuPlanImportWarning(warning: string): string {
  // Tables are looked for before length. A warning that speaks of a truncated table therefore
  // gives `tableWarning`, and `cutWarning` is left for those that mention no table at all.
  if (/base|sheet|table|表格|多维/i.test(warning)) return t("tableWarning");
  return t(/truncat|截断/i.test(warning) ? "cutWarning" : "otherWarning");
}

/** True when only a new preview helps: the document, the customers or the draft are no longer what was reviewed. */
export const isStaleImport = (error: unknown): boolean =>
  /changed; preview again|changed since preview|already been processed|draft not found/i.test(errorMessage(error));
