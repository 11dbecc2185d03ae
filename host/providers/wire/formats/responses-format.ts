// The OpenAI Responses protocol.
import { forcedTool, type ProviderItem, partsText, type ToolDefinition } from "../provider-items.ts";
import { withToolImagesAfterwards } from "./tool-images.ts";

export type ResponsesInputPart = { type: "input_text"; text: string } | { type: "input_image"; image_url: string };

export type ResponsesInputItem =
  | { role: "user"; content: ResponsesInputPart[] }
  | { role: "assistant"; content: string }
  | { type: "reasoning"; summary: []; encrypted_content: string }
  | { type: "function_call"; call_id: string; name: string; arguments: string }
  | { type: "function_call_output"; call_id: string; output: string };

export interface ResponsesRequest {
  model: string;
  input: ResponsesInputItem[];
  promptCacheKey?: string;
  instructions?: string;
  maxOutputTokens?: number;
  stream?: boolean;
  /** As an "option" an empty effort asks for no reasoning; by "default" it means a high one. */
  reasoning?: { mode: "option" | "default"; effort?: string | null };
  toolDefinitions?: readonly ToolDefinition[];
  forceToolName?: string;
}

export function buildResponsesRequestBody(request: ResponsesRequest) {
  const { model, input, promptCacheKey, instructions, maxOutputTokens, stream, reasoning } = request;
  const { toolDefinitions = [], forceToolName } = request;
  const effort = reasoning?.effort || (reasoning?.mode === "default" ? "high" : "");
  const forced = forcedTool(toolDefinitions, forceToolName);
  return {
    model,
    input,
    ...(promptCacheKey && { prompt_cache_key: promptCacheKey }),
    ...(instructions && { instructions }),
    store: false,
    include: ["reasoning.encrypted_content"],
    ...(maxOutputTokens !== undefined && { max_output_tokens: maxOutputTokens }),
    ...(stream && { stream }),
    ...(effort && { reasoning: { effort, summary: "detailed" } }),
    ...(toolDefinitions.length > 0 && {
      tools: toolDefinitions.map(({ name, description, input_schema }) => ({
        type: "function",
        name,
        description,
        parameters: input_schema,
        // Left out, it counts as true, and the model has to fill every optional field.
        strict: false,
      })),
      tool_choice: forced ? { type: "function", name: forced } : "auto",
    }),
  };
}

/** Only the model that wrote a reasoning item can read it. */
export function formatResponsesInput(items: readonly ProviderItem[], model: string): ResponsesInputItem[] {
  return withToolImagesAfterwards(items).flatMap((item) => formatItem(item, model) ?? []);
}

function formatItem(item: ProviderItem, model: string): ResponsesInputItem | undefined {
  switch (item.type) {
    case "reasoning":
      return item.model === model
        ? { type: "reasoning", summary: [], encrypted_content: item.encryptedContent }
        : undefined;
    case "function_call":
      return {
        type: "function_call",
        call_id: item.callId,
        name: item.name,
        arguments: JSON.stringify(item.arguments),
      };
    case "function_call_output":
      return { type: "function_call_output", call_id: item.callId, output: partsText(item.content) };
    case "message": {
      if (item.role === "assistant") {
        const text = partsText(item.content);
        return text.trim() ? { role: "assistant", content: text } : undefined;
      }
      const content = item.content.map(
        (part): ResponsesInputPart =>
          part.type === "text"
            ? { type: "input_text", text: part.text }
            : { type: "input_image", image_url: part.dataUrl },
      );
      return { role: "user", content };
    }
  }
}
