/*
 * Holds the wording of the security center in Chinese and English and exports one function, t,
 * that looks a text up by its key. Some texts have a placeholder in braces, whose value the caller
 * passes as a second argument, as workspaceRules does with { path }. The view can therefore keep a
 * message as a key with its values, in the shape of the Message type, and word it when it draws.
 */
import { defineTexts } from "../../texts/texts.ts";

/**
 * Not every key is spelled out where it is used, so a search for a key may find nothing although
 * it is needed. The view builds "network.summary" and "network.description" from the section's
 * name, and takes "deny", "allow" and "ask" from the names of a workspace's lists. A placeholder
 * must have the same name in both languages, since the caller passes one set of values for either.
 * Backslashes are escaped in these strings: D:\\Private here is shown as D:\Private.
 */
export const t = defineTexts({
  title: { "zh-CN": "安全中心", "en-US": "Security Center" },
  scope: {
    "zh-CN": "全局规则适用于所有工作区，关闭或重启应用后仍保留。选择一类规则开始设置。",
    "en-US": "Global rules apply to all workspaces and persist after restart. Choose a category to get started.",
  },
  back: { "zh-CN": "返回安全中心", "en-US": "Back to Security Center" },

  files: { "zh-CN": "文件", "en-US": "Files" },
  "files.summary": {
    "zh-CN": "管理自动放行与需要确认的文件路径",
    "en-US": "Manage allowed paths and paths requiring approval",
  },
  "files.description": {
    "zh-CN": "适用于智能体的文件工具。文件夹规则包含其中的全部内容；询问优先于放行。",
    "en-US": "For the agent’s file tools. A folder’s rule covers everything in it, and Ask comes before Allow.",
  },
  commands: { "zh-CN": "命令", "en-US": "Commands" },
  "commands.summary": {
    "zh-CN": "管理禁止、放行和需要询问的命令",
    "en-US": "Manage denied, allowed and ask-first commands",
  },
  "commands.description": {
    "zh-CN": "规则是程序名或命令的开头。禁止最优先，其次是询问，最后是放行。",
    "en-US": "A rule is a program’s name or the start of a command. Deny comes first, then Ask, then Allow.",
  },
  network: { "zh-CN": "网络", "en-US": "Network" },
  "network.summary": { "zh-CN": "管理网页工具访问与域名例外", "en-US": "Manage web tool access and domain exceptions" },
  "network.description": {
    "zh-CN": "适用于智能体的网页工具，不限制终端命令的网络访问。",
    "en-US": "For the agent’s web tools. Terminal commands are not restricted by these rules.",
  },

  "commands.deny": { "zh-CN": "禁止的命令", "en-US": "Denied commands" },
  "commands.deny.hint": { "zh-CN": "直接拒绝，不会询问。", "en-US": "Refused without asking." },
  "commands.deny.example": { "zh-CN": "例如 sudo", "en-US": "For example, sudo" },
  "commands.ask": { "zh-CN": "需要询问的命令", "en-US": "Ask-first commands" },
  "commands.ask.hint": { "zh-CN": "运行前先询问，完全访问时也不例外。", "en-US": "Ask first, also with full access." },
  "commands.ask.example": { "zh-CN": "例如 python", "en-US": "For example, python" },
  "commands.allow": { "zh-CN": "放行的命令", "en-US": "Allowed commands" },
  "commands.allow.hint": {
    "zh-CN": "无需确认即可运行；发布仍会询问。",
    "en-US": "Run without asking; publishing still asks.",
  },
  "commands.allow.example": { "zh-CN": "例如 npm test", "en-US": "For example, npm test" },
  "files.allow": { "zh-CN": "放行的路径", "en-US": "Allowed paths" },
  "files.allow.hint": {
    "zh-CN": "文件工具无需确认即可使用。",
    "en-US": "The file tools may use these without asking.",
  },
  "files.allow.example": { "zh-CN": "例如 ~/Documents/notes/", "en-US": "For example, ~/Documents/notes/" },
  "files.ask": { "zh-CN": "需要确认的路径", "en-US": "Paths requiring approval" },
  "files.ask.hint": { "zh-CN": "访问前先询问，完全访问时也不例外。", "en-US": "Ask first, also with full access." },
  "files.ask.example": { "zh-CN": "例如 ~/.config/myapp", "en-US": "For example, ~/.config/myapp" },
  "network.allow": { "zh-CN": "允许的域名", "en-US": "Allowed domains" },
  "network.allow.hint": {
    "zh-CN": "始终可以访问，即使已被拒绝或全部阻断。",
    "en-US": "Always reachable, even if denied or everything is blocked.",
  },
  "network.allow.example": { "zh-CN": "例如 example.com", "en-US": "For example, example.com" },
  "network.deny": { "zh-CN": "拒绝的域名", "en-US": "Denied domains" },
  "network.deny.hint": { "zh-CN": "除非同时被允许，否则无法访问。", "en-US": "Unreachable unless also allowed." },
  "network.deny.example": { "zh-CN": "例如 *.example.com", "en-US": "For example, *.example.com" },
  blockAll: { "zh-CN": "阻断网页工具访问", "en-US": "Block web tool access" },
  "blockAll.hint": {
    "zh-CN": "开启后默认阻断网页请求，仅允许名单作为例外。",
    "en-US": "Block web requests by default, with allowed domains as exceptions.",
  },

  add: { "zh-CN": "添加", "en-US": "Add" },
  save: { "zh-CN": "保存规则", "en-US": "Save rule" },
  cancelAdding: { "zh-CN": "取消添加", "en-US": "Cancel adding" },
  remove: { "zh-CN": "删除 {rule}", "en-US": "Remove {rule}" },
  builtIn: { "zh-CN": "内置", "en-US": "Built in" },
  empty: { "zh-CN": "尚未添加自定义规则。", "en-US": "No custom rules yet." },
  reset: { "zh-CN": "重置为默认", "en-US": "Reset to defaults" },
  "reset.prompt": {
    "zh-CN": "仅恢复本分类的默认规则？其它分类和工作区附加规则将保留。",
    "en-US": "Restore this category’s defaults? Other categories and workspace rules are preserved.",
  },
  "reset.confirm": { "zh-CN": "确认重置", "en-US": "Confirm reset" },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },
  reload: { "zh-CN": "重试读取", "en-US": "Retry loading" },
  retry: { "zh-CN": "重试此操作", "en-US": "Retry change" },

  workspaceRules: { "zh-CN": "工作区附加规则 · {path}", "en-US": "Additional workspace rules · {path}" },
  "workspaceRules.note": {
    "zh-CN": "仅属于此工作区；全局禁止和询问优先，未合并到全局名单。",
    "en-US":
      "These belong to this workspace. Global Deny and Ask take priority; they are not merged into global rules.",
  },
  deny: { "zh-CN": "禁止", "en-US": "Deny" },
  allow: { "zh-CN": "放行", "en-US": "Allow" },
  ask: { "zh-CN": "询问", "en-US": "Ask" },

  loading: { "zh-CN": "正在载入…", "en-US": "Loading…" },
  saving: { "zh-CN": "正在保存…", "en-US": "Saving…" },
  saved: { "zh-CN": "已保存", "en-US": "Saved" },
  "error.incomplete": {
    "zh-CN": "请填写一条完整规则，不要包含换行或控制字符。",
    "en-US": "Enter one complete rule without line breaks or control characters.",
  },
  "error.tooLong": { "zh-CN": "每条规则最多 {limit} 个字符。", "en-US": "Use at most {limit} characters per rule." },
  "error.duplicate": { "zh-CN": "这条规则已存在。", "en-US": "This rule already exists." },
  "error.listFull": {
    "zh-CN": "每份名单最多 {limit} 条，请先删除一条。",
    "en-US": "Each list supports {limit} rules. Remove one before adding another.",
  },
  "error.conflict": {
    "zh-CN": "规则已在其它位置更新。已保留本次操作，请重试。",
    "en-US": "Rules changed elsewhere. Your intended change is preserved. Retry to apply it.",
  },
  "error.path": {
    "zh-CN": "请填写绝对路径或完整的用户目录路径，例如 D:\\Private、~/.config/myapp。",
    "en-US": "Enter an absolute path or a complete home path, such as D:\\Private or ~/.config/myapp.",
  },
  "error.domain": {
    "zh-CN": "请输入域名（example.com 或 *.example.com），不要包含网址协议、端口或路径。",
    "en-US": "Enter a domain (example.com or *.example.com), without a URL scheme, port or path.",
  },
  "error.wildcard": {
    "zh-CN": "请填写一个文件或文件夹的完整路径；不支持通配符 * 和 ?。文件夹的规则涵盖其中的全部内容。",
    "en-US":
      "Enter the full path of one file or folder. The wildcards * and ? are unsupported; a folder covers everything in it.",
  },
  "error.command": {
    "zh-CN": "请填写程序名或明确的命令前缀，例如 python、git status；不支持通配符或组合命令。",
    "en-US":
      "Enter a program name or literal command prefix, such as python or git status. Wildcards and compound commands are unsupported.",
  },
  "error.other": { "zh-CN": "操作未完成：{message}", "en-US": "Could not finish: {message}" },
});

/** A text that is put into words when it is drawn, so that it follows a change of language. */
export type Message = Parameters<typeof t>;
