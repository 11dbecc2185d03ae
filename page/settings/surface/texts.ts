/*
 * Defines the wording of the settings' frame, in Chinese and English, on top of the shell's own
 * texts.
 */
import { shellTexts } from "../../texts/shell-texts.ts";
import { defineTexts } from "../../texts/texts.ts";

/**
 * The group and tab keys are put together at run time: target "models" is looked up as
 * "tab.models". The keys written here follow the spread, so they win over shell texts of the same
 * name.
 */
export const t = defineTexts({
  ...shellTexts,
  title: { "zh-CN": "Corvanta 设置", "en-US": "Corvanta settings" },
  lead: { "zh-CN": "管理模型、显示语言和诊断信息。", "en-US": "Manage models, the display language and diagnostics." },
  "group.run": { "zh-CN": "模型与运行", "en-US": "Models and runtime" },
  "group.general": { "zh-CN": "常规", "en-US": "General" },
  "group.advanced": { "zh-CN": "高级", "en-US": "Advanced" },
  "tab.getting-started": { "zh-CN": "开始使用", "en-US": "Getting started" },
  "tab.models": { "zh-CN": "模型与账户", "en-US": "Models and account" },
  "tab.runtime": { "zh-CN": "运行安全", "en-US": "Runtime safety" },
  "tab.appearance": { "zh-CN": "外观与语言", "en-US": "Appearance" },
  "tab.command-permissions": { "zh-CN": "安全中心", "en-US": "Security Center" },
  "tab.update": { "zh-CN": "应用更新", "en-US": "Updates" },
  "tab.logs": { "zh-CN": "诊断与日志", "en-US": "Diagnostics and logs" },
  "tab.help": { "zh-CN": "帮助", "en-US": "Help" },
  "tab.websearch": { "zh-CN": "联网搜索", "en-US": "Web search" },
  "tab.developer": { "zh-CN": "高级功能", "en-US": "Advanced features" },
});
