/*
 * Holds the label for copying code in Chinese and English.
 */
import { defineTexts } from "../../texts/texts.ts";

export const t = defineTexts({
  "code.copy": { "zh-CN": "复制代码", "en-US": "Copy code" },
});
