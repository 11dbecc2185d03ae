/*
 * Turns the agenda's failure and status messages into a lookup function once, when the module
 * loads. An entry holds a Chinese and an English wording under one key, so a message has to be
 * changed in both to keep them saying the same. The views shown under `views/` import their `t`
 * from a texts module in their own folder, not from here.
 */
import { defineTexts } from "../../texts/texts.ts";

/**
 * `{title}` in `addFailed` is a placeholder and has to be spelled alike in both languages. Several
 * wordings make a promise: `readOnlyTasks`, `deletedInFeishu` and `inConflict` say that changes
 * are kept, `notCreated` that the item is saved on this computer. Show them where that already
 * holds.
 */
export const t = defineTexts({
  failed: { "zh-CN": "操作未完成", "en-US": "That didn't work" },
  loadFailed: { "zh-CN": "日程加载失败", "en-US": "The agenda could not be loaded" },
  addFailed: { "zh-CN": "“{title}”未能添加", "en-US": "“{title}” could not be added" },
  deleteFailed: { "zh-CN": "删除失败", "en-US": "The item could not be deleted" },
  remoteDeleteFailed: { "zh-CN": "飞书删除失败", "en-US": "The task could not be deleted in Feishu" },
  checkFailed: { "zh-CN": "飞书连接检查失败", "en-US": "The Feishu connection could not be checked" },
  connectFailed: { "zh-CN": "飞书连接失败", "en-US": "Feishu could not be connected" },
  signedOut: { "zh-CN": "登录已过期", "en-US": "Signed out" },
  readOnlyTasks: {
    "zh-CN": "没有修改飞书任务的权限，你的修改留在本机。可在“飞书连接”中补充授权。",
    "en-US":
      "The permission to change Feishu tasks is missing, so your changes stay here. You can add it under Feishu.",
  },
  itemGone: { "zh-CN": "未找到该事项，请刷新后重试", "en-US": "That item was not found. Refresh and try again." },
  nextGone: { "zh-CN": "未找到下一项，请刷新后重试", "en-US": "The next item was not found. Refresh and try again." },
  conflictGone: {
    "zh-CN": "该冲突已经处理，请刷新日程",
    "en-US": "That conflict is already resolved. Refresh the agenda.",
  },
  noSyncTarget: {
    "zh-CN": "飞书连接不可用，请重新连接或改为仅本机",
    "en-US": "Feishu isn't available. Connect again, or save on this computer only.",
  },
  notPromoted: {
    "zh-CN": "飞书暂时未完成同步，可在当前事项中重试",
    "en-US": "Not synced to Feishu yet. You can try again from this item.",
  },
  deletedInFeishu: {
    "zh-CN": "这项任务在飞书里已被删除。你的修改已保留，请关闭编辑后在列表中决定如何处理",
    "en-US":
      "This task was deleted in Feishu. Your changes are kept: close the editor and decide about it in the list.",
  },
  inConflict: {
    "zh-CN": "这项任务在飞书里也被修改了。你的修改已保留，请关闭编辑后在列表中处理冲突",
    "en-US":
      "This task was also changed in Feishu. Your changes are kept: close the editor and resolve the conflict in the list.",
  },
  notCreated: {
    "zh-CN": "飞书暂时未完成同步，事项已保存在本机",
    "en-US": "Not synced to Feishu yet; the item is saved on this computer",
  },
  wecomGone: {
    "zh-CN": "企业微信未连接或该内容已更新，请刷新后重试",
    "en-US": "WeCom isn't connected, or this entry has changed. Refresh and try again.",
  },
});
