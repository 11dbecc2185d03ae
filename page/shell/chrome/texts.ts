/*
 * Merges two imported text catalogues with the texts written here and makes a single lookup
 * function of them. Callers pass a key and get the wording back, as views.ts does for the titles
 * of the main views. The exported key type is taken from that function, so code that stores or
 * passes keys is checked against the merged catalogue. The entries here serve the menus, the
 * command palette, the side panel, command output, thread controls, document checks, log switches
 * and recovery actions.
 */
import { commandTexts } from "../../../shared/session/commands/command-texts.ts";
import { shellTexts } from "../../texts/shell-texts.ts";
import { defineTexts } from "../../texts/texts.ts";

/**
 * Later spreads win: an entry below replaces one with the same key from commandTexts, which in
 * turn replaces one from shellTexts. A key that is repeated by accident thus changes the wording
 * for every caller of this function without an error from the spread. Each entry below has both a
 * "zh-CN" and an "en-US" wording, and none has a placeholder. Some keys go together and should
 * change together: the four "reload." texts make up one question with its two answers, and
 * "review.outdated" and "review.busy" each have a variant for confirming and one for exiting.
 */
export const t = defineTexts({
  ...shellTexts,
  ...commandTexts,
  "menu.new-thread": { "zh-CN": "新会话", "en-US": "New chat" },
  "menu.open-folder": { "zh-CN": "打开文件夹...", "en-US": "Open folder..." },
  "menu.open-settings": { "zh-CN": "设置", "en-US": "Settings" },
  "menu.undo": { "zh-CN": "撤销", "en-US": "Undo" },
  "menu.redo": { "zh-CN": "重做", "en-US": "Redo" },
  "menu.cut": { "zh-CN": "剪切", "en-US": "Cut" },
  "menu.copy": { "zh-CN": "复制", "en-US": "Copy" },
  "menu.paste": { "zh-CN": "粘贴", "en-US": "Paste" },
  "menu.select-all": { "zh-CN": "全选", "en-US": "Select all" },
  "menu.toggle-left-rail": { "zh-CN": "切换左侧栏", "en-US": "Toggle sidebar" },
  "menu.toggle-harness-rail": { "zh-CN": "Agent Office", "en-US": "Agent Office" },
  "menu.toggle-file-tree": { "zh-CN": "文件树", "en-US": "File tree" },
  "menu.toggle-output": { "zh-CN": "命令输出", "en-US": "Command output" },
  "menu.reload": { "zh-CN": "重新加载", "en-US": "Reload" },
  "reload.unsaved": { "zh-CN": "有修改还没有保存", "en-US": "Some changes aren't saved" },
  "reload.loses": { "zh-CN": "重新加载后，它们会丢失。", "en-US": "If you reload now, they are lost." },
  "reload.anyway": { "zh-CN": "仍然重新加载", "en-US": "Reload anyway" },
  "reload.stay": { "zh-CN": "返回", "en-US": "Go back" },
  "menu.window-minimize": { "zh-CN": "最小化", "en-US": "Minimize" },
  "menu.window-maximize": { "zh-CN": "最大化 / 还原", "en-US": "Maximize / restore" },
  "menu.window-close": { "zh-CN": "关闭窗口", "en-US": "Close window" },
  "menu.open-documentation-faq": { "zh-CN": "常见问题", "en-US": "Common questions" },
  "menu.open-help": { "zh-CN": "使用帮助", "en-US": "Help" },
  "menu.show-shortcuts": { "zh-CN": "快捷键", "en-US": "Keyboard shortcuts" },
  "menu.open-logs": { "zh-CN": "日志与恢复", "en-US": "Logs and recovery" },
  "menu.sign-out": { "zh-CN": "退出登录", "en-US": "Sign out" },
  "menu.sign-out.detail": { "zh-CN": "清除 Velmora 凭据", "en-US": "Clears the Velmora key" },
  notAvailableHere: { "zh-CN": "此处不可用", "en-US": "Not available here" },
  comingSoon: { "zh-CN": "即将推出", "en-US": "Coming Soon" },

  "palette.search": { "zh-CN": "搜索命令、对话和应用", "en-US": "Search commands, chats and apps" },
  "palette.noMatch": { "zh-CN": "没有匹配的操作", "en-US": "No actions match the current search" },
  "palette.Commands": { "zh-CN": "命令", "en-US": "Commands" },
  "palette.Desktop": { "zh-CN": "桌面", "en-US": "Desktop" },
  "palette.Threads": { "zh-CN": "对话", "en-US": "Threads" },
  "palette.Plugins": { "zh-CN": "应用", "en-US": "Plugins" },
  "palette.workspace": { "zh-CN": "工作区", "en-US": "Workspace" },
  "palette.plugin.disabled": { "zh-CN": "未启用", "en-US": "Disabled" },
  "palette.notIncluded": { "zh-CN": "未包含", "en-US": "Not included" },
  "palette.plugin.coming_soon": { "zh-CN": "即将推出", "en-US": "Coming soon" },

  openRightRail: { "zh-CN": "展开侧栏", "en-US": "Open side panel" },
  closeRightRail: { "zh-CN": "收起侧栏", "en-US": "Close side panel" },
  resizeRightRail: { "zh-CN": "调整侧栏宽度", "en-US": "Resize side panel" },
  revealWorkspace: { "zh-CN": "点击在资源管理器中打开工作区", "en-US": "Click to open workspace in Explorer" },
  "commandOutput.empty": {
    "zh-CN": "尚未运行命令。命令输出会显示在这里。",
    "en-US": "No command has run yet. Command output will appear here.",
  },
  "commandOutput.silent": { "zh-CN": "已完成，没有输出。", "en-US": "Done. No stdout output." },

  awaitingAuthorizationSummary: {
    "zh-CN": "等待用户授权，授权生效后自动继续。",
    "en-US": "Waiting for authorization; this task resumes automatically.",
  },
  failureReason: { "zh-CN": "查看原因", "en-US": "Show the reason" },
  "threadControl.pause": { "zh-CN": "暂停", "en-US": "Pause" },
  "threadControl.resume": { "zh-CN": "继续", "en-US": "Resume" },
  "threadControl.status": { "zh-CN": "状态", "en-US": "Status" },
  "threadControl.history": { "zh-CN": "历史", "en-US": "History" },
  "threadControl.rewind": { "zh-CN": "回退", "en-US": "Rewind" },
  "threadControl.complete": { "zh-CN": "标记为完成", "en-US": "Complete" },
  "threadControl.fail": { "zh-CN": "标记为失败", "en-US": "Fail" },
  "signal.model": { "zh-CN": "模型", "en-US": "LLM" },
  "signal.system": { "zh-CN": "系统", "en-US": "System" },

  "review.outdated.confirm": {
    "zh-CN": "侧栏版本已更新，请检查最新内容后再确认。",
    "en-US": "The document has changed. Check its latest version before you confirm.",
  },
  "review.outdated.exit": {
    "zh-CN": "侧栏版本已更新，请检查最新内容后再退出。",
    "en-US": "The document has changed. Check its latest version before you exit.",
  },
  "review.busy.confirm": {
    "zh-CN": "当前内容正在处理中，请等待完成后再确认。",
    "en-US": "The document is being worked on. Confirm it once that is done.",
  },
  "review.busy.exit": {
    "zh-CN": "当前内容正在处理中，请等待完成后再退出。",
    "en-US": "The document is being worked on. Exit once that is done.",
  },

  "documentation.failed": {
    "zh-CN": "无法打开帮助文档，请稍后重试。",
    "en-US": "The documentation could not be opened. Try again later.",
  },

  "log.backend": {
    "zh-CN": "记录任务日志（用于诊断，重启后生效）",
    "en-US": "Record the task log (for diagnostics, after a restart)",
  },
  "log.evaluation": { "zh-CN": "记录评测日志（重启后生效）", "en-US": "Record the evaluation log (after a restart)" },
  "log.evaluation.advanced": { "zh-CN": "高级：评测日志", "en-US": "Advanced: evaluation log" },
  "log.backend.failed": { "zh-CN": "保存诊断开关失败，请重试。", "en-US": "The switch could not be saved. Try again." },
  "log.evaluation.failed": {
    "zh-CN": "保存评测日志开关失败，请重试。",
    "en-US": "The switch could not be saved. Try again.",
  },
  "log.evaluation.warning": {
    "zh-CN": "评测日志会把每次模型请求的完整内容（对话、文件内容、工具结果）写到本机，占用空间大，并可能包含敏感信息。",
    "en-US":
      "The evaluation log keeps every model request in full (conversation, file contents, tool results) on this computer. It takes much space and may hold sensitive information.",
  },
  "log.evaluation.question": {
    "zh-CN": "只在评测或复现上下文问题时打开，用完请立即关闭。确定要打开吗？",
    "en-US": "Turn it on only to evaluate or to reproduce a context problem, and off right afterwards. Turn it on?",
  },
  "log.evaluation.turnOn": { "zh-CN": "打开", "en-US": "Turn on" },

  recovery: { "zh-CN": "恢复工具", "en-US": "Recovery" },
  "recovery.none": { "zh-CN": "当前没有待处理的诊断动作。", "en-US": "No diagnostic action is pending." },
  "recovery.running": { "zh-CN": "正在执行诊断动作...", "en-US": "Running diagnostic action..." },
  "recovery.refresh-workspace": { "zh-CN": "刷新工作区", "en-US": "Refresh workspace" },
  "recovery.reset-thread": { "zh-CN": "新建恢复对话", "en-US": "New recovery thread" },
  "recovery.clear-command-history": { "zh-CN": "清除命令历史", "en-US": "Clear command history" },
  "recovery.reset-provider-route": { "zh-CN": "重置模型路由", "en-US": "Reset provider route" },
});

/**
 * The keys that t takes as its first argument, derived so that a new entry needs no second edit
 * here. Removing or renaming a key narrows this type, and code that still names the old key then
 * fails to compile. Keys from the two spread catalogues count too: "viewWorkbenchTitle", which
 * views.ts uses, isn't written above and comes from one of them.
 */
export type ChromeText = Parameters<typeof t>[0];
