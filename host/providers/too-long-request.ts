import { errorMessage } from "../../shared/text/error-message.ts";

/** The server refused a request because it holds more than the model takes. */
export interface TooLongRequest {
  /** What the model takes, where the server said so. */
  windowTokens?: number;
}

const complaint =
  /context_length_exceeded|maximum context length|context (?:window|length|size)|prompt is too long|input is too long|too many (?:input )?tokens/i;
const namedLimit = /(?:maximum|limit|context (?:length|size|window))\D{0,20}(\d{4,})/i;

/** By the words of the server; codes differ as much as sentences do. */
export function tooLongRequest(failure: unknown): TooLongRequest | undefined {
  const message = errorMessage(failure);
  if (!/\bfailed: 4(?:00|13|22)\b/.test(message) || !complaint.test(message)) return undefined;
  const windowTokens = Number(namedLimit.exec(message)?.[1]);
  return windowTokens ? { windowTokens } : {};
}
