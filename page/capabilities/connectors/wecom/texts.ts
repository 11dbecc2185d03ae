/*
 * Holds the words for connecting WeCom, from the states of a connection to the examples and the
 * failure codes. Many keys are grouped by what stands before the dot: "state." names five states,
 * "example." the sample requests, and "panel." a second, partly shorter set of words for waiting,
 * failing, opening the page and disconnecting. No text has a placeholder in braces, so a lookup
 * needs only its key. The one inserted value is the client version, put in when the module loads.
 */
import { oldestClientVersions } from "../../../../shared/outside-clients.ts";
import { defineTexts } from "../../../texts/texts.ts";

/**
 * Read once and used in both languages of noClient, so the two can't name different versions.
 */
const version = oldestClientVersions.wecom;

/**
 * panel.disclosure repeats part of permissions: both say that authorization binds a bot and that
 * the CLI reports the application name and call chain, so a change to that statement belongs in
 * both. failed and panel.failed share their Chinese words but not their English ones. The
 * upper-case keys keep similar outcomes apart: WECOM_AUTH_FAILED asks the user to retry,
 * WECOM_AUTH_EXPIRED to connect again. disconnectConsequence must keep its limit clear, that only
 * the connection in Corvanta ends while the bot and its permissions in WeCom remain.
 */
export const t = defineTexts({
  "state.disconnected": { "zh-CN": "未连接", "en-US": "Not connected" },
  "state.connecting": { "zh-CN": "正在连接", "en-US": "Connecting" },
  "state.waiting": { "zh-CN": "等待授权", "en-US": "Waiting for authorization" },
  "state.connected": { "zh-CN": "已连接", "en-US": "Connected" },
  "state.failed": { "zh-CN": "需要处理", "en-US": "Needs attention" },
  connect: { "zh-CN": "连接企业微信", "en-US": "Connect WeCom" },
  retry: { "zh-CN": "重试", "en-US": "Retry" },
  cancel: { "zh-CN": "取消连接", "en-US": "Cancel connection" },
  openPage: { "zh-CN": "打开授权页面", "en-US": "Open authorization page" },
  purpose: {
    "zh-CN": "连接企业微信机器人，在会话中处理文档、表格、日程和消息。写入操作会先提交给你审批。",
    "en-US":
      "Connect your WeCom bot to work with documents, tables, schedules, and messages. Changes are submitted for your approval.",
  },
  pending: {
    "zh-CN": "请在官方页面完成扫码授权，期间可随时取消连接。",
    "en-US": "Complete authorization on the official page. You can cancel at any time.",
  },
  failed: { "zh-CN": "连接未完成，请重试。", "en-US": "Connection did not complete. Please retry." },
  noClient: {
    "zh-CN": `连接企业微信需要它的命令行客户端 ${version} 或更新的版本。请把客户端的路径填入环境变量 CORVANTA_WECOM_CLIENT，再重新启动 Corvanta。`,
    "en-US": `Connecting needs WeCom's command-line client ${version} or newer. Set CORVANTA_WECOM_CLIENT to its path and start Corvanta again.`,
  },
  notDisconnected: { "zh-CN": "未能断开连接，请重试。", "en-US": "Could not disconnect. Please retry." },
  notOpened: {
    "zh-CN": "授权页面未能打开，请取消连接后重试。",
    "en-US": "The authorization page could not be opened. Cancel the connection and try again.",
  },
  permissions: {
    "zh-CN": "授权将绑定企业微信机器人，可用操作取决于机器人权限和企业审批。企业微信 CLI 会回传程序名称与调用链。",
    "en-US":
      "Authorization binds a WeCom bot. Available actions depend on its permissions and your organization approval. The CLI reports the application name and call chain.",
  },
  account: { "zh-CN": "企业微信账号", "en-US": "WeCom account" },
  disconnectTitle: { "zh-CN": "断开企业微信？", "en-US": "Disconnect WeCom?" },
  disconnectConsequence: {
    "zh-CN": "这会断开 Corvanta 的企业微信连接，不会删除机器人，也不代表已撤销企业微信端的权限。",
    "en-US":
      "This removes the connection from Corvanta. It does not delete your bot or revoke its permissions in WeCom.",
  },

  "example.today": { "zh-CN": "查看今天的日程和待办", "en-US": "Today’s schedules and todos" },
  "example.todo": { "zh-CN": "给自己记一条待办", "en-US": "Create a todo for myself" },
  "example.schedule": { "zh-CN": "安排一次日程", "en-US": "Arrange a schedule" },
  "example.find": { "zh-CN": "查找我有权限的文档", "en-US": "Find documents I can access" },
  "example.save": { "zh-CN": "将内容保存为智能文档", "en-US": "Save content as a smart document" },
  "example.send": { "zh-CN": "把结果发送到本人聊天", "en-US": "Send results to my own chat" },
  "example.policy": {
    "zh-CN": "查找组织规范中的条款，摘录后发给我",
    "en-US": "Find policy details and send me the cited answer",
  },

  "panel.waiting": { "zh-CN": "等待授权完成", "en-US": "Waiting for authorization" },
  "panel.failed": { "zh-CN": "连接未完成，请重试。", "en-US": "Connection did not complete. Retry." },
  "panel.openPage": { "zh-CN": "打开授权页面", "en-US": "Open authorization" },
  "panel.disconnect": { "zh-CN": "断开", "en-US": "Disconnect" },
  "panel.disclosure": {
    "zh-CN": "授权将绑定企业微信机器人。企业微信 CLI 会回传程序名称与调用链。",
    "en-US": "Authorization binds a WeCom bot. The WeCom CLI reports the application name and call chain.",
  },
  diagnosticCode: { "zh-CN": "诊断代码", "en-US": "Diagnostic code" },
  WECOM_AUTH_FAILED: { "zh-CN": "授权未完成，请重试。", "en-US": "The authorization did not complete. Retry." },
  WECOM_AUTH_EXPIRED: { "zh-CN": "授权已失效，请重新连接。", "en-US": "The authorization has expired. Connect again." },
  WECOM_AUTH_CANCELLED: { "zh-CN": "连接已取消。", "en-US": "The connection was cancelled." },
  WECOM_STATUS_UNAVAILABLE: {
    "zh-CN": "暂时无法核验连接，请检查网络。",
    "en-US": "The connection can't be verified. Check your network.",
  },
});
