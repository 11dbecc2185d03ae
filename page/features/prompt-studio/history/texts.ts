/*
 * Holds the Chinese and English wordings for a history of picture orders: the result and duration
 * of the last order, the states of the list as a whole, and the status of a single entry. Names in
 * braces stand for values such as a count or a title, and both languages of an entry carry the
 * same names.
 */
import { defineTexts } from "../../../texts/texts.ts";

export const t = defineTexts({
  lastOrder: { "zh-CN": "上次提交", "en-US": "Last order" },
  allDone: { "zh-CN": "{succeeded} 张已完成", "en-US": "{succeeded} made" },
  partlyDone: { "zh-CN": "{succeeded} 张成功，{failed} 张未成功", "en-US": "{succeeded} made, {failed} failed" },
  elapsed: { "zh-CN": "用时 {minutes}分{seconds}秒", "en-US": "took {minutes}m {seconds}s" },

  reading: { "zh-CN": "正在读取线程记录...", "en-US": "Reading your chats..." },
  unavailable: { "zh-CN": "历史记录暂不可用。", "en-US": "The history is unavailable." },
  none: { "zh-CN": "还没有图片创作记录。", "en-US": "No pictures yet." },
  deleted: { "zh-CN": "已删除", "en-US": "Deleted" },
  threadDeleted: { "zh-CN": "该历史线程已被删除。", "en-US": "This chat was deleted." },
  charged: { "zh-CN": "已扣费，待恢复", "en-US": "Charged, to be recovered" },
  uncertain: { "zh-CN": "待核实", "en-US": "To be checked" },
  completed: { "zh-CN": "已完成", "en-US": "Done" },
  failed: { "zh-CN": "未成功", "en-US": "Failed" },
  queued: { "zh-CN": "排队中", "en-US": "Queued" },
  generating: { "zh-CN": "生成中", "en-US": "Generating" },
  openThread: { "zh-CN": "打开线程：{title}", "en-US": "Open the chat: {title}" },
});
