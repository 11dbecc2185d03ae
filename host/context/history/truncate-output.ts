import { textEnd, textStart } from "../../core/cut-text.ts";
import { estimateTokenCount } from "./token-estimates.ts";

export const TOOL_OUTPUT_TOKEN_LIMIT = 10_000;

/** A long output reduced to its start and its end, with a note to the model on what is missing. */
export function truncateToolOutputText(text: string, limit = TOOL_OUTPUT_TOKEN_LIMIT): string {
  const total = estimateTokenCount(text);
  if (total <= limit) return text;
  const keep = Math.max(0, Math.floor((text.length * limit) / total));
  const head = textStart(text, Math.ceil(keep / 2));
  const tail = textEnd(text, Math.floor(keep / 2));
  const removed = total - estimateTokenCount(head) - estimateTokenCount(tail);
  return [
    `Warning: truncated output (original token count: ${total})`,
    `Total output lines: ${text.split("\n").length}`,
    "",
    `${head}…${removed} tokens truncated…${tail}`,
  ].join("\n");
}
