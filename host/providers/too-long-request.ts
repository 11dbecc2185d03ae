import { isRecord } from "../../shared/rules.ts";
import { errorMessage } from "../../shared/text/error-message.ts";

/** The server refused a request because it holds more than the model takes. */
export interface TooLongRequest {
  /** What the model takes, where the server said so. */
  windowTokens?: number;
}

/** Codes differ as much as sentences do. */
const complaint =
  /context[_ ](?:length|window|size|limit)|(?:prompt|input|request|messages?)\b.{0,20}\btoo (?:long|large)|maximum (?:prompt|input) length|exceed\w*\b.{0,60}\b(?:token limit|tokens allowed|max length)|input length should be|reduce the length|too many (?:input )?tokens|上下文长度|输入.{0,8}(?:过长|超)/i;

/** Such a sentence can hold several numbers. */
const namedLimits = [
  /"n_ctx":\s*(\d+)/,
  />\s*(\d{4,})/,
  /(\d{4,}) (?:tokens? )?maximum/i,
  /\[\d+, ?(\d{4,})\]/,
  /(?:maximum|limit|context (?:length|size|window))\D{0,40}(\d{4,})/i,
];

/** A refused request carries what its whole body said, of which the message holds only a part. */
export function tooLongRequest(failure: unknown): TooLongRequest | undefined {
  const carried = isRecord(failure) ? (failure.tooLong as TooLongRequest | undefined) : undefined;
  return carried ?? readTooLongRequest(errorMessage(failure));
}

export function readTooLongRequest(words: string): TooLongRequest | undefined {
  if (!complaint.test(words) || /\bimages?\b/i.test(words)) return undefined;
  const plain = words.replace(/(\d),(?=\d{3})/g, "$1");
  const limit = namedLimits.map((pattern) => pattern.exec(plain)?.[1]).find(Boolean);
  return limit ? { windowTokens: Number(limit) } : {};
}
