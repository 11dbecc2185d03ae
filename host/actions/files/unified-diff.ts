// What a write changed, for the user to read. Time and size are bounded whatever the texts are.
import { diffArrays } from "diff";
import { textStart } from "../../core/cut-text.ts";
import { linesOf, withoutMark } from "./changed-lines.ts";
import { changedStretch } from "./changed-stretch.ts";

const CONTEXT_LINES = 3;
const MAX_DIFF_LENGTH = 4_000;
const MAX_LINE_LENGTH = 240;
const MAX_EDITS = 1_000;
const SHOWN_LINES = MAX_EDITS / 2;

/** Returns hunks without a file header, ending in a line "…" where they were cut; empty if no line differs. */
export function unifiedDiff(before: string, after: string): string {
  const changed = changedStretch(withoutMark(before), withoutMark(after), CONTEXT_LINES);
  let diff = "";
  for (const whole of hunkLines(markLines(linesOf(changed.before), linesOf(changed.after)), changed.linesBefore)) {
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

/** Lines that only one text has are known changes; the others are compared only as far as a diff can show them. */
function* alignLines(old: string[], next: string[]): Generator<string> {
  const [oldShared, nextShared] = [sharedLines(old, next), sharedLines(next, old)];
  const changes = diffArrays(at(old, oldShared), at(next, nextShared), { maxEditLength: MAX_EDITS });
  if (!changes) {
    yield* alignLines(old.slice(0, SHOWN_LINES), next.slice(0, SHOWN_LINES));
    yield* marked("-", old.slice(SHOWN_LINES));
    yield* marked("+", next.slice(SHOWN_LINES));
    return;
  }
  let [oldShown, nextShown, oldPlace, nextPlace] = [0, 0, 0, 0];
  for (const { added, removed, value } of changes) {
    if (added) nextPlace += value.length;
    else if (removed) oldPlace += value.length;
    else {
      for (const line of value) {
        const [oldIndex, nextIndex] = [oldShared[oldPlace++]!, nextShared[nextPlace++]!];
        yield* marked("-", old.slice(oldShown, oldIndex));
        yield* marked("+", next.slice(nextShown, nextIndex));
        yield ` ${line}`;
        [oldShown, nextShown] = [oldIndex + 1, nextIndex + 1];
      }
    }
  }
  yield* marked("-", old.slice(oldShown));
  yield* marked("+", next.slice(nextShown));
}

const at = (lines: string[], places: number[]): string[] => places.map((place) => lines[place]!);

/** The places of the lines that the other text has too. */
function sharedLines(lines: string[], others: string[]): number[] {
  const known = new Set(others);
  return lines.flatMap((line, index) => (known.has(line) ? index : []));
}

function* hunkLines(lines: string[], linesBefore: number): Generator<string> {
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
    const place = linesBefore + start;
    yield `@@ -${range(place - addedBefore, hunk.length - added)} +${range(place - removedBefore, hunk.length - removed)} @@`;
    yield* hunk;
    addedBefore += added;
    removedBefore += removed;
  }
}

/** An empty range names the line before it. */
const range = (linesBefore: number, count: number): string => `${linesBefore + Math.min(count, 1)},${count}`;
