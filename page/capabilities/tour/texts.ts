/*
 * Holds the Chinese and English wording of the tour, its replay, the settings section and the
 * notes of its steps, and exports the lookup through which the other modules fetch it. Many keys
 * are put together at run time from a step, a status, a flow or an action, so the names of those
 * values and the keys here have to change together. The text about a Feishu client that isn't
 * there comes from the connector's own module, which keeps both places in the same words.
 */
import { defineTexts } from "../../texts/texts.ts";
import { noFeishuClientText } from "../connectors/feishu/no-client.ts";

/**
 * A plain search for a key may find no use, because callers compose it: the step "workers-ai"
 * reads "workers-ai.title" and "workers-ai.text", the flow "feishu" reads "done.feishu", the
 * status "needs_attention" reads "status.needs_attention", and the settings summary reads
 * "summary.initial", "summary.completed" or "summary.failed". Service actions are keys as they
 * stand, so "check-cloudflare" is both what a button does and the key of its label. A new step
 * needs a title and a text, and a new service action needs a label, before the cards can show
 * them.
 */
export const t = defineTexts({
  close: { "zh-CN": "关闭引导", "en-US": "Close the guide" },
  progress: { "zh-CN": "当前步骤", "en-US": "Current step" },
  back: { "zh-CN": "上一步", "en-US": "Back" },
  next: { "zh-CN": "下一步", "en-US": "Next" },
  finish: { "zh-CN": "完成", "en-US": "Done" },
  later: { "zh-CN": "稍后设置", "en-US": "Set up later" },
  loadFailed: { "zh-CN": "加载失败，请重试。", "en-US": "Loading failed. Try again." },
  replayFailed: { "zh-CN": "无法开始新版引导，请重试。", "en-US": "The guide could not be started. Try again." },
  noFeishuClient: noFeishuClientText,
  installing: {
    "zh-CN": "首次使用：正在安装 wrangler，约需一分钟…",
    "en-US": "First use: installing wrangler, which takes about a minute…",
  },

  setup: { "zh-CN": "首次设置", "en-US": "First setup" },
  "offer.title": { "zh-CN": "连接更多能力", "en-US": "Connect more capabilities" },
  "offer.text": {
    "zh-CN": "连接 Cloudflare 与飞书，让 Corvanta 开始工作。",
    "en-US": "Connect Cloudflare and Feishu to put Corvanta to work.",
  },
  chooseFeishu: { "zh-CN": "Corvanta x 飞书", "en-US": "Corvanta x Feishu" },

  "authorize.title": { "zh-CN": "授权 Cloudflare", "en-US": "Authorize Cloudflare" },
  "authorize.text": {
    "zh-CN": "在浏览器中登录并授权。网页会发布到你自己的账号下。",
    "en-US": "Sign in and authorize in your browser. Pages are published to your own account.",
  },
  "pages.title": { "zh-CN": "把网页发布出去", "en-US": "Publish your pages" },
  "pages.text": {
    "zh-CN": "授权之后，在生成的网页卡片上点击“发布”，就能得到可分享的地址。",
    "en-US": "Once authorized, choose Publish on the card of a generated page to get an address that you can share.",
  },
  "workers-ai.title": { "zh-CN": "创建 Workers AI 令牌", "en-US": "Create a Workers AI token" },
  "workers-ai.text": {
    "zh-CN": "知识库的语义检索和会议转写都通过 Workers AI 完成。",
    "en-US": "Semantic search in the knowledge base and meeting transcription use Workers AI.",
  },
  "configure.title": { "zh-CN": "填写并测试", "en-US": "Enter and test it" },
  "configure.text": { "zh-CN": "令牌只保存在这台电脑上。", "en-US": "The token is stored on this computer only." },
  "connect.title": { "zh-CN": "连接飞书", "en-US": "Connect Feishu" },
  "connect.text": {
    "zh-CN": "授权后可以同步日历和任务，并在会话中使用文档。",
    "en-US": "Authorize to synchronize calendars and tasks, and to use documents in a chat.",
  },
  "done.cloudflare": { "zh-CN": "Cloudflare 已连接", "en-US": "Cloudflare is connected" },
  "done.feishu": { "zh-CN": "飞书已连接", "en-US": "Feishu is connected" },
  "done.text": {
    "zh-CN": "以后可以在“连接器”中查看或断开。",
    "en-US": "You can review or disconnect it under Connectors.",
  },

  "authorize-cloudflare": { "zh-CN": "连接 Cloudflare", "en-US": "Connect Cloudflare" },
  "check-cloudflare": { "zh-CN": "检测授权", "en-US": "Check authorization" },
  "open-workers-ai": { "zh-CN": "打开 Workers AI", "en-US": "Open Workers AI" },
  "reopen-workers-ai": { "zh-CN": "重新打开 Workers AI", "en-US": "Open Workers AI again" },
  "configure-workers-ai": { "zh-CN": "保存并测试", "en-US": "Save and test" },
  "connect-feishu": { "zh-CN": "连接飞书", "en-US": "Connect Feishu" },

  "status.needs_attention": { "zh-CN": "需处理", "en-US": "Needs attention" },
  "status.connected": { "zh-CN": "已连接", "en-US": "Connected" },
  "status.authorized": { "zh-CN": "已授权", "en-US": "Authorized" },
  "status.skipped": { "zh-CN": "已跳过", "en-US": "Skipped" },
  "status.not_started": { "zh-CN": "未连接", "en-US": "Not connected" },
  "status.in_progress": { "zh-CN": "设置中", "en-US": "In progress" },

  // What stands between two bars is bold.
  "browser.open": {
    "zh-CN": "打开页面后，点击右上角 |REST API|。",
    "en-US": "On the page, choose |REST API| in the upper right.",
  },
  "browser.create": {
    "zh-CN": "点击 |创建 Workers AI API 令牌|，核对后点击 |创建 API 令牌|，再复制令牌。",
    "en-US": "Choose |Create a Workers AI API Token|, then |Create API Token|, and copy the token.",
  },
  "browser.copy": {
    "zh-CN": "复制同页 |Account ID|，返回 Corvanta 填写。",
    "en-US": "Copy the |Account ID| of that page and return to Corvanta.",
  },
  accountKnown: { "zh-CN": "已按当前 Cloudflare 账号填入。", "en-US": "Filled in from your Cloudflare account." },
  accountUnknown: { "zh-CN": "可在 Workers AI 页面复制。", "en-US": "You find it on the Workers AI page." },
  model: { "zh-CN": "模型", "en-US": "Model" },

  replay: { "zh-CN": "新版连接引导", "en-US": "The new connection guide" },
  "replay.title": { "zh-CN": "连接方式更简单了", "en-US": "Connecting has become simpler" },
  "replay.text": {
    "zh-CN": "用一分钟看看如何连接 Cloudflare 与飞书。现有的连接不受影响。",
    "en-US": "Take a minute to see how Cloudflare and Feishu are connected. Your connections stay as they are.",
  },
  "start-replay": { "zh-CN": "体验新版引导", "en-US": "Take the tour" },
  gettingStarted: { "zh-CN": "开始使用", "en-US": "Getting started" },
  "summary.initial": {
    "zh-CN": "查看 Cloudflare 与飞书连接状态。",
    "en-US": "See the state of your Cloudflare and Feishu connections.",
  },
  "summary.completed": { "zh-CN": "已看完新版引导", "en-US": "You have completed the tour" },
  "summary.failed": { "zh-CN": "需处理", "en-US": "Needs attention" },
});
