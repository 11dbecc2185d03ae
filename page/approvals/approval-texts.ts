// The host words most approvals in English; these are the Chinese forms of the texts it is known to write.
import { translated } from "../texts/fixed-texts.ts";
import { currentLanguage } from "../texts/texts.ts";
import { approvalDetailInEnglish, approvalPolicyInEnglish, approvalTitleInEnglish } from "./approvals-in-english.ts";

/**
 * Keys are in lower case because the title is trimmed and lowered before the lookup; an entry with
 * a capital would never match.
 */
const titles = new Map([
  ["download paper resources", "下载论文资源"],
  ["run command", "运行命令"],
  ["create commit", "创建提交"],
  ["edit file", "修改文件"],
  ["write file", "写入文件"],
  ["write html file", "写入 HTML 文件"],
  ["inspect image metadata", "检查图片元数据"],
  ["install missing dependency", "安装缺失依赖"],
  ["approve file access", "访问文件"],
  ["approve remaining file actions", "其余文件操作"],
]);

/**
 * Unlike the titles, labels must match exactly, including case and spaces.
 */
const policies = new Map([
  ["Command execution approval", "命令执行审批"],
  ["Local filesystem action approval", "本地文件系统操作审批"],
  ["Command permission policy", "命令权限规则"],
  ["Guarded command approval", "受保护命令审批"],
  ["File access approval (once)", "文件访问审批（仅本次）"],
  ["Dependency install approval", "依赖安装审批"],
  ["Generated artifact run approval", "运行生成文件的审批"],
  ["Knowledge base write approval", "写入我的资料库"],
  ["Commit approval", "提交审批"],
  ["Git commit approval", "提交审批"],
  ["WeCom read approval", "查看企业微信数据（本轮一次）"],
  ["WeCom remote operation approval", "更改企业微信数据"],
  ["WeCom capability authorization", "企业微信能力授权"],
]);

/**
 * The first match wins. Patterns that end in a dollar sign replace the whole text, and their lazy
 * group runs to the final period, so "/a.b." yields "/a.b". The one for running a command has no
 * end, which leaves the command itself untouched. The commit pattern lets the dot match line
 * breaks, for messages of several lines.
 */
const detailSentences: readonly [pattern: RegExp, replacement: string][] = [
  [
    /^Command or workspace permissions changed\. Review the current command again before approving\.$/,
    "权限已更新，请确认当前命令后再允许。",
  ],
  [/^Approval required before running: /, "执行前需要审批："],
  [/^Approval required before writing the generated html into (.+?)\.$/, "批准后将生成的 HTML 写入 $1。"],
  [/^Approval required before writing the (?:generated \w+|grounded web summary) into (.+?)\.$/, "批准后将写入 $1。"],
  [/^Approval required before writing (\d+) generated files into (.+?)\.$/, "批准后将把 $1 个文件写入 $2。"],
  [/^Approval required before creating commit "(.*)"\.$/s, "批准后将创建提交“$1”。"],
  [
    /^Approval required before preparing paper resources in (.+?)\. This will clone (\d+) GitHub repo\(s\) when git is available and record (\d+) additional resource link\(s\) in resources\.md\.$/,
    "批准后将在 $1 准备论文资源：如果本机可用 git，会克隆 $2 个 GitHub 仓库，并按本次任务要求在 resources.md 记录 $3 个额外资源链接。",
  ],
  [/^Approval required before creating My Library item (.+?)\.$/, "批准后会新增我的资料库资料：$1。"],
  [/^Approval required before updating My Library item (.+?)\.$/, "批准后会更新我的资料库资料：$1。"],
];

/**
 * For details that match no full sentence. Only the phrase changes, wherever it stands, and the
 * rest remains as the host wrote it.
 */
const detailPhrases = [
  ["Approval required before writing", "批准后将写入"],
  ["Approval required before copying", "批准后将复制"],
  ["Approval required before moving", "批准后将移动"],
  ["Approval required before deleting", "批准后将删除"],
  ["Local filesystem action approval", "本地文件系统操作审批"],
] as const;

/**
 * The language is looked up on each call, so a switch takes effect without rebuilding these
 * functions. Every language but zh-CN takes the English way, and an undefined or empty result
 * gives back the original value.
 */
const inLanguage =
  (chinese: (value: string) => string | undefined, english: (value: string) => string) => (value: string) =>
    (currentLanguage() === "zh-CN" ? chinese(value) : english(value)) || value;

/**
 * A title with a count can't be a fixed key, so "Write 3 files" is rewritten by pattern to "写入 3
 * 个文件". Titles that match neither go on unchanged to the general translation.
 */
const titleInLanguage = inLanguage(
  (title) =>
    titles.get(title.trim().toLowerCase()) ?? translated(title.replace(/^Write (\d+) files$/, "写入 $1 个文件")),
  approvalTitleInEnglish,
);

/** Several edits of one file are a batch of one. */
export const localizeApprovalTitle = (title: string): string =>
  translated(titleInLanguage(title === "Write 1 files" ? "Write file" : title));

const policyInLanguage = inLanguage((label) => policies.get(label), approvalPolicyInEnglish);

export const localizeApprovalPolicy = (label: string): string => translated(policyInLanguage(label));

export const localizeApprovalDetail = inLanguage((detail) => {
  const sentence = detailSentences.find(([pattern]) => pattern.test(detail));
  // The entry is spread into pattern and replacement. Only the replacement's "$1" stands for a
  // group; a "$1" in the detail is plain text.
  if (sentence) return detail.replace(...sentence);
  // Each phrase is tried in turn on the result so far, and replaced at its first occurrence only.
  return detailPhrases.reduce((text, [phrase, chinese]) => text.replace(phrase, chinese), detail);
}, approvalDetailInEnglish);
