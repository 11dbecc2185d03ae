/*
 * Holds the documentation panel's own wording in both languages; the titles of the pages come from
 * elsewhere.
 */
import { defineTexts } from "../../texts/texts.ts";

/**
 * `loading` and `unavailable` are named after the panel's phases, which it passes to `t` as keys.
 * The "ready" phase has no text, and the panel leaves the line blank.
 */
export const t = defineTexts({
  name: { "zh-CN": "官方文档", "en-US": "Documentation" },
  caption: { "zh-CN": "Corvanta 官方文档", "en-US": "Corvanta documentation" },
  refresh: { "zh-CN": "刷新文档", "en-US": "Reload the page" },
  close: { "zh-CN": "关闭文档", "en-US": "Close the documentation" },
  pages: { "zh-CN": "全部文档", "en-US": "All pages" },
  choose: { "zh-CN": "选择官方文档", "en-US": "Choose a page" },
  loading: { "zh-CN": "正在加载官方文档…", "en-US": "Loading the documentation…" },
  unavailable: {
    "zh-CN": "暂时无法加载文档，请检查网络后重试。",
    "en-US": "The page can't be loaded. Check your network, then try again.",
  },
  retry: { "zh-CN": "重试", "en-US": "Retry" },
});
