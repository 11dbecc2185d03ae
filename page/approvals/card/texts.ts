/*
 * Holds the approval card's wording in Chinese and English, one entry for each message. The
 * modules that build the card's operations, its summary and its list of targets call t with a key
 * and, where the text has placeholders, an object with their values. Some results are nested:
 * linesLabel yields "12 lines", and permissionSummary passes that on as the size of extent, which
 * gives "12 lines in all". The scope and policy details keep a table of their own, so a key added
 * here is not known there.
 */
import { defineTexts } from "../../texts/texts.ts";

/**
 * Some keys are put together at run time, so a search for the full key finds no use of them:
 * summary.ts builds target. plus the action, and skillInstallOperation builds skill. plus the
 * operation or the scope. A new action, operation or scope therefore needs its entry here.
 * Placeholder names must be the same in both languages and match the object that the caller
 * passes. Counts are not inflected by the table, which is why one line has a key of its own:
 * linesLabel picks oneLine for 1 and lines for other counts, 0 included. For commit.others, 30
 * files of which 20 are listed give "10 more files".
 */
export const t = defineTexts({
  title: { "zh-CN": "权限审批", "en-US": "Permission approval" },
  pending: { "zh-CN": "待确认", "en-US": "Pending" },
  submitting: { "zh-CN": "正在提交…", "en-US": "Submitting…" },
  syncing: { "zh-CN": "正在同步权限…", "en-US": "Syncing permissions…" },
  overwrites: { "zh-CN": "将覆盖已有文件", "en-US": "Replaces the existing file" },
  everyPlace: { "zh-CN": "所有匹配处", "en-US": "every place" },
  noLineEnd: { "zh-CN": "文件末尾没有换行", "en-US": "No line end at the end of the file" },
  changedMeanwhile: {
    "zh-CN": "这个文件在等待期间有改动，尚未写入。请重新确认。",
    "en-US": "This file changed while the request waited. Nothing was written; please confirm again.",
  },
  askedAgain: {
    "zh-CN": "等待期间权限规则或操作对象有变化，尚未执行。请重新确认。",
    "en-US": "The rules or the targets changed while the request waited. Nothing was done; please confirm again.",
  },
  purpose: { "zh-CN": "助手的说明：{purpose}", "en-US": "The assistant says: {purpose}" },
  missedBy: {
    "zh-CN": "助手的命令缺少它，没能完成。安装后会再次运行：{command}",
    "en-US": "The assistant's command failed without it, and runs again once it is installed: {command}",
  },
  next: { "zh-CN": "完成后接着运行：{command}", "en-US": "Then runs: {command}" },
  details: { "zh-CN": "授权范围与规则", "en-US": "Scope and policy" },

  summary: { "zh-CN": "本次批准涵盖的内容", "en-US": "What this approval covers" },
  extent: { "zh-CN": "共 {size}", "en-US": "{size} in all" },
  oneLine: { "zh-CN": "1 行", "en-US": "1 line" },
  lines: { "zh-CN": "{count} 行", "en-US": "{count} lines" },
  places: { "zh-CN": "{count} 处", "en-US": "{count} places" },
  characters: { "zh-CN": "{count} 个字符", "en-US": "{count} characters" },
  blankLines: { "zh-CN": "{count} 个空行", "en-US": "{count} blank lines" },
  blanks: { "zh-CN": "{count} 个空白字符", "en-US": "{count} blanks" },
  "target.replace": { "zh-CN": "替换", "en-US": "Replace" },
  "target.edit": { "zh-CN": "编辑", "en-US": "Edit" },
  "target.move": { "zh-CN": "移动", "en-US": "Move" },
  "target.write": { "zh-CN": "写入", "en-US": "Write" },
  "target.create": { "zh-CN": "新建", "en-US": "Create" },
  "target.copy": { "zh-CN": "复制", "en-US": "Copy" },
  "target.into": { "zh-CN": "目标", "en-US": "To" },
  "target.read": { "zh-CN": "读取", "en-US": "Read" },
  "target.search": { "zh-CN": "搜索", "en-US": "Search" },
  "target.access": { "zh-CN": "访问", "en-US": "Access" },

  more: { "zh-CN": "下面还有内容", "en-US": "More below" },
  deny: { "zh-CN": "拒绝", "en-US": "Deny" },
  allowOnce: { "zh-CN": "允许一次", "en-US": "Allow once" },
  "commit.others": { "zh-CN": "另有 {count} 个文件", "en-US": "{count} more files" },
  "commit.programs": {
    "zh-CN": "提交 {files} 个文件 · Git 会运行项目自带的 {count} 个程序",
    "en-US": "Files: {files} · Git also runs the project's own programs: {count}",
  },
  "commit.without": { "zh-CN": "提交但不运行它们", "en-US": "Commit without running them" },
  allowSession: { "zh-CN": "允许本次会话", "en-US": "Allow this session" },
  scopes: { "zh-CN": "允许范围", "en-US": "Allow scope" },
  openScopes: { "zh-CN": "展开允许范围", "en-US": "Expand allow scope" },
  closeScopes: { "zh-CN": "收起允许范围", "en-US": "Close allow scope" },
  reload: { "zh-CN": "重试", "en-US": "Reload" },

  sensitive_path: { "zh-CN": "敏感路径仅允许本次确认。", "en-US": "Sensitive paths require confirmation each time." },
  uncertain_command: {
    "zh-CN": "命令范围无法安全确定，仅允许本次确认。",
    "en-US": "The command scope cannot be determined safely; confirm this action only.",
  },
  project_programs: {
    "zh-CN":
      "执行此命令时，git 可能会一并运行仓库自带的程序（例如钩子）。若允许本次会话，规则已放行的其他 git 命令也会直接运行它们。",
    "en-US":
      "With this command, git may run programs that a repository brings along, such as hooks. If you allow it for the session, they also run with other git commands that your rules allow.",
  },
  onlyOnce: {
    "zh-CN": "本次确认涵盖下列全部操作和路径；此请求仅提供允许一次。",
    "en-US": "This confirmation covers all listed actions and paths. Only Allow once is available for this request.",
  },

  "skill.install": { "zh-CN": "安装技能 {name}（{version}）", "en-US": "Install the skill {name} ({version})" },
  "skill.update": { "zh-CN": "更新技能 {name}（{version}）", "en-US": "Update the skill {name} ({version})" },
  "skill.personal": { "zh-CN": "保存到个人技能库：{path}", "en-US": "Into your personal library: {path}" },
  "skill.workspace": { "zh-CN": "保存到当前工作空间：{path}", "en-US": "Into this workspace: {path}" },
  mayBeDouble: {
    "zh-CN": "注意：上一次创建的结果还没有确认，文档可能已经存在。请先到飞书核对，再决定是否批准。",
    "en-US":
      "Note: the outcome of the last creation is not confirmed, so that document may exist. Check in Feishu before you approve.",
  },
  feishuLibrary: { "zh-CN": "飞书 · 个人文档库", "en-US": "Feishu · your personal library" },
  "skill.enable": { "zh-CN": "同时启用这个技能。", "en-US": "The skill is also switched on." },
  "skill.needs": { "zh-CN": "需要运行环境：{needs}", "en-US": "It needs: {needs}" },
  "skill.then": { "zh-CN": "完成后任务自动继续。", "en-US": "The task then goes on by itself." },

  syncFailed: { "zh-CN": "权限同步失败，请重试。", "en-US": "Could not sync permissions. Please retry." },
  missing: {
    "zh-CN": "暂时无法读取待审批操作，请重新获取。",
    "en-US": "The requested operation is unavailable. Please reload.",
  },
  paused: { "zh-CN": "任务已暂停，请先继续任务。", "en-US": "Resume the paused task before approving." },
  failed: { "zh-CN": "未能提交决定，请重试。", "en-US": "Could not submit your decision. Please retry." },
});
