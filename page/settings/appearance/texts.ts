/*
 * Holds the wording of the appearance section in Chinese and English and binds it to the lookup
 * `t`, which the section's controls and saves share.
 */
import { defineTexts } from "../../texts/texts.ts";

/**
 * Several keys are put together by the callers, such as `theme.${look}`, `size.${kind}` and
 * `${kind}-increment`, so a search for the whole key won't find its use. The names in braces in
 * `size.note` match the fields of the range that is passed in: with 11, 16 and 14 the English
 * reads "11-16px · default 14px". Each version of `saved.language` names its own language, so it
 * is true only when looked up after the switch has taken effect.
 */
export const t = defineTexts({
  title: { "zh-CN": "外观与语言", "en-US": "Appearance and language" },
  lead: {
    "zh-CN": "调整主题、字号、动效和界面语言。",
    "en-US": "Adjust the theme, font sizes, motion and the interface language.",
  },
  theme: { "zh-CN": "主题", "en-US": "Theme" },
  "theme.note": { "zh-CN": "选择后立即应用", "en-US": "Applies at once" },
  "theme.choice": { "zh-CN": "主题选择", "en-US": "Theme choice" },
  "theme.system": { "zh-CN": "系统", "en-US": "System" },
  "theme.light": { "zh-CN": "浅色", "en-US": "Light" },
  "theme.dark": { "zh-CN": "深色", "en-US": "Dark" },
  code: { "zh-CN": "代码区域", "en-US": "Code surface" },
  "code.note": { "zh-CN": "预览", "en-US": "Preview" },
  "size.ui": { "zh-CN": "界面字号", "en-US": "Interface font size" },
  "size.code": { "zh-CN": "代码字号", "en-US": "Code font size" },
  "size.note": { "zh-CN": "{least}-{most}px · 默认 {normal}px", "en-US": "{least}-{most}px · default {normal}px" },
  "ui-increment": { "zh-CN": "增大界面字号", "en-US": "Increase the interface font size" },
  "ui-decrement": { "zh-CN": "减小界面字号", "en-US": "Decrease the interface font size" },
  "code-increment": { "zh-CN": "增大代码字号", "en-US": "Increase the code font size" },
  "code-decrement": { "zh-CN": "减小代码字号", "en-US": "Decrease the code font size" },
  follow: { "zh-CN": "代码字号跟随界面字号", "en-US": "Code size follows the interface size" },
  "follow.note": { "zh-CN": "开启后自动保持界面字号减 2px", "en-US": "Keeps it 2px below the interface size" },
  motion: { "zh-CN": "减少动效", "en-US": "Reduce motion" },
  "motion.note": {
    "zh-CN": "关闭任务扫光和过渡动画",
    "en-US": "Turns off the shimmer of running tasks and all transitions",
  },
  language: { "zh-CN": "界面语言", "en-US": "Interface language" },
  "language.note": {
    "zh-CN": "选择 Corvanta 的界面语言。中文是当前默认语言。",
    "en-US": "Choose the language of Corvanta. Chinese is the default.",
  },
  saved: { "zh-CN": "外观设置已保存。", "en-US": "Appearance settings saved." },
  "saved.language": { "zh-CN": "界面语言已切换为中文。", "en-US": "The interface language is now English." },
});
