// What the catalog lists although its feature is not in this version yet.
import { defineTexts } from "../../texts/texts.ts";

const t = defineTexts({
  label: { "zh-CN": "后续版本提供", "en-US": "Comes later" },
  line: { "zh-CN": "「{name}」将在后续版本提供。", "en-US": "{name} comes in a later version." },
});

export const comesLaterLabel = (): string => t("label");

export const comesLaterLine = (name: string): string => t("line", { name });
