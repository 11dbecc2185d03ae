/*
 * Turns a fixed table of help topics and their bilingual texts into the entries that the help
 * lists. The table holds what is the same in both languages: id, group, icon and search words. The
 * id is also the key of the topic's text, and the group, put behind `group.`, is the key of its
 * heading, so a new topic needs a row and a text under the same id. `helpTopics` joins the two at
 * each call and caches nothing.
 */
import { defineTexts } from "../../texts/texts.ts";
import type { HelpEntry } from "./help-entry.ts";

/** A topic's text is its title, its summary, and then its steps, a line each. */
const t = defineTexts({
  "group.work": { "zh-CN": "任务", "en-US": "Tasks" },
  "group.models": { "zh-CN": "模型与网络", "en-US": "Models and the web" },
  "group.application": { "zh-CN": "应用", "en-US": "The application" },
  stuck: {
    "zh-CN":
      "任务停住了\n多半在等你回应，或因故暂停\n看看输入框上方有没有审批卡片或提问，回应后任务会继续。\n任务已暂停时，点输入框右下角的按钮继续。\n仍然没有进展，就输入 /status 查看它在等什么。",
    "en-US":
      "A task has stopped\nIt usually waits for you, or was paused\nLook for an approval card or a question above the composer, and answer it.\nIf the task is paused, resume it with the button in the composer's corner.\nIf nothing moves, type /status to see what it waits for.",
  },
  approvals: {
    "zh-CN":
      "审批太频繁\n放行你信任的命令和路径\n在审批卡片上选“允许本次会话”，这个对话里就不再为同一操作询问。\n在“设置 › 安全中心”添加放行规则，对所有工作区长期有效。\n已授予的权限也列在安全中心，可以随时撤销。",
    "en-US":
      "Too many approvals\nAllow the commands and paths you trust\nChoose “Allow this session” on the card, and the chat stops asking for the same action.\nAdd a rule under Settings › Security Center; it holds in every workspace.\nWhat you have granted is listed there too and can be revoked.",
  },
  files: {
    "zh-CN":
      "智能体找不到文件\n确认工作区，或直接引用文件\n核对标题旁的工作区名称：每个对话只属于一个文件夹。\n在输入框输入 @ 引用文件，或点加号添加附件。\n要换文件夹，输入 /open 选择后再开始新对话。",
    "en-US":
      "The agent can't find a file\nCheck the workspace, or name the file\nCheck the workspace beside the title: a chat belongs to one folder.\nType @ in the composer to name the file, or attach it with the plus button.\nFor another folder, type /open and start a new chat there.",
  },
  context: {
    "zh-CN":
      "对话太长\n把较早的内容压缩成摘要\n上下文用到 90% 时会自动压缩，也可以输入 /compact 立即压缩。\n模型仍然报告超长时，到“设置 › 模型与账户 › 上下文窗口”把它的窗口调小。\n换了话题，最好新建一个对话。",
    "en-US":
      "A chat has grown too long\nCompact its earlier part into a summary\nThe context is compacted when it is 90% full; /compact does it at once.\nIf the model still finds it too long, lower its window under Settings › Models and account.\nFor a new subject, start a new chat.",
  },
  models: {
    "zh-CN":
      "模型没有回答\n检查余额、Key 和模型目录\n打开“设置 › 模型与账户”，确认账户已连接且还有余额。\n刷新模型目录；Key 已失效时点“更换 Key”。\n点发送按钮左侧的模型名称，换一个模型再试。",
    "en-US":
      "The model doesn't answer\nCheck the balance, the key and the catalog\nUnder Settings › Models and account, see that the account is connected and has a balance.\nRefresh the model catalog, and replace the key if it is no longer valid.\nTry another model from the menu beside the send button.",
  },
  web: {
    "zh-CN":
      "无法联网搜索\n检查网络和安全中心的规则\n确认这台电脑可以访问目标网站。\n打开“设置 › 安全中心 › 网络”，看看是否阻断了网页工具或拒绝了这个域名。\n把网址直接写进提示，让智能体打开它。",
    "en-US":
      "Web search fails\nCheck the network and your rules\nSee that this computer reaches the site.\nUnder Settings › Security Center › Network, see whether web tools are blocked or the domain is denied.\nPut the address into the prompt for the agent to open.",
  },
  shortcuts: {
    "zh-CN":
      "快捷键\n在 macOS 上用 ⌘ 代替 Ctrl\nEnter 发送，Shift+Enter 换行。\nCtrl+K 打开命令面板，Ctrl+Shift+F 搜索对话。\nCtrl+N 新建对话，Ctrl+O 打开文件夹，Ctrl+, 打开设置。\nCtrl+B 显示或隐藏左侧栏，Ctrl+\\ 显示或隐藏右侧栏。\nEsc 关闭最上层的菜单或对话框。",
    "en-US":
      "Keyboard shortcuts\nOn macOS, ⌘ takes the place of Ctrl\nEnter sends; Shift+Enter starts a new line.\nCtrl+K opens the command palette; Ctrl+Shift+F searches the chats.\nCtrl+N starts a chat, Ctrl+O opens a folder, Ctrl+, opens the settings.\nCtrl+B shows or hides the sidebar, Ctrl+\\ the right rail.\nEsc closes the topmost menu or dialog.",
  },
  report: {
    "zh-CN":
      "反馈问题\n附上诊断信息和对应的日志\n在“诊断”页复制诊断信息，其中不含 API Key。\n界面出错时，附上界面日志。\n任务出错时，先在“设置 › 诊断与日志”开启任务日志，重启并重现问题，再附上它。",
    "en-US":
      "Reporting a problem\nSend the diagnostics and the log that fits\nCopy the diagnostics on their tab; they hold no API key.\nFor a fault of the window, add the interface log.\nFor a fault of a task, turn on the task log in the settings, restart, reproduce it, and add that log.",
  },
});

/** Topics of one group stand together. Keywords hold both languages. */
const HELP_SUPPORT_ISSUES = [
  { id: "stuck", group: "work", icon: "player-pause", keywords: "卡住 暂停 队列 stuck paused queue" },
  { id: "approvals", group: "work", icon: "shield-check", keywords: "权限 授权 完全访问 permission access" },
  { id: "files", group: "work", icon: "folder-search", keywords: "工作区 路径 附件 folder path attachment" },
  { id: "context", group: "work", icon: "stack-2", keywords: "上下文 窗口 token context compact" },
  { id: "models", group: "models", icon: "cpu", keywords: "登录 报错 账户 login error account" },
  { id: "web", group: "models", icon: "world-search", keywords: "网页 域名 internet network fetch" },
  { id: "shortcuts", group: "application", icon: "keyboard", keywords: "键盘 按键 keys" },
  { id: "report", group: "application", icon: "lifebuoy", keywords: "白屏 崩溃 支持 crash bug support" },
] as const;

/**
 * The order of the table is the order of the result. The help center calls this for every drawing
 * of its topics and keeps the id of the chosen one in the page state, so ids have to be unique,
 * and renaming one leaves a remembered choice without its topic.
 */
export function helpTopics(): HelpEntry[] {
  // The keywords are split at single spaces, and `matchesQuery` tests each by itself: "crash"
  // finds the topic `report` in either language, while "crash bug" doesn't, since no single text
  // of it holds both words in a row. The steps aren't among the texts it tests, so a word that
  // stands only in a step needs a keyword to be found.
  return HELP_SUPPORT_ISSUES.map(({ id, group, icon, keywords }) => {
    // The position of a line decides what it is, so both languages have to keep the order. The
    // English text of `report` has five lines: "Reporting a problem" becomes the title, "Send the
    // diagnostics and the log that fits" the summary, and the other three the steps. The doubled
    // backslash in `shortcuts` stands for a backslash that is shown and splits nothing. The empty
    // defaults satisfy the type of a destructured array; a text of one line would give an empty
    // summary and no steps.
    const [title = "", summary = "", ...steps] = t(id).split("\n");
    return {
      id,
      group: t(`group.${group}`),
      title,
      summary,
      steps,
      iconClass: `ti ti-${icon}`,
      keywords: keywords.split(" "),
    };
  });
}
