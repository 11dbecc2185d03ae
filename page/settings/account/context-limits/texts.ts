/*
 * Holds the Chinese and English wording for the context limit settings and exports the lookup `t`.
 * The panel, the limit helpers and the editor's error message draw on the same table, so a changed
 * key or placeholder has to be followed at its callers.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * Names in braces are filled from the object passed to `t`: `summary`, for example, takes
 * `window`, `percent` and `hint`, where `hint` is itself a finished text from this table. Both
 * languages of an entry need the same placeholders. The 272K and 90% in the two intro texts are
 * written out, so they have to be edited together with `DEFAULT_CONTEXT_WINDOW` and
 * `DEFAULT_AUTO_COMPACT_PERCENT`, whereas the `default.declared` and `default.assumed` texts
 * receive their numbers as values.
 */
export const t = defineTexts({
  "intro.some": {
    "zh-CN": "其余模型使用默认值：模型声明了窗口就用声明值，没声明按 272K；默认在 90% 时压缩。",
    "en-US": "The other models use their defaults: the window they declare, else 272K, compacted at 90%.",
  },
  "intro.none": {
    "zh-CN":
      "所有模型都使用默认值：模型声明了窗口就用声明值，没声明按 272K；默认在 90% 时压缩。只有模型实际窗口比这小时才需要自定义。",
    "en-US":
      "All models use their defaults: the window they declare, else 272K, compacted at 90%. Customize one only if its real window is smaller.",
  },
  add: { "zh-CN": "+ 为某个模型自定义", "en-US": "+ Customize a model" },
  "add.none": { "zh-CN": "模型列表里的模型都已自定义", "en-US": "Every model of the list is customized" },
  customized: { "zh-CN": "已自定义", "en-US": "Customized" },
  summary: {
    "zh-CN": "窗口 {window} · 压缩于 {percent}%（{hint}）",
    "en-US": "Window {window} · compacted at {percent}% ({hint})",
  },
  hint: { "zh-CN": "约在 {tokens} token 时压缩", "en-US": "at about {tokens} tokens" },
  edit: { "zh-CN": "编辑", "en-US": "Edit" },
  reset: { "zh-CN": "恢复默认", "en-US": "Reset" },
  model: { "zh-CN": "模型", "en-US": "Model" },
  window: { "zh-CN": "窗口大小", "en-US": "Window size" },
  "window.default": { "zh-CN": "{window}（默认）", "en-US": "{window} (default)" },
  "window.custom": { "zh-CN": "自定义…", "en-US": "Custom…" },
  "window.unit": { "zh-CN": "K token（{least}–{most}）", "en-US": "K tokens ({least}–{most})" },
  "window.invalid": {
    "zh-CN": "窗口大小要在 {least}K 到 {most}K 之间。",
    "en-US": "The window has to be between {least}K and {most}K.",
  },
  compact: { "zh-CN": "自动压缩", "en-US": "Compact at" },
  "default.declared": {
    "zh-CN": "不自定义时：模型声明 {window}，在 {percent}% 时压缩。",
    "en-US": "By default: the model declares {window}, compacted at {percent}%.",
  },
  "default.assumed": {
    "zh-CN": "不自定义时：模型未声明，使用默认 {window}，在 {percent}% 时压缩。",
    "en-US": "By default: the model declares no window, so {window} is assumed, compacted at {percent}%.",
  },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },
  save: { "zh-CN": "保存", "en-US": "Save" },
  saving: { "zh-CN": "保存中…", "en-US": "Saving…" },
  failed: { "zh-CN": "保存失败，请重试。", "en-US": "Saving failed. Try again." },
  saved: {
    "zh-CN": "{name} 的上下文设置已保存，下一次请求起生效。",
    "en-US": "The context settings of {name} were saved and hold from the next request.",
  },
  "saved.default": {
    "zh-CN": "{name} 与默认值相同，没有单独保存。",
    "en-US": "{name} has its default values, so nothing was saved for it.",
  },
  "saved.reset": { "zh-CN": "{name} 已恢复默认值。", "en-US": "{name} has its default values again." },
});
