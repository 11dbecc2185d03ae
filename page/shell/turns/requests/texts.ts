/*
 * Holds, in Chinese and in English, what the request handlers of a turn tell the user: leads for
 * failure notices and short notes on the state of a command, a task or a memory candidate. A
 * handler calls t with a key, as workspace-actions.ts does with notCommitted, and hands the result
 * to setRuntimeError together with the caught error.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * A name in braces is filled from the values passed to t, so it has to be the same in both
 * languages and at the call.
 */
export const t = defineTexts({
  notRun: { "zh-CN": "无法运行 {command}", "en-US": "Failed to run {command}" },
  busy: {
    "zh-CN": "任务还在进行，结束或暂停后才能运行 {command}。",
    "en-US": "{command} can run once the task has ended or is paused.",
  },
  compacted: {
    "zh-CN": "上下文已压缩，对话记录保持不变。",
    "en-US": "The context is compacted. The chat stays as it is.",
  },
  needsThread: { "zh-CN": "请先开始一个对话。", "en-US": "Start a chat first." },
  notPaused: { "zh-CN": "暂停任务失败", "en-US": "Failed to pause the task" },
  mediaGoesOn: {
    "zh-CN": "已提交的图片或视频无法暂停，完成后会显示在这里。",
    "en-US": "A picture or video that was ordered can't be paused. It appears here when it is ready.",
  },
  notResumed: { "zh-CN": "继续执行失败", "en-US": "Failed to resume the task" },
  notRetried: { "zh-CN": "无法重试压缩上下文", "en-US": "Failed to retry context compaction" },
  notRemembered: { "zh-CN": "无法确认共享记忆", "en-US": "Failed to confirm shared memory" },
  notDeclined: { "zh-CN": "无法移除这条候选记忆", "en-US": "Failed to drop the memory candidate" },
  candidateGone: { "zh-CN": "这条候选记忆已不可用。", "en-US": "The memory candidate is no longer available." },
  suggestionNotRun: { "zh-CN": "无法运行建议的命令", "en-US": "Failed to run the suggested command" },
  notCommitted: { "zh-CN": "无法创建提交", "en-US": "Failed to create a commit" },
  failedRestoreCheckpoint: { "zh-CN": "无法恢复检查点", "en-US": "Failed to restore the checkpoint" },
});
