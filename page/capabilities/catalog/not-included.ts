import { defineTexts } from "../../texts/texts.ts";

const t = defineTexts({ label: { "zh-CN": "未包含", "en-US": "Not included" } });

/** Marks an app that the catalog lists although this version doesn't include it. */
export const notIncludedLabel = (): string => t("label");
