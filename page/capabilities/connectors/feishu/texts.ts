/*
 * Holds the words of the Feishu dialog and card, with Chinese and English under one key. The
 * dialog builds many of the keys while it draws: the phase goes behind "button." and "status.", a
 * connection's state behind "source.", and the source's own name, such as feishu_task, is a key by
 * itself. A new phase or state therefore needs its texts here before it can be shown. The words
 * for a missing client come from no-client.ts, so that they stay the same here and in
 * failure-text.ts.
 */
import { defineTexts } from "../../../texts/texts.ts";
import { noFeishuClientText } from "./no-client.ts";

/**
 * Each of the eight phases has a button text, and each but idle a status text; statusLine leaves
 * idle blank without a lookup. For example, the phase "waiting" gives "Check connection" on the
 * button and the request to finish in the browser below it. Words in braces stand for values that
 * the caller passes: {account} in "status.connected", and {source} in the English
 * "source.connected", which makes "Tasks connected" for feishu_task. The keys "source.readOnly"
 * and "source.notPermitted" are not states; sourceRow picks them when a permission is lacking.
 */
export const t = defineTexts({
  connectTitle: { "zh-CN": "连接 飞书", "en-US": "Connect Feishu" },
  purpose: {
    "zh-CN":
      "连接飞书，在 Corvanta 中查看日历、管理任务，并在会话中阅读、整理文档与知识库。文档权限按任务需要单独授权。",
    "en-US":
      "Connect Feishu to view calendars, manage tasks, and work with documents in your conversations. Document permissions are requested when needed.",
  },
  needsClient: { "zh-CN": "需要客户端", "en-US": "Client needed" },
  noClient: noFeishuClientText,
  "button.offline": { "zh-CN": "重新连接", "en-US": "Reconnect" },
  "status.offline": {
    "zh-CN": "暂时无法确认飞书账号，日程显示的是上次的内容。请检查网络；如果授权已过期，请重新连接。",
    "en-US":
      "The Feishu account can't be checked, so the agenda shows what it had. Check the network, or reconnect if the authorization has expired.",
  },
  "button.idle": { "zh-CN": "连接", "en-US": "Connect" },
  "button.connecting": { "zh-CN": "连接中…", "en-US": "Connecting..." },
  "button.failed": { "zh-CN": "重新连接", "en-US": "Reconnect" },
  "button.withheld": { "zh-CN": "重新连接", "en-US": "Reconnect" },
  "button.noClient": { "zh-CN": "重新连接", "en-US": "Reconnect" },
  "status.noClient": noFeishuClientText,
  "status.withheld": {
    "zh-CN": "飞书没有授予这项权限。权限由企业管理时，请联系管理员。",
    "en-US": "Feishu didn't grant this permission. Your company's administrator may have to allow it.",
  },
  "button.connected": { "zh-CN": "已连接", "en-US": "Connected" },
  "button.waiting": { "zh-CN": "检查连接状态", "en-US": "Check connection" },
  "status.connecting": {
    "zh-CN": "正在准备连接，如浏览器弹出授权页面，请按提示完成授权。",
    "en-US": "Preparing the connection. Complete authorization in your browser if prompted.",
  },
  "status.failed": {
    "zh-CN": "连接失败，请检查网络或授权状态后重试。",
    "en-US": "Connection failed. Check your network and authorization, then try again.",
  },
  "status.connected": { "zh-CN": "已连接 · {account}", "en-US": "Connected · {account}" },
  "status.waiting": {
    "zh-CN": "等待授权完成。在浏览器确认后，点击检查连接状态。",
    "en-US": "Waiting for authorization. Check the connection after finishing in your browser.",
  },
  account: { "zh-CN": "飞书账号", "en-US": "Feishu account" },

  "example.summarize": {
    "zh-CN": "阅读这篇飞书文档，总结要点和待办",
    "en-US": "Read this Feishu document and list its key points and to-dos",
  },
  "example.find": {
    "zh-CN": "在飞书知识库中查找本季度的项目计划",
    "en-US": "Find this quarter's project plan in the Feishu wiki",
  },
  "example.create": {
    "zh-CN": "把这次讨论的结论写成一篇新的飞书文档",
    "en-US": "Write the outcome of this discussion into a new Feishu document",
  },

  permissions: {
    "zh-CN": "日历与任务沿用现有飞书连接，文档通过 /feishu-doc 按需申请权限。",
    "en-US":
      "Calendar and task access use your existing Feishu connection. Documents request their own permissions through /feishu-doc.",
  },
  feishu_calendar: { "zh-CN": "日历", "en-US": "Calendar" },
  feishu_task: { "zh-CN": "任务", "en-US": "Tasks" },
  documents: { "zh-CN": "文档与知识库", "en-US": "Documents and knowledge" },
  whenNeeded: { "zh-CN": "按需授权", "en-US": "Authorized when needed" },
  "source.notPermitted": { "zh-CN": "没有权限", "en-US": "Not allowed" },
  "source.readOnly": { "zh-CN": "只读", "en-US": "Read-only" },
  authorize: { "zh-CN": "授权", "en-US": "Allow" },
  "source.connected": { "zh-CN": "已连接", "en-US": "{source} connected" },
  "source.error": { "zh-CN": "需要处理", "en-US": "Connection needs attention" },
  "source.authorizing": { "zh-CN": "正在授权", "en-US": "Authorizing" },
  "source.refreshing": { "zh-CN": "正在刷新", "en-US": "Refreshing" },
  "source.offline": { "zh-CN": "当前离线", "en-US": "Offline" },
  "source.runtime_missing": { "zh-CN": "需要安装运行环境", "en-US": "Runtime needed" },
  "source.runtime_installing": { "zh-CN": "正在安装运行环境", "en-US": "Installing runtime" },
  "source.disconnected": { "zh-CN": "正在处理", "en-US": "In progress" },
  openAgenda: { "zh-CN": "打开日程助手", "en-US": "Open agenda" },

  disconnectQuestion: { "zh-CN": "要从 Corvanta 断开此来源吗？", "en-US": "Disconnect this source from Corvanta?" },
  disconnectConsequence: {
    "zh-CN": "这会停止 Corvanta 同步，不代表已撤销飞书端的访问权限。",
    "en-US": "This stops Corvanta synchronization. It does not claim to revoke access from Feishu.",
  },
});
