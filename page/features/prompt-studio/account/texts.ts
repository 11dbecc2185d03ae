/*
 * Holds the wording of the account task list in Chinese and English, with the names of the task
 * states in a table of their own. The list and its rows look texts up by key, and several of those
 * keys are values from the program, such as a source, a media kind or a copy state. Renaming a key
 * therefore means changing the type or the code that produces it as well.
 */
import type { VidoraTaskStatus } from "../../../../shared/media/vidora.ts";
import { defineTexts } from "../../../texts/texts.ts";

/**
 * Some keys are put together at run time: the source "vidora" leads to "vidora.scope",
 * "vidora.origin" and "vidora.cost", so a new source needs all of these besides its own name.
 * "disconnected", "changed" and "unavailable" are the outcomes of `reasonOf`. Words in braces are
 * filled in by the caller: a count of 3 with the source "Website tasks" reads "Website tasks: 3
 * loaded".
 */
export const t = defineTexts({
  title: { "zh-CN": "账号任务", "en-US": "Account tasks" },
  close: { "zh-CN": "关闭账号任务", "en-US": "Close" },
  refresh: { "zh-CN": "刷新账号任务", "en-US": "Reload the account tasks" },
  sources: { "zh-CN": "任务来源", "en-US": "Where the tasks were made" },
  vidora: { "zh-CN": "网页端任务", "en-US": "Website tasks" },
  desktop: { "zh-CN": "桌面任务摘要", "en-US": "Desktop tasks" },
  "vidora.scope": {
    "zh-CN": "同账号各 Key 的网页端任务；结果请到 Corvanta-Vidora 网页端查看，此处不提供本机文件。",
    "en-US":
      "What all keys of this account made on the Corvanta-Vidora website. See the results there: they aren't on this computer.",
  },
  "desktop.scope": {
    "zh-CN": "同账号各 Key 的桌面任务摘要（含其他客户端）；本机作品与续作仍在原任务历史中。",
    "en-US":
      "What all keys of this account made in desktop clients, also on other computers. Works made here are still in their own history.",
  },
  online: { "zh-CN": "网页查看", "en-US": "Open the website" },
  "online.failed": {
    "zh-CN": "网页暂时无法打开，请重试。",
    "en-US": "The website can't be opened right now. Please try again.",
  },
  reading: { "zh-CN": "正在读取账号任务…", "en-US": "Loading the account tasks…" },
  loaded: { "zh-CN": "已载入 {count} 条{source}", "en-US": "{source}: {count} loaded" },
  none: { "zh-CN": "暂无共享{source}", "en-US": "{source}: none yet" },
  more: { "zh-CN": "加载更多", "en-US": "Load more" },
  disconnected: {
    "zh-CN": "请连接账号后重新读取账号任务。",
    "en-US": "Connect your account, then load the account tasks again.",
  },
  changed: {
    "zh-CN": "账号已变化，请关闭后重新打开。",
    "en-US": "The account has changed. Close this list and open it again.",
  },
  unavailable: {
    "zh-CN": "账号任务暂不可用，请刷新重试。",
    "en-US": "The account tasks aren't available right now. Please reload them.",
  },
  video: { "zh-CN": "视频", "en-US": "Video" },
  image: { "zh-CN": "图片", "en-US": "Image" },
  "vidora.origin": {
    "zh-CN": "来源：Corvanta-Vidora 网页端；本机文件状态未知。",
    "en-US": "Made on the Corvanta-Vidora website; it may not be on this computer.",
  },
  "desktop.origin": {
    "zh-CN": "来源：桌面客户端（含其他客户端）；仅任务摘要，本机文件状态未知。",
    "en-US": "Made in a desktop client; a summary only, and it may not be on this computer.",
  },
  "vidora.cost": { "zh-CN": "费用待核实（此列表不含账单）", "en-US": "Cost not verified: this list has no bills" },
  "desktop.cost": { "zh-CN": "费用：客户端上报，待核实", "en-US": "Cost as the client reported it, not verified" },
  id: { "zh-CN": "任务编号", "en-US": "Task number" },
  copy: { "zh-CN": "复制任务编号", "en-US": "Copy the task number" },
  copied: { "zh-CN": "已复制任务编号", "en-US": "Task number copied" },
  copyFailed: { "zh-CN": "复制失败，请重试", "en-US": "Not copied, please try again" },
});

/**
 * Typed by the status, so each state needs a text here. The states are kept out of `t`, and a row
 * passes its status straight in as the key.
 */
export const taskStateLabel = defineTexts<VidoraTaskStatus>({
  succeeded: { "zh-CN": "生成成功", "en-US": "Generated" },
  failed: { "zh-CN": "失败", "en-US": "Failed" },
  running: { "zh-CN": "生成中", "en-US": "Generating" },
  queued: { "zh-CN": "排队中", "en-US": "Queued" },
  saving: { "zh-CN": "保存中", "en-US": "Saving" },
  cancelled: { "zh-CN": "已取消", "en-US": "Cancelled" },
  unknown: { "zh-CN": "结果待核实", "en-US": "Outcome unknown" },
});
