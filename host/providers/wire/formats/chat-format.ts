// The OpenAI-compatible chat completions protocol.

import {
  forcedTool,
  type ProviderItem,
  type ProviderPart,
  partsImages,
  partsText,
  type ToolDefinition,
} from "../provider-items.ts";
import { callIdFor } from "../tool-call-ids.ts";
import { chatReasoningByCall, type ReturnedReasoning } from "./chat-reasoning.ts";
import { withAlternatingRoles } from "./chat-roles.ts";
import { withToolImagesAfterwards } from "./tool-images.ts";

export type ChatPart = { type: "text"; text: string } | { type: "image_url"; image_url: { url: string } };

export interface ChatToolCall {
  id: string;
  type: "function";
  function: { name: string; arguments: string };
  extra_content?: object;
}

/**
 * An assistant message that only makes calls has null as its content. Returned reasoning sits
 * beside the content as members of the same message.
 */
export type ChatMessage =
  | { role: "system"; content: string }
  | { role: "user"; content: string | ChatPart[] }
  | ({ role: "assistant"; content: string | null; tool_calls?: ChatToolCall[] } & ReturnedReasoning["message"])
  | { role: "tool"; tool_call_id: string; content: string };

export interface ChatRequest {
  model: string;
  messages: ChatMessage[];
  reasoningEffort?: string | null;
  maxOutputTokens?: number;
  stream?: boolean;
  toolDefinitions?: readonly ToolDefinition[];
  forceToolName?: string;
  providerKind?: string;
}

/**
 * Members without a value are left out rather than sent as null. A limit is compared with
 * undefined, so 0 would still be sent, while an effort of null or "" and a false stream are not.
 * The tool choice goes along only when there are tools, and is "auto" unless one of them is
 * forced.
 */
export function buildChatRequestBody(request: ChatRequest) {
  const { model, messages, reasoningEffort, maxOutputTokens, stream, toolDefinitions = [], forceToolName } = request;
  const forced = forcedTool(toolDefinitions, forceToolName);
  return {
    model,
    messages,
    ...(reasoningEffort && { reasoning_effort: reasoningEffort }),
    ...(maxOutputTokens !== undefined && { max_tokens: maxOutputTokens }),
    ...(stream && { stream }),
    ...(toolDefinitions.length > 0 && {
      tools: toolDefinitions.map(({ name, description, input_schema }) => ({
        type: "function",
        function: { name, description, parameters: input_schema },
      })),
      tool_choice: forced ? { type: "function", function: { name: forced } } : "auto",
    }),
    // These models think without end when nobody stops them.
    ...(request.providerKind === "glm" && /^glm-5/i.test(model) && { thinking: { type: "disabled" } }),
  };
}

/**
 * Reasoning is gathered from the full history first, because its items are filtered out before the
 * messages are built. It comes back attached to the calls that it led to.
 */
export function formatChatMessages(instructions: string, items: readonly ProviderItem[], model = ""): ChatMessage[] {
  const reasoningByCall = chatReasoningByCall(items, model);
  const messages: ChatMessage[] = [{ role: "system", content: instructions }];
  // With the reasoning gone, tool outputs that it stood between become neighbours, and their
  // images can follow the whole run.
  const spoken = withToolImagesAfterwards(items.filter((item) => item.type !== "reasoning"));
  for (const item of withAlternatingRoles(spoken)) {
    switch (item.type) {
      case "message":
        if (item.role === "user") messages.push({ role: "user", content: userContent(item.content) });
        else messages.push({ role: "assistant", content: partsText(item.content) });
        break;
      case "function_call": {
        const { callId, name } = item;
        // Looked up by the id in the history, not by the one that callIdFor makes for the model.
        const returned = reasoningByCall.get(callId);
        const call: ChatToolCall = {
          id: callIdFor(model, callId),
          type: "function",
          function: { name, arguments: JSON.stringify(item.arguments) },
          ...returned?.call,
        };
        const last = messages.at(-1);
        const reasoning = returned?.message;
        // A call joins the assistant message before it, whose text stays. The members of the
        // reasoning come with the first call after it; a second call in the same round brings
        // none, so the assignment doesn't overwrite them.
        if (last?.role === "assistant")
          Object.assign(last, { tool_calls: [...(last.tool_calls ?? []), call] }, reasoning);
        else messages.push({ role: "assistant", content: null, tool_calls: [call], ...reasoning });
        break;
      }
      case "function_call_output":
        // The id goes through the same function as that of the call, with the same model, or the
        // server could not pair the two. Only text is written here, as images were moved to a user
        // message before.
        messages.push({ role: "tool", tool_call_id: callIdFor(model, item.callId), content: partsText(item.content) });
        break;
    }
  }
  // Matches major versions 3 to 9 and 10 to 19: "gemini-3.7-flash" does, while "gemini-2.5" and
  // "gemini-1.5" don't, since a 1 needs a second digit.
  if (/gemini-(?:[3-9]|1\d)/i.test(model)) waiveMissingSignatures(messages);
  return messages;
}

/** Gemini demands a signature on each round of the running turn, and documents this one for calls that have none. */
function waiveMissingSignatures(messages: readonly ChatMessage[]): void {
  // The running turn starts after the last user message. Without one the index is -1, and the
  // slice begins at 0 and covers everything.
  for (const message of messages.slice(messages.findLastIndex(({ role }) => role === "user") + 1)) {
    // Only the first call of a message gets the waiver, and only if neither the message has
    // reasoning details nor the call its own extra content.
    const first = message.role === "assistant" && !message.reasoning_details && message.tool_calls?.[0];
    if (first) first.extra_content ??= { google: { thought_signature: "skip_thought_signature_validator" } };
  }
}

/**
 * Text alone goes as one string; a single image is enough to turn the whole content into a list of
 * parts in their original order.
 */
function userContent(parts: readonly ProviderPart[]): string | ChatPart[] {
  if (partsImages(parts).length === 0) return partsText(parts);
  return parts.map((part) =>
    part.type === "text" ? { type: "text", text: part.text } : { type: "image_url", image_url: { url: part.dataUrl } },
  );
}
