/*
 * Holds the wording of the developer settings in Chinese and English, and exports the lookup `t`
 * through which the sections get it. A section calls `t` with a key while it draws, and passes
 * values for the placeholders where a text has them. The relay form and the runtime status both
 * read from this one table, so a key can have more than one user: the relay form reports its saves
 * with `providerSaveSuccess` and `providerSaveError`, which stand among the provider's texts.
 * Search for a key across the sections before rewording or removing it.
 */
import { defineTexts } from "../../texts/texts.ts";

/**
 * Each key carries both languages, and a placeholder such as `{count}` must be spelled alike in
 * both and in the caller's values. The guarded text puts its number last in English, so it reads
 * well for 1 as for 5. Some keys are put together at run time: `runtime.provider-first` and
 * `runtime.local-first` come from the policy's mode, so a search for the full key won't find that
 * use. `webSearchRelayUnreachable` ends in a colon, with a space after it in English, because the
 * caller appends the reason directly; trimming it would run the two together.
 */
export const t = defineTexts({
  developer: { "zh-CN": "高级功能", "en-US": "Advanced features" },
  "developer.lead": {
    "zh-CN": "默认关闭。只有在需要调试模型路由、实验能力或底层运行状态时才开启。",
    "en-US": "Off by default. Turn it on only to debug model routing, experiments or the runtime.",
  },
  "developer.mode": { "zh-CN": "开发者模式", "en-US": "Developer mode" },
  "feature.providerSettings": { "zh-CN": "自定义模型服务", "en-US": "Providers of your own" },
  "status.none": { "zh-CN": "没有未保存的设置。", "en-US": "No unsaved settings changes." },

  runtime: { "zh-CN": "运行安全", "en-US": "Runtime safety" },
  "runtime.lead": {
    "zh-CN": "管理审批、回退策略和恢复状态。",
    "en-US": "Manage approvals, the fallback policy and recovery.",
  },
  "runtime.route": { "zh-CN": "模型路由", "en-US": "Model routing" },
  "runtime.fallback": { "zh-CN": "回退策略", "en-US": "Fallback policy" },
  "runtime.approvals": { "zh-CN": "审批", "en-US": "Approvals" },
  "runtime.loading": { "zh-CN": "运行状态加载中", "en-US": "Loading the runtime status" },
  "runtime.ready": { "zh-CN": "正常", "en-US": "Ready" },
  "runtime.unready": { "zh-CN": "需要检查", "en-US": "Needs attention" },
  "runtime.provider-first": {
    "zh-CN": "优先使用模型服务，失败时自动安全回退。",
    "en-US": "The model service comes first, with an automatic safe fallback.",
  },
  "runtime.local-first": {
    "zh-CN": "模型服务不可用时，自动回退到本地流程。",
    "en-US": "Falls back to local steps by itself when no model service is available.",
  },
  "runtime.waiting": { "zh-CN": "有一项操作正在等待批准。", "en-US": "An action is waiting for approval." },
  "runtime.guarded": {
    "zh-CN": "建议的操作中有 {count} 项需要批准。",
    "en-US": "Suggested actions that need approval: {count}",
  },
  "runtime.nothingWaits": { "zh-CN": "当前没有等待批准的操作。", "en-US": "Nothing is waiting for approval." },

  provider: { "zh-CN": "高级模型路由", "en-US": "Advanced model routing" },
  "provider.lead": {
    "zh-CN": "在此选择服务商、填入 API Key 与 Base URL 并保存即可启用在线模型路由。",
    "en-US": "Choose a provider, enter its API key and base URL, and save to send prompts there.",
  },
  "account.unused": { "zh-CN": "当前未使用账户的模型", "en-US": "The account's models are not in use" },
  "account.unused.hint": {
    "zh-CN": "你自己的模型会一直回答，直到你改用账户。",
    "en-US": "Your own model answers until you turn to the account.",
  },
  "account.use": { "zh-CN": "改用账户", "en-US": "Use the account" },
  "provider.choice": { "zh-CN": "服务商", "en-US": "Provider" },
  "provider.protocol": { "zh-CN": "协议", "en-US": "Protocol" },
  "protocol.openai": { "zh-CN": "OpenAI 协议", "en-US": "OpenAI protocol" },
  "protocol.anthropic": { "zh-CN": "Claude 协议", "en-US": "Claude protocol" },
  "provider.authHeader": { "zh-CN": "Claude 鉴权头", "en-US": "Claude auth header" },
  "provider.baseUrl": { "zh-CN": "Base URL", "en-US": "Base URL" },
  "provider.baseUrl.hint": { "zh-CN": "服务商给出的接口根地址。", "en-US": "The root address of the provider's API." },
  "provider.reasoning": { "zh-CN": "推理模型", "en-US": "Reasoning model" },
  "provider.vision": { "zh-CN": "视觉模型", "en-US": "Vision model" },
  "provider.embedding": { "zh-CN": "向量模型", "en-US": "Embedding model" },
  "provider.apiKey": { "zh-CN": "API Key", "en-US": "API key" },
  "provider.save": { "zh-CN": "保存服务商", "en-US": "Save provider" },
  "provider.test": { "zh-CN": "测试连接", "en-US": "Test connection" },
  providerSaveValidating: { "zh-CN": "正在保存并验证连接…", "en-US": "Saving and checking the connection…" },
  providerSaveSuccess: { "zh-CN": "已保存", "en-US": "Saved" },
  providerSaveSavedButFailed: {
    "zh-CN": "已保存，但连接验证未通过：",
    "en-US": "Saved, but the connection check failed: ",
  },
  providerSaveError: { "zh-CN": "保存失败，请重试。", "en-US": "Saving failed. Try again." },

  "test.ok": { "zh-CN": "✓ {statusCode} 成功（{latencyMs}ms）", "en-US": "✓ {statusCode} OK ({latencyMs}ms)" },
  "test.key": { "zh-CN": "✗ {statusCode} — 检查 API key", "en-US": "✗ {statusCode} — check API key" },
  "test.address": { "zh-CN": "✗ {statusCode} — 检查 baseUrl/协议", "en-US": "✗ {statusCode} — check baseUrl/protocol" },
  "test.timeout": { "zh-CN": "✗ 超时", "en-US": "✗ timeout" },
  "test.network": { "zh-CN": "✗ 网络错误", "en-US": "✗ network error" },

  relay: { "zh-CN": "联网搜索中转", "en-US": "Web search relay" },
  "relay.lead": {
    "zh-CN":
      "通过运营方部署的中转（Cloudflare Worker）代理联网搜索/抓取（Exa 搜索、Firecrawl/Jina 抓取），解决国内直连部分服务不可达的问题。API Key 只保存在 Worker 端（wrangler secret），此处不填写。",
    "en-US":
      "Sends web searches (Exa) and page fetches (Firecrawl, Jina) through the operator's relay, a Cloudflare Worker, where they can't be reached directly. Their API keys stay in the Worker and aren't entered here.",
  },
  "relay.enabled": { "zh-CN": "启用中转", "en-US": "Use the relay" },
  "relay.address": { "zh-CN": "中转地址 (Relay Base URL)", "en-US": "Relay base URL" },
  "relay.address.hint": {
    "zh-CN": "运营方部署的中转根地址，需国内可达的 Cloudflare 自定义域。",
    "en-US": "The relay's root address, a Cloudflare custom domain that you can reach.",
  },
  "relay.token": { "zh-CN": "中转令牌 (Relay Token)", "en-US": "Relay token" },
  "relay.token.empty": { "zh-CN": "留空表示中转未启用鉴权", "en-US": "Empty if the relay asks for none" },
  "relay.token.hint": {
    "zh-CN": "与 Worker 的 RELAY_TOKEN 一致；仅用于鉴权，不是 API Key。",
    "en-US": "The Worker's RELAY_TOKEN. It only opens the relay and is no API key.",
  },
  save: { "zh-CN": "保存", "en-US": "Save" },
  "relay.test": { "zh-CN": "测试中转", "en-US": "Test the relay" },
  webSearchRelayReachable: { "zh-CN": "中转可以访问", "en-US": "The relay answers" },
  webSearchRelayUnreachable: { "zh-CN": "无法访问中转：", "en-US": "The relay can't be reached: " },

  mcp: { "zh-CN": "MCP 服务", "en-US": "MCP servers" },
  "mcp.lead": {
    "zh-CN": "测试和调用只检查已保存的设置是否完整，不会连接服务。",
    "en-US": "Testing and invoking only check that what is saved is complete; no server is contacted.",
  },
  "mcp.server": { "zh-CN": "服务", "en-US": "Server" },
  "mcp.name": { "zh-CN": "名称", "en-US": "Name" },
  "mcp.transport": { "zh-CN": "传输方式", "en-US": "Transport" },
  "mcp.command": { "zh-CN": "命令", "en-US": "Command" },
  "mcp.args": { "zh-CN": "参数", "en-US": "Arguments" },
  "mcp.url": { "zh-CN": "地址", "en-US": "URL" },
  "mcp.notes": { "zh-CN": "备注", "en-US": "Notes" },
  "mcp.enabled": { "zh-CN": "启用", "en-US": "Enabled" },
  "mcp.test": { "zh-CN": "测试", "en-US": "Test" },
  "mcp.invoke": { "zh-CN": "调用", "en-US": "Invoke" },
  failedInvokeMcp: { "zh-CN": "无法调用 MCP 服务", "en-US": "Failed to invoke the MCP server" },
});
