/*
 * Turns one neutral history into the messages of the protocol that is asked for. Call ids are made
 * unique first, then the items go to the formatter of that protocol, and the result names the
 * protocol so that callers can tell the shapes apart. The overload narrows the result to the shape
 * of the protocol passed in, which spares callers a check.
 */
import type { ProviderItem } from "../provider-items.ts";
import { withUniqueCallIds } from "../tool-call-ids.ts";
import { type AnthropicMessage, formatAnthropicMessages } from "./anthropic-format.ts";
import { type ChatMessage, formatChatMessages } from "./chat-format.ts";
import { isChatReasoning } from "./chat-reasoning.ts";
import { formatResponsesInput, type ResponsesInputItem } from "./responses-format.ts";

export type WireProtocol = "anthropic" | "chat" | "responses";

export type FormattedRequest =
  | { protocol: "anthropic"; instructions: string; messages: AnthropicMessage[] }
  | { protocol: "chat"; messages: ChatMessage[] }
  | { protocol: "responses"; instructions: string; input: ResponsesInputItem[] };

/** The conversation as a protocol writes it; only the chat carries the instructions among its messages. */
export function formatProviderRequest<Protocol extends WireProtocol>(
  protocol: Protocol,
  instructions: string,
  items: readonly ProviderItem[],
  model?: string,
): Extract<FormattedRequest, { protocol: Protocol }>;
export function formatProviderRequest(
  protocol: WireProtocol,
  instructions: string,
  history: readonly ProviderItem[],
  model = "",
): FormattedRequest {
  // Comes before the branch, so that all three formatters get calls and results with ids already
  // settled.
  const items = withUniqueCallIds(history);
  switch (protocol) {
    case "anthropic":
      return { protocol, instructions, messages: formatAnthropicMessages(items) };
    case "responses":
      return {
        protocol,
        instructions,
        input: formatResponsesInput(
          items.filter((item) => !isChatReasoning(item)),
          model,
        ),
      };
    // Chat reasoning stays in the items here, since this formatter hands it back with the calls;
    // the Responses branch filters it out.
    default:
      return { protocol, messages: formatChatMessages(instructions, items, model) };
  }
}
