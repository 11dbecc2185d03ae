// Some chat servers refuse a tool round that comes back without the reasoning that led to it. That text travels through
// the history like encrypted reasoning, marked so that no other protocol sends it.
import type { ProviderItem } from "../provider-items.ts";

const mark = "reasoning_content:";

export const packChatReasoning = (text: string): string => mark + text;

export const isChatReasoning = (item: ProviderItem): boolean =>
  item.type === "reasoning" && item.encryptedContent.startsWith(mark);

/** The model's own reasoning, by the id of the first call that followed it. */
export function chatReasoningByCall(items: readonly ProviderItem[], model: string): Map<string, string> {
  const byCall = new Map<string, string>();
  let waiting: string | undefined;
  for (const item of items) {
    if (item.type === "reasoning") {
      waiting = item.model === model && isChatReasoning(item) ? item.encryptedContent.slice(mark.length) : undefined;
    } else if (item.type === "function_call" && waiting !== undefined) {
      byCall.set(item.callId, waiting);
      waiting = undefined;
    }
  }
  return byCall;
}
