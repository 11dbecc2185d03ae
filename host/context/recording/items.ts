/*
 * Builds the items that the history is made of: user messages, assistant replies, tool calls and
 * their outputs. The builders only return values and leave the appending to their callers, which
 * may put a stable id over the fresh one, as host actions and steering prompts do. Calls and
 * outputs are tied together by callId, not by the item id.
 */
import { randomUUID } from "node:crypto";
import type { ToolCallResult, ToolCallUse } from "../../../shared/agent/tool-records.ts";
import type {
  ContextFunctionCall,
  ContextFunctionCallOutput,
  ContextItem,
  ContextMessage,
  ContextMessageKind,
  ContextPart,
} from "../../../shared/context/context-item.ts";
import { firstOfEachId } from "../../core/records/first-of-each-id.ts";
import { isProviderPlaceholderText } from "../../providers/wire/answer-text.ts";
import { truncateToolOutputText } from "../history/truncate-output.ts";

export type TurnId = string | null | undefined;

export const newItemId = (): string => `item-${randomUUID()}`;

export const textPart = (text: string): ContextPart => ({ type: "text", text });

/** A fresh id, and the turn when there is one. */
export function itemOfTurn(turnId: TurnId): Pick<ContextItem, "id" | "turnId"> {
  // An empty, null or undefined turn id leaves the key out altogether, so an item outside of any
  // turn has no turnId property.
  return { id: newItemId(), ...(turnId && { turnId }) };
}

export function userItem(turnId: TurnId, kind: ContextMessageKind, ...content: ContextPart[]): ContextMessage {
  return { ...itemOfTurn(turnId), type: "message", role: "user", content, kind };
}

/** Empty when the model only called tools. */
export function replyItems(turnId: TurnId, content: string): ContextMessage[] {
  const text = content.trim();
  if (!text || isProviderPlaceholderText(text)) return [];
  return [{ ...itemOfTurn(turnId), type: "message", role: "assistant", content: [textPart(text)] }];
}

/** The calls whose ids are not among the recorded ones, each id once. */
export function newCallItems(
  turnId: TurnId,
  calls: readonly ToolCallUse[],
  recorded: ReadonlySet<string>,
): ContextFunctionCall[] {
  // With nothing recorded yet, the calls 1, 2 and 1 give two items, for 1 and 2.
  return firstOfEachId(calls)
    .filter(({ id }) => !recorded.has(id))
    .map(({ id, name, input }) => ({
      ...itemOfTurn(turnId),
      type: "function_call",
      callId: id,
      name,
      arguments: input,
    }));
}

/**
 * The shortened text comes first and an image follows it. A missing is_error becomes false.
 */
export function toolOutputItem(turnId: TurnId, result: ToolCallResult): ContextFunctionCallOutput {
  const { tool_use_id: callId, content, image } = result;
  return {
    ...itemOfTurn(turnId),
    type: "function_call_output",
    callId,
    content: [textPart(truncateToolOutputText(content)), ...(image ? [{ type: "image" as const, image }] : [])],
    isError: result.is_error === true,
  };
}

export function isModelOutput(item: ContextItem): boolean {
  // Besides assistant messages, calls and reasoning count too, so steeringProgress takes a prompt
  // as answered once a mere tool call follows it.
  return item.type === "message" ? item.role === "assistant" : item.type !== "function_call_output";
}

export function firstText({ content: [first] }: Pick<ContextMessage, "content">): string | undefined {
  return first?.type === "text" ? first.text : undefined;
}
