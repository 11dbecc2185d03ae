// Some chat servers refuse a tool round that comes back without the reasoning that led to it, or without its signature.
// Both travel through the history like encrypted reasoning, marked so that no other protocol sends them.
import { isNonBlank, isRecord } from "../../../../shared/rules.ts";
import type { ProviderItem } from "../provider-items.ts";

const textMark = "reasoning_content:";
const signedMark = "reasoning_signatures:";

interface Signatures {
  reasoning_details?: unknown[];
  /** One for each call, by its place in the reply: the host may change a call's id. */
  extra_content?: (object | null)[];
}

/** What goes back with one call: members of its assistant message, and of the call itself. */
export interface ReturnedReasoning {
  message: { reasoning_content?: string; reasoning_details?: unknown[] };
  call: { extra_content?: object };
}

/** The reasoning items that keep what the server wants back of a reply with these calls. */
export function packChatReasoning(
  { reasoning_content: text, reasoning_details: details }: Record<string, unknown>,
  calls: readonly { extra_content?: unknown }[],
): string[] {
  if (calls.length === 0) return [];
  const extras = calls.map(({ extra_content }) => (isRecord(extra_content) ? extra_content : null));
  const signatures: Signatures = {
    ...(Array.isArray(details) && details.length > 0 && { reasoning_details: details }),
    ...(extras.some(Boolean) && { extra_content: extras }),
  };
  return [
    ...(isNonBlank(text) ? [textMark + text] : []),
    ...(Object.keys(signatures).length > 0 ? [signedMark + JSON.stringify(signatures)] : []),
  ];
}

export const isChatReasoning = (item: ProviderItem): boolean =>
  item.type === "reasoning" && [textMark, signedMark].some((mark) => item.encryptedContent.startsWith(mark));

/** The model's own reasoning, by the ids of the calls that followed it. */
export function chatReasoningByCall(items: readonly ProviderItem[], model: string): Map<string, ReturnedReasoning> {
  const byCall = new Map<string, ReturnedReasoning>();
  let waiting: Signatures & { reasoning_content?: string } = {};
  for (const item of items) {
    if (item.type === "reasoning" && item.model === model) {
      const packed = item.encryptedContent;
      if (packed.startsWith(textMark)) waiting.reasoning_content = packed.slice(textMark.length);
      if (packed.startsWith(signedMark)) Object.assign(waiting, JSON.parse(packed.slice(signedMark.length)));
    } else if (item.type === "function_call") {
      const { extra_content: [own, ...later] = [], ...message } = waiting;
      byCall.set(item.callId, { message, call: own ? { extra_content: own } : {} });
      waiting = { extra_content: later };
    }
  }
  return byCall;
}
