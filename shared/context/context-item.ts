import type { ToolCallResultImage } from "../agent/tool-records.ts";
import { isRecord, isText } from "../rules.ts";

export type ContextPart = { type: "text"; text: string } | { type: "image"; image: ToolCallResultImage };

/** What a message is; the model's replies carry none, and a user message without one is the user's prompt. */
export type ContextMessageKind =
  | "user_input"
  | "migrated"
  | "steering"
  | "host_prompt"
  | "host_action"
  | "skill"
  | "context_update"
  | "compaction_summary";

interface ItemOfTurn {
  /** Unique within the history of a session. */
  id: string;
  /** The id of the user message whose turn the item belongs to. */
  turnId?: string;
}

export interface ContextMessage extends ItemOfTurn {
  type: "message";
  role: "user" | "assistant";
  content: ContextPart[];
  kind?: ContextMessageKind;
  /** The skill id of a skill, the fragment key of a context update. */
  contextKey?: string;
}

export interface ContextFunctionCall extends ItemOfTurn {
  type: "function_call";
  callId: string;
  name: string;
  arguments: Record<string, unknown>;
}

export interface ContextFunctionCallOutput extends ItemOfTurn {
  type: "function_call_output";
  callId: string;
  content: ContextPart[];
  isError: boolean;
}

export interface ContextReasoning extends ItemOfTurn {
  type: "reasoning";
  /** Opaque to everybody but the model that wrote it. */
  encryptedContent: string;
  model: string;
}

/** One entry of a session's history, from which every model request is built. */
export type ContextItem = ContextMessage | ContextFunctionCall | ContextFunctionCallOutput | ContextReasoning;

/** Tests only what a request cannot do without, so that histories of other versions stay readable. */
export function isContextItem(value: unknown): value is ContextItem {
  if (!isRecord(value) || !isFilledText(value.id)) return false;
  switch (value.type) {
    case "message":
      return (value.role === "user" || value.role === "assistant") && isContent(value.content);
    case "function_call":
      return isText(value.callId) && isText(value.name) && isRecord(value.arguments);
    case "function_call_output":
      return isText(value.callId) && typeof value.isError === "boolean" && isContent(value.content);
    case "reasoning":
      return isFilledText(value.encryptedContent) && isText(value.model);
    default:
      return false;
  }
}

function isFilledText(value: unknown): value is string {
  return isText(value) && value !== "";
}

function isContent(value: unknown): value is ContextPart[] {
  return Array.isArray(value) && value.every(isPart);
}

function isPart(value: unknown): value is ContextPart {
  if (!isRecord(value)) return false;
  if (value.type === "text") return isText(value.text);
  return value.type === "image" && isImage(value.image);
}

function isImage(value: unknown): value is ToolCallResultImage {
  return (
    isRecord(value) &&
    isText(value.blobId) &&
    /^[0-9a-f]{64}$/.test(value.blobId) &&
    (value.mimeType === "image/png" || value.mimeType === "image/jpeg") &&
    typeof value.width === "number" &&
    typeof value.height === "number"
  );
}
