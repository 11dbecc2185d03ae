// A long file reaches the model in pages, each of which says where the next one starts.
import { estimateTokenCount } from "../../context/history/token-estimates.ts";
import { TOOL_OUTPUT_TOKEN_LIMIT } from "../../context/history/truncate-output.ts";
import { textStart } from "../../core/cut-text.ts";
import { countBreaks } from "../../core/line-breaks.ts";
import { MAX_OUTPUT_LENGTH } from "./tool-results.ts";

// Both leave room for the lines around a page. Beyond the token limit the history would cut out its middle.
const PAGE_LENGTH = MAX_OUTPUT_LENGTH - 1_000;
const PAGE_TOKENS = TOOL_OUTPUT_TOKEN_LIMIT - 1_500;

/** Lines and columns count from 1. */
export interface PageRequest {
  offset?: number | undefined;
  column?: number | undefined;
  limit?: number | undefined;
}

export interface FilePage {
  text: string;
  /** The place of its first character in the content. */
  start: number;
  /** What the model must know when the page isn't the whole file. */
  note: string | null;
}

export const fitsOneRead = (content: string): boolean => pageLength(content) === content.length;

const beyondReach = "The file goes on, but read_file reaches no further: use grep_search, or a command such as tail.";

/** `isPartial` says that the content is only the start of its file. */
export function pageOf(
  content: string,
  { offset = 1, column = 1, limit }: PageRequest = {},
  isPartial = false,
): FilePage {
  const lineCount = countBreaks(content) + (content.endsWith("\n") ? 0 : 1);
  const size = `${isPartial ? "more than " : ""}${lineCount} lines, ${content.length} characters`;
  const lineStart = skipLines(content, 0, offset - 1);
  const start = Math.min(lineStart + column - 1, skipLines(content, lineStart, 1));
  if (start > 0 && start >= content.length)
    return { text: "", start, note: isPartial ? beyondReach : `The file ends before that place (${size}).` };

  const wanted = content.slice(start, limit && skipLines(content, start, limit));
  const text = wanted.slice(0, pageLength(wanted));
  if (text.length === content.length) return { text, start, note: null };

  const end = start + text.length;
  const nextLine = countBreaks(content.slice(0, end)) + 1;
  const nextColumn = end - content.lastIndexOf("\n", end - 1);
  const shown = `Only lines ${offset}-${nextColumn > 1 ? nextLine : nextLine - 1} are shown (the file has ${size}).`;
  if (end === content.length) return { text, start, note: `${shown} ${isPartial ? beyondReach : "This is its end."}` };
  const next = nextColumn > 1 ? `offset=${nextLine} and column=${nextColumn}` : `offset=${nextLine}`;
  return { text, start, note: `${shown} To read on, call read_file with ${next}.` };
}

/** A page ends with a whole line, unless a single line is longer than a page. */
function pageLength(content: string): number {
  let page = textStart(content, PAGE_LENGTH);
  while (estimateTokenCount(page) > PAGE_TOKENS) page = textStart(page, Math.floor(page.length * 0.9));
  return page.length === content.length ? page.length : page.lastIndexOf("\n") + 1 || page.length;
}

/** The position after so many line breaks, or the end. */
function skipLines(content: string, from: number, count: number): number {
  let position = from;
  for (let skipped = 0; skipped < count && position < content.length; skipped++) {
    position = content.indexOf("\n", position) + 1 || content.length;
  }
  return position;
}
