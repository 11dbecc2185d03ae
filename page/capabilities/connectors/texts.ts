/*
 * Holds the words that the connectors tab shares among its cards and dialogs, in Chinese and
 * English. The Feishu dialog and the MCP form import its t as common beside their own texts, so
 * that words such as "Connected" and "Disconnect" need no second copy there. A change here can
 * thus show in several places at once, while words for one service's dialog stand in that
 * service's own file.
 */
import { defineTexts } from "../../texts/texts.ts";

/**
 * The keys cloudflare, feishu and wecom equal the Service names, with ".kind" and ".text" behind
 * them for the longer words. {name} in removeServer needs a value from the caller. confirmTitle
 * and confirm share their Chinese words but differ in English, where one reads "Confirm
 * disconnect" and the other "Disconnect", so they can't be merged into one key.
 */
export const t = defineTexts({
  title: { "zh-CN": "连接器", "en-US": "Connectors" },
  search: { "zh-CN": "搜索连接器", "en-US": "Search connectors" },
  refresh: { "zh-CN": "刷新连接状态", "en-US": "Refresh the connections" },
  noMatch: { "zh-CN": "没有匹配的连接器。", "en-US": "No matching connectors." },
  someNotRefreshed: {
    "zh-CN": "部分连接器状态暂时无法刷新。",
    "en-US": "Some connector status could not be refreshed.",
  },
  notRefreshed: { "zh-CN": "连接器状态暂时无法刷新。", "en-US": "Connector status could not be refreshed." },
  actionFailed: {
    "zh-CN": "操作未完成，请稍后重试。",
    "en-US": "This action could not be completed. Please try again.",
  },

  cloudflare: { "zh-CN": "Cloudflare", "en-US": "Cloudflare" },
  "cloudflare.kind": { "zh-CN": "发布与云服务", "en-US": "Publishing and cloud" },
  "cloudflare.text": {
    "zh-CN": "把网页发布到自己的账号，存放文件，并转写会议。",
    "en-US": "Publish pages to your own account, store files and transcribe meetings.",
  },
  feishu: { "zh-CN": "飞书", "en-US": "Feishu" },
  "feishu.kind": { "zh-CN": "办公协作", "en-US": "Teamwork" },
  "feishu.text": {
    "zh-CN": "查看日历、管理任务，在会话中阅读和整理文档。",
    "en-US": "See calendars, manage tasks and work with documents in a chat.",
  },
  wecom: { "zh-CN": "企业微信", "en-US": "WeCom" },
  "wecom.kind": { "zh-CN": "办公协作", "en-US": "Teamwork" },
  "wecom.text": {
    "zh-CN": "通过机器人处理文档、表格、日程和消息。",
    "en-US": "Work with documents, tables, schedules and messages through a bot.",
  },

  servers: { "zh-CN": "MCP 服务", "en-US": "MCP servers" },
  addServer: { "zh-CN": "添加自定义 MCP", "en-US": "Add custom MCP" },
  removeServer: { "zh-CN": "移除 {name}", "en-US": "Remove {name}" },
  noServers: { "zh-CN": "添加的 MCP 服务会列在这里。", "en-US": "The MCP servers that you add are listed here." },
  "servers.hint": {
    "zh-CN": "这里只登记服务，智能体不会连接或调用它们。",
    "en-US": "Servers are only registered here; the agent never contacts or calls them.",
  },
  "server.configured": { "zh-CN": "已配置", "en-US": "Configured" },
  "server.disabled": { "zh-CN": "已停用", "en-US": "Disabled" },
  "server.error": { "zh-CN": "需要处理", "en-US": "Needs attention" },

  connected: { "zh-CN": "已连接", "en-US": "Connected" },
  notConnected: { "zh-CN": "未连接", "en-US": "Not connected" },
  needsAttention: { "zh-CN": "需要处理", "en-US": "Needs attention" },
  close: { "zh-CN": "关闭", "en-US": "Close" },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },
  confirmTitle: { "zh-CN": "确认断开", "en-US": "Confirm disconnect" },
  confirm: { "zh-CN": "确认断开", "en-US": "Disconnect" },
  disconnect: { "zh-CN": "断开连接", "en-US": "Disconnect" },
  examples: { "zh-CN": "试试这样用", "en-US": "Try asking" },
  permissions: { "zh-CN": "连接与权限管理", "en-US": "Connection and permissions" },
  useInConversation: { "zh-CN": "在会话中使用", "en-US": "Use in conversation" },
});
