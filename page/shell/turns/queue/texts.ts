/*
 * Holds the wording of the queue card, its notices and its error leads in Chinese and English.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * Names in braces are filled from the values given to t, so they must match in both languages. The
 * card passes max and count for either slot notice, though othersRunning uses only max. The cancel
 * text labels the button, while cancelled and restore belong to the notice that follows. The page
 * tests find the edit button by its Chinese label, so a new wording there has to be carried over
 * to them.
 */
export const t = defineTexts({
  queue: { "zh-CN": "等待中的提示", "en-US": "Waiting prompts" },
  drag: { "zh-CN": "拖动调整顺序", "en-US": "Drag to reorder" },
  steer: { "zh-CN": "引导", "en-US": "Steer" },
  steerHint: {
    "zh-CN": "立即引导：模型会放弃正在写的回答，按这条提示继续",
    "en-US": "Steer now: the model drops the answer it is writing and goes on with this prompt",
  },
  // The count can exceed the limit: an approval from before a restart holds no slot.
  othersNeedApproval: {
    "zh-CN": "最多同时进行 {max} 个对话，现有 {count} 个在等待你的批准。有空位后，这条提示就会开始。",
    "en-US":
      "Only {max} chats can run at once. Waiting for your approval: {count}. This prompt starts as soon as there is room.",
  },
  othersRunning: {
    "zh-CN": "最多同时进行 {max} 个对话。其中一个结束后，这条提示就会开始。",
    "en-US": "Only {max} chats can run at once. This prompt starts when one of them is done.",
  },
  unsteerHint: { "zh-CN": "撤销引导", "en-US": "Withdraw the steer" },
  edit: { "zh-CN": "编辑", "en-US": "Edit" },
  save: { "zh-CN": "保存", "en-US": "Save" },
  discard: { "zh-CN": "放弃修改", "en-US": "Discard the change" },
  editKept: {
    "zh-CN": "这条提示已不在等待，你的修改已放进输入框",
    "en-US": "That prompt no longer waits. Your change is in the message box.",
  },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },
  cancelled: { "zh-CN": "已取消这条提示", "en-US": "The prompt was cancelled" },
  restore: { "zh-CN": "撤销", "en-US": "Undo" },
  notReordered: { "zh-CN": "无法调整任务顺序", "en-US": "Failed to reorder queued task" },
  notChanged: { "zh-CN": "无法修改等待中的任务", "en-US": "Failed to update queued task" },
});
