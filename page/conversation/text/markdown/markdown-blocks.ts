// Finds the blocks of a Markdown text line by line; what a block looks like is no matter here.
import { isTableDelimiter, isTableRow } from "./markdown-table.ts";

export type BlockKind = "code" | "heading" | "quote" | "table" | "bullets" | "numbers" | "paragraph";

export interface Block {
  kind: BlockKind;
  /** The index of its first line. */
  start: number;
  /**
   * The lines as written, with fences, quote signs and list markers still on them.
   */
  lines: string[];
}

export const fenceLine = /^\s*(`{3,})(.*)$/;
export const headingLine = /^(#{1,6})\s+(\S.*)$/;
export const quoteLine = /^\s*>\s?/;
/**
 * The second group is set only for a numbered item, which is how kindOf tells the two lists apart.
 */
export const listLine = /^(\s*)(?:[-*+]|(\d+)\.)\s+/;

export function readBlocks(lines: readonly string[]): Block[] {
  const blocks: Block[] = [];
  // Both ways of finding an end return at least start + 1, so the loop moves on each time.
  for (let start = 0; start < lines.length; ) {
    if (isBlank(lines[start]!)) {
      start++;
      continue;
    }
    const kind = kindAt(lines, start);
    const end = kind === "code" ? endOfCode(lines, start) : endOfRun(kind, lines, start);
    blocks.push({ kind, start, lines: lines.slice(start, end) });
    start = end;
  }
  return blocks;
}

const isBlank = (line: string) => line.trim() === "";
const beginsTable = (line: string, next: string) => isTableRow(line) && isTableDelimiter(next);

function kindAt(lines: readonly string[], at: number): BlockKind {
  const line = lines[at]!;
  const kind = kindOf(line);
  if (kind === "code" || kind === "heading" || kind === "quote") return kind;
  // The table check comes after kindOf because it needs the next line too. A line that looks like
  // a list item can still head a table, but one that opens code, a heading or a quote cannot.
  return beginsTable(line, lines[at + 1] ?? "") ? "table" : kind;
}

function kindOf(line: string): Exclude<BlockKind, "table"> {
  if (fenceLine.test(line)) return "code";
  if (headingLine.test(line)) return "heading";
  if (quoteLine.test(line)) return "quote";
  const item = listLine.exec(line);
  if (item) return item[2] === undefined ? "bullets" : "numbers";
  return "paragraph";
}

/** A fence closes at the next one that is as long, so that longer fences can hold Markdown with code in it. */
function endOfCode(lines: readonly string[], start: number): number {
  const opening = fenceLine.exec(lines[start]!)![1]!;
  for (let at = start + 1; at < lines.length; at++) {
    // The line need only begin with the opening backticks: "```" is closed by "````" as well,
    // while "````" is not closed by "```".
    if (lines[at]!.trimStart().startsWith(opening)) return at + 1;
  }
  // A fence that is never closed takes all the remaining lines.
  return lines.length;
}

function endOfRun(kind: Exclude<BlockKind, "code">, lines: readonly string[], start: number): number {
  // The header and delimiter rows were both matched by kindAt, so a table's run is tested from its
  // third line.
  let end = kind === "table" ? start + 2 : start + 1;
  while (end < lines.length && continues[kind](lines[end]!, lines[end + 1] ?? "")) end++;
  return end;
}

/**
 * A blank line ends a run of list items, and so does a change of list: "1. a" followed by "  - b"
 * makes two blocks.
 */
const continues: Record<Exclude<BlockKind, "code">, (line: string, next: string) => boolean> = {
  heading: () => false,
  quote: (line) => quoteLine.test(line),
  table: isTableRow,
  bullets: (line) => kindOf(line) === "bullets",
  numbers: (line) => kindOf(line) === "numbers",
  // Looking one line ahead stops a paragraph before a table's header, which would otherwise be
  // swallowed as plain text.
  paragraph: (line, next) => !isBlank(line) && kindOf(line) === "paragraph" && !beginsTable(line, next),
};
