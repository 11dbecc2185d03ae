import type { TextCatalogue } from "../../text/texts.ts";

/** Title and detail of each slash command, by its key. */
export const commandTexts = {
  "cmd-status": { "zh-CN": "对话状态", "en-US": "Thread status" },
  "cmd-status.detail": {
    "zh-CN": "汇总运行、审批和工作区的状态。",
    "en-US": "Summarize runtime, approval, and workspace state.",
  },
  "cmd-threads": { "zh-CN": "列出对话", "en-US": "List threads" },
  "cmd-threads.detail": {
    "zh-CN": "显示最近的对话和它们的进展。",
    "en-US": "Show recent threads and lifecycle state.",
  },
  "cmd-pause": { "zh-CN": "暂停对话", "en-US": "Pause thread" },
  "cmd-pause.detail": {
    "zh-CN": "暂停当前对话并保留现有进度。",
    "en-US": "Pause the active thread and preserve current state.",
  },
  "cmd-resume": { "zh-CN": "继续对话", "en-US": "Resume thread" },
  "cmd-resume.detail": {
    "zh-CN": "从暂停的地方继续当前对话。",
    "en-US": "Resume the active thread from its paused state.",
  },
  "cmd-verify": { "zh-CN": "验证对话", "en-US": "Verify thread" },
  "cmd-verify.detail": {
    "zh-CN": "运行当前计划中的验证命令。",
    "en-US": "Run the current verification command from the workbench runbook.",
  },
  "cmd-history": { "zh-CN": "对话历史", "en-US": "Thread history" },
  "cmd-history.detail": {
    "zh-CN": "汇总消息、执行、检查点和审批的历史。",
    "en-US": "Summarize message, execution, checkpoint, and approval history.",
  },
  "cmd-rewind": { "zh-CN": "回退对话", "en-US": "Rewind thread" },
  "cmd-rewind.detail": {
    "zh-CN": "恢复最近保存的检查点。",
    "en-US": "Restore the latest saved thread checkpoint.",
  },
  "cmd-complete": { "zh-CN": "完成对话", "en-US": "Complete thread" },
  "cmd-complete.detail": { "zh-CN": "把当前对话标记为已完成。", "en-US": "Mark the active thread as completed." },
  "cmd-fail": { "zh-CN": "标记失败", "en-US": "Fail thread" },
  "cmd-fail.detail": {
    "zh-CN": "把当前对话标记为失败，留待跟进。",
    "en-US": "Mark the active thread as failed for follow-up.",
  },
  "cmd-help": { "zh-CN": "命令帮助", "en-US": "Command help" },
  "cmd-help.detail": {
    "zh-CN": "在对话中显示斜杠命令的说明。",
    "en-US": "Show slash-command help in the thread stream.",
  },
  "cmd-compact": { "zh-CN": "压缩上下文", "en-US": "Compact context" },
  "cmd-compact.detail": { "zh-CN": "压缩当前对话的上下文。", "en-US": "Compact the active thread context." },
  "cmd-new": { "zh-CN": "新建对话", "en-US": "New session" },
  "cmd-new.detail": {
    "zh-CN": "在当前工作区开始一个新对话。",
    "en-US": "Create a fresh session in the current workspace.",
  },
  "cmd-open": { "zh-CN": "打开工作区", "en-US": "Open workspace" },
  "cmd-open.detail": {
    "zh-CN": "选择一个文件夹作为工作区。",
    "en-US": "Pick a workspace folder for the current shell.",
  },
  "cmd-workbench": { "zh-CN": "转到工作台", "en-US": "Go to workbench" },
  "cmd-workbench.detail": { "zh-CN": "把主视图切换到工作台。", "en-US": "Switch the main view to Workbench." },
  "cmd-repository": { "zh-CN": "转到仓库", "en-US": "Go to repository" },
  "cmd-repository.detail": { "zh-CN": "把主视图切换到仓库。", "en-US": "Switch the main view to Repository." },
  "cmd-editor": { "zh-CN": "转到编辑器", "en-US": "Go to editor" },
  "cmd-editor.detail": { "zh-CN": "把主视图切换到编辑器。", "en-US": "Switch the main view to Editor." },
  "cmd-settings": { "zh-CN": "打开设置", "en-US": "Open settings" },
  "cmd-settings.detail": {
    "zh-CN": "查看模型服务、实验功能、日志和恢复工具。",
    "en-US": "Inspect providers, labs controls, logs, and recovery.",
  },
  "cmd-skills": { "zh-CN": "打开技能与应用", "en-US": "Open skills & apps" },
  "cmd-skills.detail": {
    "zh-CN": "查看技能、应用、实验功能和工具。",
    "en-US": "Review skills, apps, labs gates, and tool routes.",
  },
  "cmd-automation": { "zh-CN": "打开自动化", "en-US": "Open automation" },
  "cmd-automation.detail": {
    "zh-CN": "查看自动化队列和重试规则。",
    "en-US": "Inspect automation queue and retry policy.",
  },
  "cmd-account": { "zh-CN": "打开模型与账户设置", "en-US": "Open model & account settings" },
  "cmd-account.detail": {
    "zh-CN": "管理 Velmora 账户、默认模型、余额和用量。",
    "en-US": "Manage the Velmora account, model defaults, balance, and usage.",
  },
  "cmd-help-surface": { "zh-CN": "打开帮助", "en-US": "Open help" },
  "cmd-help-surface.detail": {
    "zh-CN": "查看使用帮助、快捷键和日志。",
    "en-US": "Show support, shortcut, and log surfaces.",
  },
  "cmd-details": { "zh-CN": "切换 Agent Office", "en-US": "Toggle Agent Office" },
  "cmd-details.detail": { "zh-CN": "显示或隐藏 Agent Office 侧栏。", "en-US": "Show or hide the Agent Office rail." },
} as const satisfies TextCatalogue;
