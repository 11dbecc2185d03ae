/*
 * Supplies the names and hints of the stacks a page can be written with, in Chinese and English.
 * The options are built on each call by looking up both tables, in the order of the list inside
 * imageToUiStackOptions, not that of the tables. A new stack therefore has to be added to that
 * list as well before it is offered.
 */
import { type ImageToUiStack, isImageToUiStack } from "../../../shared/image-to-ui/stacks.ts";
import { defineTexts } from "../../texts/texts.ts";

const labels = defineTexts<ImageToUiStack>({
  html_css: { "zh-CN": "网页（HTML + CSS）", "en-US": "HTML and CSS" },
  html_tailwind: { "zh-CN": "网页（Tailwind）", "en-US": "HTML and Tailwind" },
  react_tailwind: { "zh-CN": "React 应用", "en-US": "React and Tailwind" },
  vue_tailwind: { "zh-CN": "Vue 应用", "en-US": "Vue and Tailwind" },
  bootstrap: { "zh-CN": "管理后台（Bootstrap）", "en-US": "Bootstrap" },
  ionic_tailwind: { "zh-CN": "手机应用（Ionic）", "en-US": "Ionic and Tailwind" },
});

const hints = defineTexts<ImageToUiStack>({
  html_css: { "zh-CN": "不依赖框架，最适合离线使用和发布。", "en-US": "Needs no framework; best for offline use." },
  html_tailwind: { "zh-CN": "样式写在类名里，方便继续修改。", "en-US": "Styled by class names, easy to change." },
  react_tailwind: { "zh-CN": "由组件组成，适合带状态的界面。", "en-US": "Made of components, for pages with state." },
  vue_tailwind: { "zh-CN": "模板清晰，适合表单和数据界面。", "en-US": "Clear templates, for forms and data." },
  bootstrap: { "zh-CN": "现成的表格、表单和导航样式。", "en-US": "Ready styles for tables, forms and navigation." },
  ionic_tailwind: { "zh-CN": "接近原生的移动端控件和手势。", "en-US": "Controls and gestures of a phone." },
});

/** What the user can have a page written with. */
export const imageToUiStackOptions = (): { value: ImageToUiStack; label: string; hint: string }[] =>
  (["html_css", "html_tailwind", "react_tailwind", "vue_tailwind", "bootstrap", "ionic_tailwind"] as const).map(
    (value) => ({ value, label: labels(value), hint: hints(value) }),
  );

/**
 * Takes any string, not just a known stack. One that isImageToUiStack turns down is returned
 * unchanged, so a caller gets the raw name instead of a failed lookup.
 */
export const stackLabel = (stack: string): string => (isImageToUiStack(stack) ? labels(stack) : stack);
