// What a model request is made of before it takes the form of a protocol.

/** An image's size is 0 × 0 when nobody recorded it. */
export interface ProviderImagePart {
  type: "image";
  dataUrl: string;
  width: number;
  height: number;
  label?: string;
}

export type ProviderPart = { type: "text"; text: string } | ProviderImagePart;

export interface ProviderMessage {
  type: "message";
  role: "user" | "assistant";
  content: ProviderPart[];
  /** A text of the host, which a protocol may append to the tool result before it. */
  isNote?: boolean;
}

export interface ProviderFunctionCall {
  type: "function_call";
  callId: string;
  name: string;
  arguments: Record<string, unknown>;
}

export interface ProviderFunctionCallOutput {
  type: "function_call_output";
  callId: string;
  content: ProviderPart[];
  isError: boolean;
}

export interface ProviderReasoning {
  type: "reasoning";
  encryptedContent: string;
  model: string;
}

/** A context item as it is sent: its images are data URLs, and what only the history needs is gone. */
export type ProviderItem = ProviderMessage | ProviderFunctionCall | ProviderFunctionCallOutput | ProviderReasoning;

export interface RequestAssembly {
  instructions: string;
  items: ProviderItem[];
}

export interface ToolDefinition {
  name: string;
  description: string;
  /** A JSON Schema of the arguments. */
  input_schema: Record<string, unknown>;
}

export function userTextItem(text: string): ProviderMessage {
  return { type: "message", role: "user", content: [{ type: "text", text }] };
}

export function partsText(parts: readonly ProviderPart[]): string {
  return parts.flatMap((part) => (part.type === "text" ? [part.text] : [])).join("\n");
}

export function partsImages(parts: readonly ProviderPart[]): ProviderImagePart[] {
  return parts.filter((part) => part.type === "image");
}

/** The given name when it is that of one of the tools: a model can only be made to call what it is offered. */
export function forcedTool(tools: readonly ToolDefinition[], name: string | undefined): string | undefined {
  return tools.find((tool) => tool.name === name)?.name;
}
