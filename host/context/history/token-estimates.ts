// Token counts without a tokenizer: cheap enough for a whole history before every request, and the same wherever
// a request is measured, so items are taken as they are stored and as they are sent.
import type { ContextItem, ContextPart } from "../../../shared/context/context-item.ts";
import { textStart } from "../../core/cut-text.ts";
import type { ProviderItem, ProviderPart } from "../../providers/wire/provider-items.ts";

/** What an item costs beside its content. */
export const itemOverheadTokens = 4;

/** A token for four ASCII characters, and one for every other UTF-16 unit. */
export function estimateTokenCount(text: string): number {
  let ascii = 0;
  for (let index = 0; index < text.length; index += 1) if (text.charCodeAt(index) < 128) ascii += 1;
  return Math.ceil(ascii / 4 + (text.length - ascii));
}

/** As much of a text as fits into that many tokens. */
export function startOfText(text: string, tokens: number): string {
  let length = 0;
  for (let cost = 0; length < text.length; length += 1) {
    cost += text.charCodeAt(length) < 128 ? 0.25 : 1;
    if (cost > tokens) break;
  }
  return textStart(text, length);
}

/** Encrypted reasoning is Base64 of what the model pays for. */
export function estimateReasoningTokens(encryptedContent: string): number {
  return Math.ceil((encryptedContent.length * 3) / 16);
}

/** What models charge for an image: tiles of 512 pixels, once it was made to fit their largest size. */
export function estimateImageTokens(width: number, height: number): number {
  if (!(width > 0 && height > 0)) return 765;
  let [shorter, longer] = width < height ? [width, height] : [height, width];
  if (longer > 2048) [shorter, longer] = [(shorter * 2048) / longer, 2048];
  if (shorter > 768) [shorter, longer] = [768, (longer * 768) / shorter];
  return 85 + 170 * Math.ceil(shorter / 512) * Math.ceil(longer / 512);
}

export function estimateContextItemTokens(item: ContextItem | ProviderItem): number {
  switch (item.type) {
    case "reasoning":
      return itemOverheadTokens + estimateReasoningTokens(item.encryptedContent);
    case "function_call":
      return itemOverheadTokens + estimateTokenCount(item.name) + estimateTokenCount(JSON.stringify(item.arguments));
    default:
      return item.content.reduce((sum, part) => sum + estimatePartTokens(part), itemOverheadTokens);
  }
}

export function estimateContextItemsTokens(items: readonly (ContextItem | ProviderItem)[]): number {
  return items.reduce((sum, item) => sum + estimateContextItemTokens(item), 0);
}

function estimatePartTokens(part: ContextPart | ProviderPart): number {
  if (part.type === "text") return estimateTokenCount(part.text);
  const { width, height } = "image" in part ? part.image : part;
  return estimateImageTokens(width, height);
}
