/*
 * Holds the Chinese and English wording for full access and for the list of granted permissions.
 * The popover, the confirmation dialog and the list share the one lookup function exported here,
 * and pass it a key to get the text. Many keys are never written out where they are used: the
 * callers join a fixed prefix with a value from the state, so a search for the whole key may find
 * only its entry here. Before renaming or removing an entry, look for its prefix too.
 */
import { defineTexts } from "../../texts/texts.ts";

/**
 * The part after the dot has to match the values the callers insert. A grant with scope session
 * reads grant.session, and saving it for all workspaces reads widen.global on the button and
 * widen.global.question in the prompt. Statuses, rule scopes, resource kinds and the dialog's
 * subjects work alike, so a new value of one of these needs an entry in both languages. The
 * English scope texts start in lower case because the list puts them after the resource text, as
 * in "Run · one chat". The cancel entry serves both the list and the dialog, so its wording must
 * suit both.
 */
export const t = defineTexts({
  fullAccess: { "zh-CN": "完全访问", "en-US": "Full access" },
  defaultAccess: { "zh-CN": "默认权限", "en-US": "Default permissions" },
  globalPermissions: { "zh-CN": "全局权限", "en-US": "Global permissions" },
  allowFullAccess: { "zh-CN": "允许完全访问", "en-US": "Allow full access" },
  fullAccessIsOn: {
    "zh-CN": "所有聊天和工作区已允许完全访问；重启后仍保留，直到你手动关闭。安全中心规则仍然生效。",
    "en-US":
      "Full access is on for all chats and workspaces, across restarts until you turn it off. Security Center rules still apply.",
  },
  fullAccessIsOff: {
    "zh-CN": "所有聊天和工作区按安全中心规则确认操作，可开启完全访问以减少普通操作确认。",
    "en-US":
      "All chats and workspaces ask according to Security Center rules. Full access reduces ordinary operation prompts.",
  },

  "confirm.title": { "zh-CN": "确认允许完全访问？", "en-US": "Allow full access?" },
  "confirm.description": {
    "zh-CN":
      "所有现有和新建聊天、所有工作区的常规本地任务自动继续；重启后仍保留，直到你手动关闭。所需输入或选择、技能安装与外部写入仍需确认；安全中心的询问、禁止和敏感路径规则仍然生效。",
    "en-US":
      "Routine local tasks continue automatically in all existing and new chats and all workspaces. This stays on across restarts until you turn it off. Required input or choices, skill installation and external writes still need confirmation. Security Center Ask, Deny and sensitive-path rules still apply.",
  },
  "confirm.files": { "zh-CN": "文件操作", "en-US": "File operations" },
  "confirm.files.detail": {
    "zh-CN": "读取、创建和修改普通文件，不限于本任务产物目录。",
    "en-US": "Read, create and change ordinary files, beyond this task’s output directory.",
  },
  "confirm.commands": { "zh-CN": "终端命令", "en-US": "Terminal commands" },
  "confirm.commands.detail": {
    "zh-CN": "运行普通命令，减少逐次确认；发布等操作仍需单独确认。",
    "en-US": "Run ordinary commands with fewer prompts; publication and similar actions still require review.",
  },
  "confirm.network": { "zh-CN": "访问互联网", "en-US": "Internet access" },
  "confirm.network.detail": {
    "zh-CN": "网页工具仍遵循网络允许、拒绝和全部阻断设置。",
    "en-US": "Web tools still follow network allow, deny and block-all settings.",
  },
  "confirm.acknowledgement": {
    "zh-CN": "我已了解风险，并对自己的数据安全负责",
    "en-US": "I understand the risks and take responsibility for my data security.",
  },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },
  confirm: { "zh-CN": "确认", "en-US": "Confirm" },
  retry: { "zh-CN": "重试", "en-US": "Retry" },

  "status.loading": { "zh-CN": "正在载入…", "en-US": "Loading…" },
  "status.saving": { "zh-CN": "正在保存…", "en-US": "Saving…" },
  "status.saved": { "zh-CN": "已保存", "en-US": "Saved" },
  "status.outdatedRetry": { "zh-CN": "权限已更新，请重试。", "en-US": "Permissions changed. Retry to continue." },
  "status.outdatedReopen": { "zh-CN": "权限已更新，请重新打开。", "en-US": "Permissions changed. Reopen to continue." },
  "status.conflict": {
    "zh-CN": "权限已在其它位置更新。已保留操作，请核对最新范围后重试。",
    "en-US": "Permissions changed elsewhere. Review the refreshed scope and retry.",
  },
  "status.notReady": {
    "zh-CN": "权限服务尚未就绪，请重启应用后重试。",
    "en-US": "The permission service is not ready. Restart the app and try again.",
  },
  "status.readFailed": { "zh-CN": "读取权限失败，请重试。", "en-US": "Could not load permissions. Please retry." },
  "status.saveFailed": { "zh-CN": "保存权限失败，请重试。", "en-US": "Could not save permissions. Please retry." },

  "management.title": { "zh-CN": "已授予的权限", "en-US": "Granted access" },
  "management.empty": {
    "zh-CN": "在审批中选择本次会话允许后，授权会列在这里，可随时撤销。",
    "en-US": "What you allow for a chat appears here, and can be revoked at any time.",
  },
  "resource.command": { "zh-CN": "运行命令", "en-US": "Run" },
  "resource.read": { "zh-CN": "读取", "en-US": "Read" },
  "resource.write_generated": { "zh-CN": "写入任务产物", "en-US": "Write task output" },
  "grant.task": { "zh-CN": "仅限一个任务", "en-US": "one task" },
  "grant.session": { "zh-CN": "仅限一个会话", "en-US": "one chat" },
  "grant.workspace": { "zh-CN": "整个工作区，退出应用前有效", "en-US": "whole workspace, until you quit" },
  "rule.workspace": { "zh-CN": "已保存到工作区", "en-US": "saved for the workspace" },
  "rule.global": { "zh-CN": "已保存到所有工作区", "en-US": "saved for all workspaces" },
  revoke: { "zh-CN": "撤销", "en-US": "Revoke" },
  remove: { "zh-CN": "删除", "en-US": "Remove" },
  "widen.expand": { "zh-CN": "扩大到工作区", "en-US": "Widen to workspace" },
  "widen.workspace": { "zh-CN": "保存到工作区", "en-US": "Save for workspace" },
  "widen.global": { "zh-CN": "保存到全局", "en-US": "Save for all" },
  "widen.expand.question": {
    "zh-CN": "退出应用前，此工作区的所有聊天都无需再确认此操作？",
    "en-US": "Let every chat in this workspace do this without asking, until you quit?",
  },
  "widen.workspace.question": {
    "zh-CN": "在此工作区始终允许此操作，重启后仍保留？",
    "en-US": "Always allow this in this workspace, also after a restart?",
  },
  "widen.global.question": {
    "zh-CN": "在所有工作区始终允许此操作，重启后仍保留？",
    "en-US": "Always allow this in all workspaces, also after a restart?",
  },
});
