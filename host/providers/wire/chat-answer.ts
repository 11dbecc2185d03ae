// Readers of a chat completions answer. Servers differ, so whatever is missing or odd reads as nothing.
import { isRecord, isText } from "../../../shared/rules.ts";
import { answerPlaceholders } from "./answer-text.ts";

export interface CompletionMetadata {
  finishReason?: string;
  outputCharacters: number;
}

export function extractOpenAICompatibleText(answer: unknown): string {
  const text = contentTexts(answer)
    .map((part) => part.trim())
    .filter(Boolean)
    .join("\n");
  return text || answerPlaceholders.noText;
}

export function openAICompletionMetadata(answer: unknown): CompletionMetadata {
  const finishReason = firstChoice(answer).finish_reason;
  return {
    ...(isText(finishReason) && { finishReason }),
    outputCharacters: contentTexts(answer).join("").length,
  };
}

/** Why tool calls failed that the provider itself made on a remote tool server. */
export function extractProviderToolErrors(answer: unknown): string[] {
  const calls = firstMessage(answer).tool_calls;
  if (!Array.isArray(calls)) return [];
  return calls.flatMap((call) => {
    if (!isRecord(call) || call.type !== "mcp" || !isRecord(call.mcp) || !isText(call.mcp.error)) return [];
    const label = isText(call.mcp.server_label) ? call.mcp.server_label.trim() : "";
    const error = call.mcp.error.trim();
    return label ? [`${label}: ${error}`] : error ? [error] : [];
  });
}

const contentTexts = (answer: unknown) => textsOfContent(firstMessage(answer).content);

/** The content of a message or of a piece of one: a text, or a list of parts among which are texts. */
export function textsOfContent(content: unknown): string[] {
  if (isText(content)) return [content];
  if (!Array.isArray(content)) return [];
  return content.flatMap((part) => (isRecord(part) && part.type === "text" && isText(part.text) ? [part.text] : []));
}

export function firstMessage(answer: unknown): Record<string, unknown> {
  const { message } = firstChoice(answer);
  return isRecord(message) ? message : {};
}

/** The choice that counts, of a whole answer or of one piece of a stream. */
export function firstChoice(answer: unknown): Record<string, unknown> {
  const choice = isRecord(answer) && Array.isArray(answer.choices) ? answer.choices[0] : undefined;
  return isRecord(choice) ? choice : {};
}
