/*
 * Offers ready-made requirements as pairs of a short label and the full sentence. The list is a
 * function, so the texts are looked up at each call and not once when the module loads.
 */
import { defineTexts } from "../../texts/texts.ts";

/**
 * Each label has a partner whose key ends in Prompt. The sentences are written as complete
 * instructions, so they can stand next to each other in one request.
 */
const t = defineTexts({
  phone: { "zh-CN": "适配手机", "en-US": "Phones" },
  phonePrompt: {
    "zh-CN": "在手机上改为单栏，导航收进菜单，按钮和输入框便于触摸。",
    "en-US": "On phones, use one column, fold the navigation into a menu, and make buttons easy to touch.",
  },
  states: { "zh-CN": "能点能用", "en-US": "Interactive" },
  statesPrompt: {
    "zh-CN": "按钮、标签页和弹窗都能操作，表单会检查输入并提示结果。",
    "en-US": "Make buttons, tabs and dialogs work, and let forms check their input and tell the result.",
  },
  content: { "zh-CN": "真实内容", "en-US": "Content" },
  contentPrompt: {
    "zh-CN": "使用贴近真实业务的文案和数据，不用占位文字。",
    "en-US": "Use words and figures from real business, never placeholder text.",
  },
  dark: { "zh-CN": "深色模式", "en-US": "Dark" },
  darkPrompt: {
    "zh-CN": "同时提供浅色和深色两套配色，跟随系统切换。",
    "en-US": "Offer a light and a dark palette that follow the system.",
  },
});

/** Requirements that many pages share, as ready sentences. */
export const presets = (): { label: string; prompt: string }[] => [
  { label: t("phone"), prompt: t("phonePrompt") },
  { label: t("states"), prompt: t("statesPrompt") },
  { label: t("content"), prompt: t("contentPrompt") },
  { label: t("dark"), prompt: t("darkPrompt") },
];
