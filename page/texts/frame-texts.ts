import type { TextCatalogue } from "./texts.ts";

/** The texts that stand in the page's markup. */
export const frameTexts = {
  toggleSidebar: { "zh-CN": "切换左侧栏", "en-US": "Toggle sidebar" },
  "appMenu.file": { "zh-CN": "文件", "en-US": "File" },
  "appMenu.edit": { "zh-CN": "编辑", "en-US": "Edit" },
  "appMenu.view": { "zh-CN": "查看", "en-US": "View" },
  "appMenu.window": { "zh-CN": "窗口", "en-US": "Window" },
  "appMenu.help": { "zh-CN": "帮助", "en-US": "Help" },

  newThread: { "zh-CN": "新对话", "en-US": "New chat" },
  skillsAndApps: { "zh-CN": "技能与应用", "en-US": "Skills & apps" },
  threads: { "zh-CN": "对话", "en-US": "Chats" },
  searchThreads: { "zh-CN": "搜索对话", "en-US": "Search chats" },
  deleteThread: { "zh-CN": "删除当前对话", "en-US": "Delete thread" },
  resizeSidebar: { "zh-CN": "调整左侧栏宽度", "en-US": "Resize sidebar" },

  more: { "zh-CN": "更多", "en-US": "More" },
  toggleFileTree: { "zh-CN": "文件树", "en-US": "File tree" },
  commandOutput: { "zh-CN": "命令输出", "en-US": "Command output" },

  "thread.rename": { "zh-CN": "重命名聊天", "en-US": "Rename chat" },
  "thread.pin": { "zh-CN": "置顶聊天", "en-US": "Pin chat" },
  "thread.pin.undo": { "zh-CN": "取消置顶", "en-US": "Unpin chat" },
  "thread.unread": { "zh-CN": "标记为未读", "en-US": "Mark unread" },
  "thread.unread.undo": { "zh-CN": "标记为已读", "en-US": "Mark as read" },
  "thread.archive": { "zh-CN": "归档聊天", "en-US": "Archive chat" },
  "thread.archive.undo": { "zh-CN": "取消归档", "en-US": "Unarchive chat" },
  "thread.reveal": { "zh-CN": "在资源管理器中打开", "en-US": "Reveal in Explorer" },
  "thread.copy-workdir": { "zh-CN": "复制工作目录", "en-US": "Copy workdir" },
  "thread.copy-session-id": { "zh-CN": "复制会话 ID", "en-US": "Copy session ID" },
  "thread.delete": { "zh-CN": "删除聊天", "en-US": "Delete chat" },

  settings: { "zh-CN": "设置", "en-US": "Settings" },
  restartToUpdate: { "zh-CN": "重启更新", "en-US": "Restart and update" },
  automation: { "zh-CN": "自动化", "en-US": "Automation" },
  help: { "zh-CN": "帮助", "en-US": "Help" },

  cancel: { "zh-CN": "取消", "en-US": "Cancel" },
  close: { "zh-CN": "关闭", "en-US": "Close" },
  dismiss: { "zh-CN": "知道了", "en-US": "Dismiss" },
  copyUnsent: { "zh-CN": "复制原文", "en-US": "Copy your text" },

  copied: { "zh-CN": "已复制", "en-US": "Copied" },
  copyFailed: { "zh-CN": "无法复制到剪贴板", "en-US": "Could not copy to the clipboard" },
  revealFailed: { "zh-CN": "无法打开工作区文件夹", "en-US": "The workspace folder could not be opened" },
} satisfies TextCatalogue;
