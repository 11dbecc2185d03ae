// The Anthropic Messages protocol.
import { hash } from "node:crypto";
import {
  forcedTool,
  type ProviderImagePart,
  type ProviderItem,
  type ProviderMessage,
  type ProviderPart,
  partsImages,
  partsText,
  type ToolDefinition,
} from "../provider-items.ts";

interface TextBlock {
  type: "text";
  text: string;
}

interface ImageBlock {
  type: "image";
  source: { type: "base64"; media_type: string; data: string };
}

interface ToolUseBlock {
  type: "tool_use";
  id: string;
  name: string;
  input: Record<string, unknown>;
}

/**
 * One result given back to the model. Its content is a plain string when the tool returned no
 * image, and a list of blocks as soon as there is one.
 */
interface ToolResultBlock {
  type: "tool_result";
  tool_use_id: string;
  content: string | (TextBlock | ImageBlock)[];
  is_error: boolean;
}

export type AnthropicBlock = (TextBlock | ImageBlock | ToolUseBlock | ToolResultBlock) & {
  cache_control?: typeof cacheBreakpoint;
};

export interface AnthropicMessage {
  role: "user" | "assistant";
  content: AnthropicBlock[];
}

export interface AnthropicRequest {
  model: string;
  maxOutputTokens: number;
  messages: AnthropicMessage[];
  instructions?: string;
  toolDefinitions?: readonly ToolDefinition[];
  forceToolName?: string;
  /** Marks what the next request of the same conversation can take from the provider's cache. */
  cacheControl?: boolean;
}

/**
 * Shared by the system text and the last message block, so both marks have the same form.
 */
const cacheBreakpoint = { type: "ephemeral" } as const;

/**
 * Optional members are spread in only when they hold something, so empty instructions or an empty
 * tool list leave no key behind. With caching on, the system text turns from a string into a
 * one-block list, because a bare string has no place for the mark.
 */
export function buildAnthropicRequestBody(request: AnthropicRequest) {
  const { model, maxOutputTokens, messages, instructions, toolDefinitions = [], forceToolName, cacheControl } = request;
  const forced = forcedTool(toolDefinitions, forceToolName);
  return {
    model,
    max_tokens: maxOutputTokens,
    messages: cacheControl ? withTrailingCacheBreakpoint(messages) : messages,
    ...(instructions && {
      system: cacheControl ? [{ type: "text", text: instructions, cache_control: cacheBreakpoint }] : instructions,
    }),
    ...(toolDefinitions.length > 0 && {
      tools: toolDefinitions.map(({ name, description, input_schema }) => ({ name, description, input_schema })),
    }),
    ...(forced && { tool_choice: { type: "tool", name: forced } }),
  };
}

/**
 * Copies the list, the last message and its last block instead of writing to them. The caller's
 * messages stay unmarked, so marks don't pile up when the same messages are used for another
 * request.
 */
export function withTrailingCacheBreakpoint(messages: AnthropicMessage[]): AnthropicMessage[] {
  const last = messages.at(-1);
  const block = last?.content.at(-1);
  // An empty list, or a last message without blocks, has nothing to mark and comes back as it is.
  if (!last || !block) return messages;
  const marked = { ...block, cache_control: cacheBreakpoint };
  return [...messages.slice(0, -1), { ...last, content: [...last.content.slice(0, -1), marked] }];
}

/**
 * Folds the flat history into messages: a call joins the assistant message before it, and results
 * in a row share one user message. Reasoning items match no case and add nothing, so they don't
 * split a run of results. Pushing into the last message is harmless to the history, since each
 * content array is built here.
 */
export function formatAnthropicMessages(items: readonly ProviderItem[]): AnthropicMessage[] {
  const messages: AnthropicMessage[] = [];
  for (const item of items) {
    const last = messages.at(-1);
    switch (item.type) {
      case "message": {
        const content = messageBlocks(item);
        // A message of blank text alone gives no blocks and is dropped whole.
        if (content.length > 0) messages.push({ role: item.role, content });
        break;
      }
      case "function_call": {
        const call: ToolUseBlock = {
          type: "tool_use",
          id: toolUseId(item.callId),
          name: item.name,
          input: item.arguments,
        };
        if (last?.role === "assistant") last.content.push(call);
        else messages.push({ role: "assistant", content: [call] });
        break;
      }
      case "function_call_output": {
        const result: ToolResultBlock = {
          type: "tool_result",
          tool_use_id: toolUseId(item.callId),
          // The protocol refuses an error without text.
          content: resultContent(item.content) || (item.isError ? "The tool failed without a message." : ""),
          is_error: item.isError,
        };
        // A result joins only a user message that consists of results. After the user message "Go
        // on", two results give a second user message that holds both.
        if (last?.role === "user" && last.content.every((block) => block.type === "tool_result"))
          last.content.push(result);
        else messages.push({ role: "user", content: [result] });
        break;
      }
    }
  }
  return messages;
}

/** The protocol refuses other characters, which a history holds after a change of model. The digest keeps ids apart. */
function toolUseId(callId: string): string {
  // Runs for the call and for its result alike, so the pair still matches. For example, "a.b" and
  // "a:b" both turn into "a_b", and the eight digits of the digest then tell them apart.
  if (/^[\w-]+$/.test(callId)) return callId;
  return `${callId.replace(/[^\w-]/g, "_")}_${hash("sha256", callId).slice(0, 8)}`;
}

/**
 * Images are kept for the user only; those in an assistant message are dropped.
 */
function messageBlocks(message: ProviderMessage): AnthropicBlock[] {
  return message.content.flatMap((part): AnthropicBlock[] => {
    if (part.type === "text") return textBlocks(part.text);
    return message.role === "user" ? [imageBlock(part)] : [];
  });
}

function resultContent(parts: readonly ProviderPart[]) {
  const images = partsImages(parts);
  const text = partsText(parts);
  return images.length === 0 ? text.trim() && text : [...textBlocks(text), ...images.map(imageBlock)];
}

/** The protocol refuses a block of blank text. */
function textBlocks(text: string): TextBlock[] {
  return text.trim() ? [{ type: "text", text }] : [];
}

/**
 * Relies on a base64 data URL: "data:image/png;base64,AAAA" gives the media type "image/png", cut
 * between "data:" and the first semicolon, and the data "AAAA" after the first comma.
 */
function imageBlock({ dataUrl }: ProviderImagePart): ImageBlock {
  const comma = dataUrl.indexOf(",");
  const mediaType = dataUrl.slice("data:".length, dataUrl.indexOf(";"));
  return { type: "image", source: { type: "base64", media_type: mediaType, data: dataUrl.slice(comma + 1) } };
}
