/*
 * Holds the words of the Cloudflare dialog in Chinese and English and offers them through a lookup
 * by key. Some keys are written out where they are used, others are put together at run time from
 * state values, so a key that seems to have no user may still be needed. The words shared by all
 * connectors come from another table, which the dialog imports under the name common.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * Three groups of keys must match values in the state. "status." is followed by the
 * configuration's authStatus, or by "none" when there is no configuration. "pages", "r2" and
 * "workersAi" are the names of capabilities, and "available", "needs-permission", "unavailable"
 * and "unknown" are their states. The browser tests find buttons and notices by the Chinese words,
 * so a change of wording there has to be made in both places. The two client notes differ only in
 * English.
 */
export const t = defineTexts({
  "status.none": { "zh-CN": "状态暂不可用", "en-US": "Status unavailable" },
  "status.authorized": { "zh-CN": "已连接", "en-US": "Connected" },
  "status.unauthorized": { "zh-CN": "未连接", "en-US": "Not connected" },
  "status.unknown": { "zh-CN": "尚未检查状态", "en-US": "Status not checked" },
  configText: {
    "zh-CN": "连接 Cloudflare，用于管理交付、部署和 Workers AI。关闭此窗口不会撤销外部授权。",
    "en-US":
      "Connect Cloudflare to manage delivery, deployment, and Workers AI. Closing this dialog does not revoke external access.",
  },
  check: { "zh-CN": "检查状态", "en-US": "Check status" },
  connect: { "zh-CN": "连接", "en-US": "Connect" },
  openWorkbench: { "zh-CN": "打开工作台", "en-US": "Open workbench" },

  chooseAccount: { "zh-CN": "请选择要连接的 Cloudflare 账号。", "en-US": "Choose the Cloudflare account to connect." },
  authorizeInBrowser: { "zh-CN": "请在浏览器中完成授权。", "en-US": "Complete authorization in your browser." },
  clientNoteWhile: {
    "zh-CN": "浏览器授权页可能显示 Wrangler，它是内置的 Cloudflare 客户端。",
    "en-US": "The browser authorization page may show Wrangler, the bundled Cloudflare client.",
  },
  clientNote: {
    "zh-CN": "浏览器授权页可能显示 Wrangler，它是内置的 Cloudflare 客户端。",
    "en-US": "Browser authorization may show Wrangler, the bundled Cloudflare client.",
  },
  authorizing: { "zh-CN": "授权中", "en-US": "Authorizing" },
  failed: {
    "zh-CN": "Cloudflare 授权或连接未完成，请重试。",
    "en-US": "Cloudflare authorization or connection could not be completed. Try again.",
  },
  retry: { "zh-CN": "重试", "en-US": "Try again" },
  purpose: {
    "zh-CN": "连接 Cloudflare，用于网页发布、文件存储与会议转写。",
    "en-US": "Connect Cloudflare for web publishing, file storage, and meeting transcription.",
  },
  revokeUnconfirmed: {
    "zh-CN": "本机已断开，远端授权撤销尚未确认；可前往 Cloudflare 账号检查授权。",
    "en-US": "Disconnected locally. Remote revocation is unconfirmed; review access in your Cloudflare account.",
  },
  connectCloudflare: { "zh-CN": "连接 Cloudflare", "en-US": "Connect Cloudflare" },

  checkedApart: { "zh-CN": "每项能力均独立检测。", "en-US": "Each capability is checked independently." },
  costs: {
    "zh-CN": "Workers AI 费用与此账号中的其他调用共用。",
    "en-US": "Workers AI costs are shared with other calls on this account.",
  },
  pages: { "zh-CN": "网页发布", "en-US": "Publish web" },
  r2: { "zh-CN": "文件存储", "en-US": "File storage" },
  workersAi: { "zh-CN": "会议转写", "en-US": "Meeting transcription" },
  available: { "zh-CN": "可用", "en-US": "Available" },
  "needs-permission": { "zh-CN": "需要授权", "en-US": "Needs permission" },
  unavailable: { "zh-CN": "不可用", "en-US": "Unavailable" },
  unknown: { "zh-CN": "尚未检测", "en-US": "Not checked" },
  open: { "zh-CN": "打开", "en-US": "Open" },
  reauthorize: { "zh-CN": "补充授权", "en-US": "Authorize permission" },
  refresh: { "zh-CN": "刷新状态", "en-US": "Refresh status" },
  disconnect: { "zh-CN": "断开", "en-US": "Disconnect" },
  disconnectQuestion: {
    "zh-CN": "要从 Corvanta 断开 Cloudflare 吗？",
    "en-US": "Disconnect Cloudflare from Corvanta?",
  },
  disconnectConsequence: {
    "zh-CN": "本地凭据将被移除，远端授权是否撤销尚未确认。",
    "en-US": "Local credentials will be removed. Remote authorization revocation is not confirmed.",
  },
});
