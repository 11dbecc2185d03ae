import type { TextCatalogue } from "./texts.ts";

/** The texts that the workbench's regions share. */
export const workbenchTexts = {
  viewWorkbenchTitle: { "zh-CN": "工作台", "en-US": "Workbench" },
  viewWorkbenchSubtitle: { "zh-CN": "与智能体一起完成任务", "en-US": "Work through a task with the agent" },
  viewRepositoryTitle: { "zh-CN": "仓库", "en-US": "Repository" },
  viewRepositorySubtitle: { "zh-CN": "改动、命令与提交", "en-US": "Changes, commands and commits" },
  viewEditorTitle: { "zh-CN": "编辑器", "en-US": "Editor" },
  viewEditorSubtitle: { "zh-CN": "工作区文件", "en-US": "Files of the workspace" },

  noWorkspace: { "zh-CN": "未选择工作区", "en-US": "No workspace" },
  openWorkspace: { "zh-CN": "打开文件夹", "en-US": "Open folder" },
  failedOpenWorkspace: { "zh-CN": "无法打开工作区", "en-US": "Failed to open the workspace" },

  contextThread: { "zh-CN": "新对话", "en-US": "New chat" },
  defaultThreadSummary: { "zh-CN": "可以继续这个任务。", "en-US": "This task can go on." },
  activeThreadSummary: { "zh-CN": "正在处理这个任务。", "en-US": "Working on this task." },
  queuedThreadSummary: {
    "zh-CN": "提示正在排队，尚未开始。",
    "en-US": "Your prompt is queued and hasn't started yet.",
  },
  cancelledThreadSummary: {
    "zh-CN": "任务已取消，可以提出新的要求。",
    "en-US": "Cancelled. Send a new request whenever you like.",
  },
  pausedThreadSummary: { "zh-CN": "任务已暂停，可以随时继续。", "en-US": "Paused. Resume whenever you like." },
  stoppingThreadSummary: { "zh-CN": "正在停止…", "en-US": "Stopping…" },
  verifyingThreadSummary: { "zh-CN": "正在验证结果。", "en-US": "Checking the result." },
  completedThreadSummary: { "zh-CN": "任务已完成。", "en-US": "This task is complete." },
  failedThreadSummary: {
    "zh-CN": "任务失败，可以重试或调整要求。",
    "en-US": "This task failed. Try again or change the request.",
  },
  awaitingApprovalSummary: { "zh-CN": "等待你的批准。", "en-US": "Waiting for your approval." },

  "lifecycle.draft": { "zh-CN": "草稿", "en-US": "Draft" },
  "lifecycle.active": { "zh-CN": "进行中", "en-US": "Active" },
  "lifecycle.verifying": { "zh-CN": "验证中", "en-US": "Verifying" },
  "lifecycle.awaiting_approval": { "zh-CN": "等待批准", "en-US": "Approval" },
  "lifecycle.awaiting_authorization": { "zh-CN": "等待用户授权", "en-US": "Authorization" },
  "lifecycle.paused": { "zh-CN": "已暂停", "en-US": "Paused" },
  "lifecycle.completed": { "zh-CN": "已完成", "en-US": "Done" },
  "lifecycle.cancelled": { "zh-CN": "已取消", "en-US": "Cancelled" },
  "lifecycle.failed": { "zh-CN": "失败", "en-US": "Failed" },

  searchPlaceholder: { "zh-CN": "搜索对话", "en-US": "Search chats" },
  searchMatches: { "zh-CN": "{count} 个对话匹配", "en-US": "{count} found" },

  taskDockSummary: { "zh-CN": "共 {total} 项，已完成 {done} 项", "en-US": "{done} of {total} done" },
  taskDockEmpty: { "zh-CN": "未命名步骤", "en-US": "Untitled step" },

  bridgeError: { "zh-CN": "连接失败", "en-US": "Not connected" },
  failedRefreshDiagnostics: { "zh-CN": "无法刷新诊断信息", "en-US": "Failed to refresh diagnostics" },
  diagnosticsLoadFailed: { "zh-CN": "诊断信息读取失败。", "en-US": "The diagnostics could not be read." },
} satisfies TextCatalogue;
