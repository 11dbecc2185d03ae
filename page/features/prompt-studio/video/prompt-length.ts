// How long a prompt is, against what its provider takes.
import {
  PROMPT_CORVANTA_VIDEO_PROMPT_CHARACTER_LIMIT,
  promptCorvantaVideoPromptCharacterCount,
  promptCorvantaVideoPromptCharacterLimit,
} from "../../../../shared/media/video-providers.ts";
import { defineTexts } from "../../../texts/texts.ts";

const t = defineTexts({
  tooLong: {
    "zh-CN": "视频 Prompt 当前 {count} 个字符，超过 {limit} 输入上限。",
    "en-US": "The video prompt has {count} characters, more than the limit of {limit}.",
  },
  length: { "zh-CN": "{count} 字符 · 约 {tokens} tokens", "en-US": "{count} chars · ~{tokens} tokens" },
});

/** Four letters or digits in a row count as one, any other character by itself; blanks count nothing. */
export function estimatePromptCorvantaVideoTokens(text: string): number {
  let tokens = 0;
  for (const [part] of text.matchAll(/[A-Za-z0-9]+|\S/gu)) tokens += Math.ceil(part.length / 4);
  return tokens;
}

/** Null if the provider takes the prompt. */
export function promptCorvantaVideoPromptLimitError(text: string, providerId: string): string | null {
  const limit = promptCorvantaVideoPromptCharacterLimit(providerId);
  const count = promptCorvantaVideoPromptCharacterCount(text);
  if (limit === null || count <= limit) return null;
  return t("tooLong", { count, limit: limit === PROMPT_CORVANTA_VIDEO_PROMPT_CHARACTER_LIMIT ? "7K" : limit });
}

export function promptCorvantaVideoPromptCountLabel(text: string, providerId: string): string {
  const limit = promptCorvantaVideoPromptCharacterLimit(providerId);
  const count = promptCorvantaVideoPromptCharacterCount(text);
  const tokens = estimatePromptCorvantaVideoTokens(text);
  return t("length", { count: limit === null ? count : `${count} / ${limit}`, tokens });
}
