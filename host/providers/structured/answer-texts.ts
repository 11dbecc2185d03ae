// The text of an answer on each protocol. A structured request offers no tools, so an answer that calls one is refused.
import { isRecord, isText } from "../../../shared/rules.ts";
import { StructuredProviderError } from "../provider-errors.ts";

type Answer = Record<string, unknown>;

/**
 * The error for a non-object is thrown inside the try on purpose: the catch gives it the same code
 * as broken JSON. A body of "[]" parses, yet fails here.
 */
export function parseProviderEnvelope(raw: string): Answer {
  try {
    const answer: unknown = JSON.parse(raw);
    if (isRecord(answer)) return answer;
    throw new Error("expected an object response envelope");
  } catch (error) {
    throw new StructuredProviderError(
      "provider_request_failed",
      `Structured provider returned an invalid response envelope: ${(error as Error).message}`,
    );
  }
}

export function extractAnthropicStructuredText({ content }: Answer): string {
  return joinedText(refusingTools(records(content), toolBlock), ["text"]);
}

export function extractChatStructuredText({ choices }: Answer): string {
  // Only the first choice is read. Without a choice or a message the text is empty, which is not
  // an error at this point.
  const { message } = records(choices)[0] ?? {};
  if (!isRecord(message)) return "";
  const { content, tool_calls, function_call } = message;
  // An empty tool_calls list calls nothing and passes; some servers send one with ordinary text.
  if ((Array.isArray(tool_calls) && tool_calls.length > 0) || isRecord(function_call)) throw unexpectedTool();
  if (isText(content)) return content;
  return joinedText(refusingTools(records(content), toolBlock), ["text", "output_text"]);
}

/**
 * Items other than messages, such as reasoning, add no text, but they are checked for tool calls
 * before the filter drops them.
 */
export function extractResponsesStructuredText({ output }: Answer): string {
  return refusingTools(records(output), toolItem)
    .filter(({ type }) => type === "message")
    .map(({ content }) => joinedText(records(content), ["text", "output_text"]))
    .join("");
}

/**
 * Neither pattern has the g flag, which would make test() remember its position between parts and
 * miss matches.
 */
const toolBlock = /tool|_call$/;
/** An item can also list the tools of a server, which calls none of them. */
const toolItem = /^tool_use$|tool_call|_call$/;

/**
 * One tool part refuses the whole answer, even when usable text stands beside it.
 */
function refusingTools(parts: Answer[], tool: RegExp): Answer[] {
  if (parts.some(({ type }) => isText(type) && tool.test(type))) throw unexpectedTool();
  return parts;
}

function unexpectedTool(): StructuredProviderError {
  return new StructuredProviderError("unexpected_tool_use", "Structured provider unexpectedly requested a tool.");
}

function joinedText(parts: Answer[], types: readonly unknown[]): string {
  return parts.flatMap(({ type, text }) => (types.includes(type) && isText(text) ? [text] : [])).join("");
}

/**
 * Anything but a list counts as empty, so absent content reads as "" instead of failing.
 */
function records(value: unknown): Answer[] {
  return Array.isArray(value) ? value.filter(isRecord) : [];
}
