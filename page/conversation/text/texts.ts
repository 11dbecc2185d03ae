import type { TextCatalogue } from "../../texts/texts.ts";

export const conversationTextTexts = {
  "code.copy": { "zh-CN": "复制代码", "en-US": "Copy code" },
} satisfies TextCatalogue;
