/*
 * Holds the wording of the control commands' answers in Chinese and English, and gives out a
 * reader for the language a host prefers. The reports, thread controls and verification call
 * `textsOf` with their host and then ask the reader for a text by key, passing values for its
 * placeholders. Command names and descriptions come from the shared command texts and are merged
 * into the same table, so one reader serves both.
 */
import { commandTexts } from "../../../shared/session/commands/command-texts.ts";
import { type TextReader, textReader } from "../../../shared/text/texts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/**
 * Some keys are values from elsewhere: the reports pass a thread's `lifecycleState` or a run's
 * `status` straight in as the key, so those entries must keep the exact spelling of the states.
 * The spread comes first, which lets an entry here replace a shared one of the same name. Names in
 * braces are filled by the caller: `fact` with the name "State" and the value "Completed" reads "-
 * State: Completed" in English.
 */
const texts = {
  ...commandTexts,
  fact: { "zh-CN": "- {name}：{value}", "en-US": "- {name}: {value}" },
  none: { "zh-CN": "无", "en-US": "None" },

  draft: { "zh-CN": "就绪", "en-US": "Ready" },
  active: { "zh-CN": "进行中", "en-US": "Working" },
  running: { "zh-CN": "运行中", "en-US": "Running" },
  timeout: { "zh-CN": "超时", "en-US": "Timed out" },
  verifying: { "zh-CN": "验证中", "en-US": "Verifying" },
  awaiting_approval: { "zh-CN": "等待批准", "en-US": "Awaiting approval" },
  awaiting_authorization: { "zh-CN": "等待授权", "en-US": "Awaiting authorization" },
  paused: { "zh-CN": "已暂停", "en-US": "Paused" },
  completed: { "zh-CN": "已完成", "en-US": "Completed" },
  failed: { "zh-CN": "失败", "en-US": "Failed" },

  state: { "zh-CN": "状态", "en-US": "State" },
  workspace: { "zh-CN": "工作区", "en-US": "Workspace" },
  approval: { "zh-CN": "待批准", "en-US": "Waiting for approval" },
  queued: { "zh-CN": "排队的提示", "en-US": "Queued prompts" },

  newChat: { "zh-CN": "新对话", "en-US": "New chat" },
  localDocument: { "zh-CN": "本地文档任务", "en-US": "Local document" },
  thread: { "zh-CN": "对话", "en-US": "Chat" },
  thisThread: { "zh-CN": "{title}（当前）", "en-US": "{title} (this one)" },
  updated: { "zh-CN": "更新时间", "en-US": "Updated" },
  moreThreads: { "zh-CN": "还有 {count} 个对话，可以在侧边栏中找到。", "en-US": "{count} more in the sidebar." },

  prompts: { "zh-CN": "提示", "en-US": "Prompts" },
  answers: { "zh-CN": "回答", "en-US": "Answers" },
  approvals: { "zh-CN": "审批", "en-US": "Approvals" },
  checkpoints: { "zh-CN": "检查点", "en-US": "Checkpoints" },
  rewinds: { "zh-CN": "回退", "en-US": "Rewinds" },
  recentRuns: { "zh-CN": "最近执行", "en-US": "Recently run" },
  result: { "zh-CN": "结果", "en-US": "Result" },

  command: { "zh-CN": "命令", "en-US": "Command" },
  effect: { "zh-CN": "作用", "en-US": "What it does" },
  moreCommands: {
    "zh-CN": "在输入框中键入 `/` 和几个字母，还能找到窗口命令和技能。",
    "en-US": "Type `/` and a few letters to find the window's commands and your skills too.",
  },

  nothingToPause: { "zh-CN": "当前没有正在运行的任务。", "en-US": "Nothing is running." },
  nothingToResume: { "zh-CN": "当前没有暂停的任务。", "en-US": "Nothing is paused." },
  answerApproval: { "zh-CN": "请先处理等待批准的操作。", "en-US": "Answer the waiting approval first." },
  stillWorking: {
    "zh-CN": "这个对话还有没做完的任务，请等它结束后再试。",
    "en-US": "This chat has unfinished work. Try again when it has ended.",
  },
  stillPaused: {
    "zh-CN": "有一个任务暂停着。请先用 `/resume` 继续，或用 `/complete` 结束它。",
    "en-US": "A task is paused. Continue it with `/resume` or end it with `/complete` first.",
  },
  noCheckpoint: {
    "zh-CN": "还没有可以回退的检查点。每次运行命令前会自动保存一个。",
    "en-US": "There is no checkpoint yet. One is saved before each command that runs.",
  },
  markedCompleted: {
    "zh-CN": "已把这个对话标记为完成。发送新的提示即可继续。",
    "en-US": "Marked as completed. Send a prompt to carry on.",
  },
  markedFailed: {
    "zh-CN": "已把这个对话标记为失败，留待跟进。发送新的提示即可继续。",
    "en-US": "Marked as failed for follow-up. Send a prompt to carry on.",
  },

  nothingToVerify: {
    "zh-CN": "没有找到验证命令：这个工作区既没有构建脚本，也不是 Git 仓库。",
    "en-US": "Found no verification command: this workspace has no build script and is no Git repository.",
  },
  verified: { "zh-CN": "验证通过：{command}", "en-US": "Verification passed: {command}" },
  notVerified: { "zh-CN": "验证未通过：{command}", "en-US": "Verification failed: {command}" },
  onlyChanges: {
    "zh-CN": "这个工作区没有构建脚本，所以只查看了改动，没有验证：{command}",
    "en-US": "This workspace has no build script, so its changes were listed but not verified: {command}",
  },
};

/**
 * Its keys are taken from the table, so a misspelt key fails to compile, and a new state without a
 * text does too where the state is used as a key.
 */
export type Texts = TextReader<keyof typeof texts>;

/**
 * The language is passed as a function over the host rather than as a value, so it is looked up
 * from the current preferences even after these have been replaced by a new object.
 */
export const textsOf = (host: CorvantaBackendHost): Texts => textReader(texts, () => host.preferences.language);
