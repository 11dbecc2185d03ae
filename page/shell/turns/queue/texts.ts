import { defineTexts } from "../../../texts/texts.ts";

export const t = defineTexts({
  queue: { "zh-CN": "等待中的提示", "en-US": "Waiting prompts" },
  drag: { "zh-CN": "拖动调整顺序", "en-US": "Drag to reorder" },
  steer: { "zh-CN": "引导", "en-US": "Steer" },
  steerHint: { "zh-CN": "提交，但不中断模型运行", "en-US": "Send now, without interrupting the model" },
  unsteerHint: { "zh-CN": "撤销引导", "en-US": "Withdraw the steer" },
  edit: { "zh-CN": "编辑", "en-US": "Edit" },
  save: { "zh-CN": "保存", "en-US": "Save" },
  discard: { "zh-CN": "放弃修改", "en-US": "Discard the change" },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },
  cancelled: { "zh-CN": "已取消这条提示", "en-US": "The prompt was cancelled" },
  restore: { "zh-CN": "撤销", "en-US": "Undo" },
  notReordered: { "zh-CN": "无法调整任务顺序", "en-US": "Failed to reorder queued task" },
  notChanged: { "zh-CN": "无法修改等待中的任务", "en-US": "Failed to update queued task" },
});
