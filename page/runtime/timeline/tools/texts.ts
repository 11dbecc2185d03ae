// What rows and groups of the tool timeline say. The texts are chosen by the language that a caller asks for.
import type { ToolActionKind } from "../../../../shared/agent/tool-action-result.ts";
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import { wecomSentenceInEnglish } from "../../../../shared/wecom/english.ts";
import type { TextCatalogue } from "../../../texts/texts.ts";

type ActionTexts<Texts> = Readonly<Record<Language, Readonly<Record<ToolActionKind, Texts>>>>;

/** Names each kind of work: as such, and once it is done. */
export const actionLabels: ActionTexts<{ plain: string; completed: string }> = {
  "zh-CN": {
    shell: { plain: "执行命令", completed: "运行了命令" },
    read: { plain: "读取文件", completed: "已读取文件" },
    write: { plain: "生成或更新文件", completed: "已生成或更新文件" },
    edit: { plain: "生成或更新文件", completed: "已生成或更新文件" },
    search: { plain: "检索资料", completed: "已检索资料" },
    fetch: { plain: "检索资料", completed: "已检索资料" },
    attachment: { plain: "处理附件", completed: "已处理附件" },
    approval: { plain: "确认操作", completed: "已确认操作" },
    dependency: { plain: "准备依赖", completed: "已准备依赖" },
    download: { plain: "下载资源", completed: "已下载资源" },
    artifact: { plain: "整理交付物", completed: "已整理交付物" },
    provider: { plain: "调用模型", completed: "已调用模型" },
    verification: { plain: "验证结果", completed: "已验证结果" },
    task: { plain: "处理任务", completed: "已处理任务" },
  },
  "en-US": {
    shell: { plain: "Run command", completed: "Ran command" },
    read: { plain: "Read files", completed: "Read files" },
    write: { plain: "Create or update files", completed: "Created or updated files" },
    edit: { plain: "Create or update files", completed: "Created or updated files" },
    search: { plain: "Research sources", completed: "Researched sources" },
    fetch: { plain: "Research sources", completed: "Researched sources" },
    attachment: { plain: "Process attachments", completed: "Processed attachments" },
    approval: { plain: "Confirm action", completed: "Confirmed action" },
    dependency: { plain: "Prepare dependencies", completed: "Prepared dependencies" },
    download: { plain: "Download resources", completed: "Downloaded resources" },
    artifact: { plain: "Prepare artifacts", completed: "Prepared artifacts" },
    provider: { plain: "Use model", completed: "Used model" },
    verification: { plain: "Verify results", completed: "Verified results" },
    task: { plain: "Process task", completed: "Processed task" },
  },
};

/** Stands before the target of an action while it runs, when it is done, and in every other state. */
export const actionVerbs: ActionTexts<readonly [active: string, done: string, other: string]> = {
  "zh-CN": {
    shell: ["正在执行", "已执行", "执行"],
    read: ["正在读取", "已读取", "读取"],
    write: ["正在写入", "已写入", "写入"],
    edit: ["正在修改", "已修改", "修改"],
    search: ["开始搜索", "已搜索", "搜索"],
    fetch: ["正在查看", "已查看", "查看"],
    attachment: ["正在处理附件", "已处理附件", "处理附件"],
    approval: ["正在确认", "已确认", "确认"],
    dependency: ["正在准备", "已准备", "准备"],
    download: ["正在下载", "已下载", "下载"],
    artifact: ["正在整理", "已整理", "整理"],
    provider: ["正在调用", "已调用", "调用"],
    verification: ["正在验证", "已验证", "验证"],
    task: ["正在处理", "已处理", "处理"],
  },
  "en-US": {
    shell: ["Running", "Ran", "Run"],
    read: ["Reading", "Read", "Read"],
    write: ["Writing", "Wrote", "Write"],
    edit: ["Editing", "Edited", "Edit"],
    search: ["Searching", "Searched", "Search"],
    fetch: ["Fetching", "Fetched", "Fetch"],
    attachment: ["Processing attachment", "Processed attachment", "Process attachment"],
    approval: ["Confirming", "Confirmed", "Confirm"],
    dependency: ["Preparing", "Prepared", "Prepare"],
    download: ["Downloading", "Downloaded", "Download"],
    artifact: ["Preparing", "Prepared", "Prepare"],
    provider: ["Using", "Used", "Use"],
    verification: ["Verifying", "Verified", "Verify"],
    task: ["Processing", "Processed", "Process"],
  },
};

/** The host names these actions in Chinese. */
const actionsInEnglish = new Map(
  Object.entries({
    复制文件: "Copy file",
    移动文件: "Move file",
    重命名文件: "Rename file",
    复制目录: "Copy folder",
    移动目录: "Move folder",
    渲染视频: "Render video",
    提议保存记忆: "Propose a memory",
    读取技能: "Read skill",
    已准备技能草稿: "Skill draft ready",
    压缩上下文: "Compact the context",
    下载论文资源: "Download the paper's resources",
  }),
);

/** A memory is saved only once the user confirms it, which the action doesn't wait for. */
export const withoutPromise = (label: string): string => (label === "保存记忆" ? "提议保存记忆" : label);

const progressInEnglish: readonly [chinese: RegExp, english: string][] = [
  [/^正在执行 ([\w-]+)$/, "Running $1"],
  [/^([\w-]+) 已完成$/, "$1 finished"],
  [/^([\w-]+) 失败$/, "$1 failed"],
  [/^生成 (.+) 项目$/, "Generate the $1 project"],
  [/^(.+) 本地文件已写入（构建未验证）$/, "$1: files written, build not tested"],
];

/** What the host says of an action, for an English page; words that it doesn't know stay as they are. */
export function actionInEnglish(text: string): string {
  const known = actionsInEnglish.get(text) ?? wecomSentenceInEnglish(text);
  return known ?? progressInEnglish.reduce((told, [chinese, english]) => told.replace(chinese, english), text);
}

/** Stands before the host's own label of an action. */
export const labelPrefixes: Readonly<Record<Language, readonly [active: string, done: string, other: string]>> = {
  "zh-CN": ["正在", "已", ""],
  "en-US": ["In progress: ", "Completed: ", ""],
};

/** The titles of a group of actions in one connected service. */
export const sourceGroupTitles = {
  waitingForAuthorization: { "zh-CN": "{source} · 等待授权", "en-US": "{source} · Waiting" },
  waiting: { "zh-CN": "{source} · 等待确认", "en-US": "{source} · Waiting" },
  active: { "zh-CN": "正在操作{source}", "en-US": "Working with {source}" },
  failed: { "zh-CN": "{source}操作失败", "en-US": "{source} operation failed" },
  interrupted: { "zh-CN": "{source}操作已中断", "en-US": "{source} operation interrupted" },
  cancelled: { "zh-CN": "{source}操作已取消", "en-US": "{source} operation cancelled" },
  completed: { "zh-CN": "已完成{source}操作", "en-US": "{source} operations completed" },
} satisfies TextCatalogue;
