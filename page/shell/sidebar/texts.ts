/*
 * Builds the sidebar's text lookup `t` by laying the sidebar, project and dialog entries over the
 * shared shell texts, so sidebar code can reach both sets through one import. Each entry added
 * here pairs a Chinese and an English wording under one key. Some wordings carry placeholders in
 * braces, such as {count}, {name} or {title}, for values known only when the text is shown. A key
 * added here must differ from the shell's keys unless it is meant to replace one.
 */
import { shellTexts } from "../../texts/shell-texts.ts";
import { defineTexts } from "../../texts/texts.ts";

/**
 * The spread comes first, so an entry below wins over a shell text with the same key. Both
 * languages of an entry use the same placeholders; a name changed in one wording has to change in
 * the other and at the callers. A count of one has its own key, `project.oneTask`, because
 * `project.taskCount` would read "1 tasks" in English. `project.pin` and `project.card.pin` share
 * their English wording but differ in Chinese, so merging them would change what Chinese users
 * read.
 */
export const t = defineTexts({
  ...shellTexts,
  "sidebar.pinned": { "zh-CN": "已固定", "en-US": "Pinned" },
  "sidebar.projects": { "zh-CN": "项目", "en-US": "Projects" },
  "sidebar.recent": { "zh-CN": "最近", "en-US": "Recent" },
  "sidebar.recentFolder": {
    "zh-CN": "最近使用的默认工作文件夹",
    "en-US": "The default folder for chats without a project",
  },
  "sidebar.moreProjects": { "zh-CN": "显示其余 {count} 个项目", "en-US": "Show {count} more projects" },
  "sidebar.fewerProjects": { "zh-CN": "收起项目", "en-US": "Show fewer projects" },
  "sidebar.showMore": { "zh-CN": "展开显示", "en-US": "Show more" },
  "sidebar.noChats": { "zh-CN": "暂无聊天", "en-US": "No chats yet" },
  "sidebar.noMatches": { "zh-CN": "没有匹配的对话", "en-US": "No chat matches" },
  "sidebar.newThreadIn": { "zh-CN": "在 {name} 中开始新对话", "en-US": "New chat in {name}" },
  "sidebar.moreActions": { "zh-CN": "更多操作", "en-US": "More actions" },
  "sidebar.underDevelopment": { "zh-CN": "正在开发", "en-US": "Under development" },
  "sidebar.pin": { "zh-CN": "置顶", "en-US": "Pin" },
  "sidebar.unpin": { "zh-CN": "取消置顶", "en-US": "Unpin" },

  "sidebar.running": { "zh-CN": "运行中", "en-US": "Running" },
  "sidebar.unread": { "zh-CN": "未读对话", "en-US": "Unread conversation" },
  "sidebar.warning": { "zh-CN": "任务失败", "en-US": "Task failed" },
  "sidebar.approval": { "zh-CN": "等待批准", "en-US": "Approval" },
  "sidebar.authorization": { "zh-CN": "等待用户授权", "en-US": "Authorization" },

  "sidebar.localDocument": { "zh-CN": "本地文档任务", "en-US": "Local document" },

  "project.pin": { "zh-CN": "固定项目", "en-US": "Pin project" },
  "project.pin.undo": { "zh-CN": "取消固定项目", "en-US": "Unpin project" },
  "project.reveal": { "zh-CN": "在资源管理器中打开", "en-US": "Reveal in Explorer" },
  "project.archive": { "zh-CN": "归档项目", "en-US": "Archive project" },
  "project.remove": { "zh-CN": "移除项目", "en-US": "Remove project" },
  "project.edit": { "zh-CN": "编辑项目", "en-US": "Edit project" },
  "project.card.pin": { "zh-CN": "置顶项目", "en-US": "Pin project" },
  "project.card.unpin": { "zh-CN": "取消置顶项目", "en-US": "Unpin project" },
  "project.taskCount": { "zh-CN": "{count} 个任务", "en-US": "{count} tasks" },
  "project.oneTask": { "zh-CN": "1 个任务", "en-US": "1 task" },

  "sidebar.noPrompt": { "zh-CN": "暂无 Prompt", "en-US": "No prompt yet" },
  "sidebar.locate": { "zh-CN": "在侧边栏中定位", "en-US": "Locate in sidebar" },
  "sidebar.removedProject": {
    "zh-CN": "该项目已移除，无法定位",
    "en-US": "This project was removed and cannot be located",
  },
  "sidebar.missingProject": {
    "zh-CN": "侧边栏中找不到该项目",
    "en-US": "This project is not available in the sidebar",
  },

  "dialog.rename": { "zh-CN": "重命名", "en-US": "Rename" },
  "dialog.delete": { "zh-CN": "删除", "en-US": "Delete" },
  "dialog.remove": { "zh-CN": "移除", "en-US": "Remove" },
  "dialog.threadTitle": { "zh-CN": "对话名称", "en-US": "Name of the chat" },
  "dialog.deleteThread": {
    "zh-CN": "删除后将从线程列表中移除，并清空该线程的历史入口。",
    "en-US": "This will remove the thread from the list and clear its history entry.",
  },
  "dialog.deleteNamedThread": {
    "zh-CN": "删除后将从线程列表中移除 “{title}”，并清空该线程的历史入口。",
    "en-US": "This will remove “{title}” from the thread list and clear its history entry.",
  },
  "project.threadsKept": {
    "zh-CN": "有些对话没能删除，请重试。",
    "en-US": "Some of its chats couldn't be deleted. Try again.",
  },
  "dialog.removeProject": {
    "zh-CN": "移除后将从工作区列表中隐藏 “{name}”，并永久删除 {count} 个对话和共享记忆，无法恢复。",
    "en-US": "This hides “{name}” from the workspace list and deletes its chats ({count}) and shared memory for good.",
  },
});
