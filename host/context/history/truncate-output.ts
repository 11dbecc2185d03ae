import { textEnd, textStart } from "../../core/cut-text.ts";
import { countBreaks } from "../../core/line-breaks.ts";
import { estimateTokenCount } from "./token-estimates.ts";

export const TOOL_OUTPUT_TOKEN_LIMIT = 10_000;

const truncated =
  /^Warning: truncated output \(original token count: (\d+)\)\nTotal output lines: (\d+)\n\n(.*)…\d+ tokens truncated…(.*)$/s;

/** A long output reduced to its start and its end, with a note to the model on what is missing since the very first cut. */
export function truncateToolOutputText(text: string, limit = TOOL_OUTPUT_TOKEN_LIMIT): string {
  const tokens = estimateTokenCount(text);
  if (tokens <= limit) return text;
  const [, total = tokens, lines = countBreaks(text) + 1, start = text, end = text] = truncated.exec(text) ?? [];
  const keep = Math.max(0, Math.floor((text.length * limit) / tokens));
  const head = textStart(start, Math.ceil(keep / 2));
  const tail = textEnd(end, Math.min(end.length, Math.floor(keep / 2)));
  const removed = Number(total) - estimateTokenCount(head) - estimateTokenCount(tail);
  return [
    `Warning: truncated output (original token count: ${total})`,
    `Total output lines: ${lines}`,
    "",
    `${head}…${removed} tokens truncated…${tail}`,
  ].join("\n");
}

/** Whether a text is what a cut left of this one, to which lines may have been added before. */
export function isCutFrom(text: string, original: string): boolean {
  const [, total, , head] = truncated.exec(text) ?? [];
  return !!head && original.startsWith(head.trimStart()) && Number(total) >= estimateTokenCount(original);
}
