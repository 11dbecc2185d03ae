import type { Language } from "../../shared/preferences/desktop-preferences.ts";
import { currentLanguage } from "./texts.ts";

/** Records carry some texts in one language, whichever the user reads: what they say in the other one. */
const translations: Readonly<Record<Language, Readonly<Record<string, string>>>> = {
  "zh-CN": {
    Draft: "草稿",
    Ready: "就绪",
    Planning: "规划中",
    Executing: "执行中",
    Verifying: "验证中",
    "Awaiting approval": "等待批准",
    Completed: "已完成",
    Failed: "失败",
    Cancelled: "已取消",
    Paused: "已暂停",
    Stopping: "正在停止",
    Running: "运行中",
    Connected: "已连接",
    Fallback: "本地备用",
    Offline: "离线",

    "Run command": "运行命令",
    "Write file": "写入文件",
    "Edit file": "修改文件",
    "Copy file": "复制文件",
    "Move file": "移动文件",
    "Copy folder": "复制目录",
    "Move folder": "移动目录",

    "Describe the first task.": "描述第一个任务。",
    "Select a project or describe the first task.": "选择一个项目，或描述第一个任务。",
    "Describe the next task to begin planning.": "描述下一个任务，然后开始规划。",
    "Create or open a thread to turn the shell into an active task runtime.": "新建或打开一个对话来开始任务。",
    "Review the proposed path and choose the first action.": "查看建议的步骤，并选择第一个操作。",
    "Wait for the current workspace action to finish.": "等待当前操作完成。",
    "Inspect the latest result and confirm whether to continue.": "检查最新结果，确认是否继续。",
    "Review the blocking action and decide whether to proceed.": "查看待批准的操作，决定是否继续。",
    "Start a follow-up task or open a new thread.": "继续提出要求，或新建一个对话。",
    "Inspect the blocking reason and choose a recovery action.": "查看原因，再决定如何恢复。",
    "Review the completed task.": "查看完成的任务。",
    "Review the failed task before retrying.": "查看失败的原因，然后重试。",
    "Start a new request when ready.": "准备好后可以提出新的要求。",
    "Resume the task when ready.": "准备好后可以继续任务。",
    "Wait for the current turn to exit.": "等待当前回合结束。",
    "Review the refreshed workspace context.": "查看刷新后的工作区。",
    "Continue with the local planner path.": "继续使用本地规划。",
    "Continue the task after clearing command history.": "命令历史已清除，可以继续任务。",

    "Approval is required before the next runtime action can continue.": "下一个操作需要你的批准。",
    "The latest runtime action failed.": "最近的操作失败了。",
    "Paused by the user.": "你暂停了任务。",
    "No workspace is currently selected.": "当前没有选择工作区。",

    "A different expert is selected. This prompt stays queued as a separate follow-up after the current turn.":
      "已选择其他专家。这条提示会留在队列中，在当前轮次结束后单独处理。",

    "Workspace context was refreshed from disk.": "已从磁盘刷新工作区。",
    "A fresh thread was created and set as active.": "已新建对话并切换过去。",
    "Command history was cleared for this local shell.": "已清除命令历史。",
    "Provider routing was reset to local fallback.": "模型路由已重置为本地备用。",

    "Failed to boot the desktop workbench": "无法启动工作台",
    "Failed to create a new session from the selected workspace": "无法在所选工作区中新建对话",
    "Failed to delete the selected thread": "无法删除对话",
    "Failed to disconnect Velmora": "无法退出 Velmora",
    "Failed to load the workbench": "无法读取工作台",
    "Failed to open Velmora": "无法打开 Velmora",
    "Failed to open the selected thread": "无法打开对话",
    "Failed to refresh compacted context": "无法刷新压缩后的上下文",
    "Failed to refresh completed task": "无法刷新完成的任务",
    "Failed to refresh the thread list": "无法刷新对话列表",
    "Failed to rename the selected thread": "无法重命名对话",
    "Failed to save the preferences": "无法保存设置",
    "Failed to select a project for the new session": "无法为新对话选择项目",
    "Failed to switch workspace": "无法切换工作区",
    "Recovery action failed": "恢复操作失败",

    "built-in": "内置",
    Thinking: "正在思考",
    "Running command": "正在运行命令",
  },
  "en-US": {
    正在等待压缩上下文: "Waiting to compact the context",
    正在等待重试压缩上下文: "Waiting to compact the context again",
    正在重试压缩上下文: "Compacting the context again",
    等待用户授权: "Waiting for authorization",
    "请完成企业微信授权，生效后自动继续当前任务。":
      "Complete the WeCom authorization. The task goes on by itself afterwards.",
  },
};

/** A fixed text in the user's language; any other text as it is. */
export const translated = (text: string): string => translations[currentLanguage()][text] ?? text;
