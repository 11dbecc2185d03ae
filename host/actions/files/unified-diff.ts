// What a write changed, for the user to read. Time and size are bounded whatever the texts are.
import { textStart } from "../../core/cut-text.ts";
import { linesOf } from "./changed-lines.ts";

const CONTEXT_LINES = 3;
const MAX_DIFF_LENGTH = 4_000;
const MAX_LINE_LENGTH = 240;
const MAX_COMPARISONS = 1_000_000;

/** Returns hunks without a file header, ending in a line "…" where they were cut; empty if no line differs. */
export function unifiedDiff(before: string, after: string): string {
  let diff = "";
  for (const whole of hunkLines(markLines(linesOf(before), linesOf(after)))) {
    const line = whole.replace(/\r$/, "");
    if (diff.length > MAX_DIFF_LENGTH) return `${diff}…`;
    diff += line.length > MAX_LINE_LENGTH ? `${textStart(line, MAX_LINE_LENGTH)}…\n` : `${line}\n`;
  }
  return diff.slice(0, -1);
}

/** Every line of both texts, behind " ", "-" or "+". */
function markLines(old: string[], next: string[]): string[] {
  const shorter = Math.min(old.length, next.length);
  let head = 0;
  while (head < shorter && old[head] === next[head]) head++;
  let tail = 0;
  while (tail < shorter - head && old.at(-1 - tail) === next.at(-1 - tail)) tail++;
  const middle = alignLines(old.slice(head, old.length - tail), next.slice(head, next.length - tail));
  return [...marked(" ", old.slice(0, head)), ...middle, ...marked(" ", old.slice(old.length - tail))];
}

const marked = (mark: string, lines: string[]): string[] => lines.map((line) => mark + line);

/** Keeps the longest common subsequence. Where that costs too much, all lines count as replaced. */
function alignLines(old: string[], next: string[]): string[] {
  const width = next.length + 1;
  if (old.length * width > MAX_COMPARISONS) return [...marked("-", old), ...marked("+", next)];
  const lengths = new Uint16Array((old.length + 1) * width);
  const common = (row: number, column: number) => lengths[row * width + column]!;
  for (let row = old.length - 1; row >= 0; row--) {
    for (let column = next.length - 1; column >= 0; column--) {
      lengths[row * width + column] =
        old[row] === next[column]
          ? common(row + 1, column + 1) + 1
          : Math.max(common(row + 1, column), common(row, column + 1));
    }
  }

  const lines: string[] = [];
  let [row, column] = [0, 0];
  while (row < old.length && column < next.length) {
    if (old[row] === next[column]) {
      lines.push(` ${old[row++]}`);
      column++;
    } else if (common(row + 1, column) >= common(row, column + 1)) lines.push(`-${old[row++]}`);
    else lines.push(`+${next[column++]}`);
  }
  return [...lines, ...marked("-", old.slice(row)), ...marked("+", next.slice(column))];
}

function* hunkLines(lines: string[]): Generator<string> {
  const spans: { start: number; end: number }[] = [];
  for (const [index, line] of lines.entries()) {
    if (line.startsWith(" ")) continue;
    const [start, end] = [Math.max(0, index - CONTEXT_LINES), index + CONTEXT_LINES + 1];
    const last = spans.at(-1);
    if (last && start <= last.end) last.end = end;
    else spans.push({ start, end });
  }

  let [addedBefore, removedBefore] = [0, 0];
  for (const { start, end } of spans) {
    const hunk = lines.slice(start, end);
    const added = hunk.filter((line) => line.startsWith("+")).length;
    const removed = hunk.filter((line) => line.startsWith("-")).length;
    yield `@@ -${range(start - addedBefore, hunk.length - added)} +${range(start - removedBefore, hunk.length - removed)} @@`;
    yield* hunk;
    addedBefore += added;
    removedBefore += removed;
  }
}

/** An empty range names the line before it. */
const range = (linesBefore: number, count: number): string => `${linesBefore + Math.min(count, 1)},${count}`;
