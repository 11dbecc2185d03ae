import { countBreaks } from "../../core/line-breaks.ts";

export interface ChangedStretch {
  before: string;
  after: string;
  /** How many lines stand before it. */
  linesBefore: number;
}

/**
 * The whole lines from the first to the last difference, with so many lines around them. Most edits change a small part
 * of their file, and to take the lines of all of it apart holds the host.
 */
export function changedStretch(before: string, after: string, context = 0): ChangedStretch {
  const different = equalStart(before, after);
  // A position before the text would count as its start.
  const first = different === 0 ? 0 : before.lastIndexOf("\n", different - 1) + 1;
  const start = linesBack(before, first, context);
  const end = linesOn(before, before.length - equalEnd(before, after, first), context);
  return {
    before: before.slice(start, end),
    after: after.slice(start, after.length - (before.length - end)),
    linesBefore: countBreaks(before.slice(0, start)),
  };
}

const STEP = 4_096;

function equalStart(left: string, right: string): number {
  const shorter = Math.min(left.length, right.length);
  let length = 0;
  while (length < shorter && left.slice(length, length + STEP) === right.slice(length, length + STEP)) length += STEP;
  while (length < shorter && left[length] === right[length]) length++;
  return Math.min(length, shorter);
}

/** The length of the whole lines with which both texts end, behind the place at which they begin to differ. */
function equalEnd(left: string, right: string, first: number): number {
  const most = Math.min(left.length, right.length) - first;
  const piece = (text: string, length: number, end: number) =>
    text.slice(text.length - end - length, text.length - end);
  let end = 0;
  while (end + STEP <= most && piece(left, STEP, end) === piece(right, STEP, end)) end += STEP;
  while (end < most && piece(left, 1, end) === piece(right, 1, end)) end++;
  const beginsLine = (text: string) => text.length === end || piece(text, 1, end) === "\n";
  if (beginsLine(left) && beginsLine(right)) return end;
  const lineEnd = left.indexOf("\n", left.length - end);
  return lineEnd === -1 ? 0 : left.length - lineEnd - 1;
}

/** From the start of a line to that of another one before it. */
function linesBack(text: string, start: number, count: number): number {
  for (let left = count; left > 0 && start > 0; left--) start = start === 1 ? 0 : text.lastIndexOf("\n", start - 2) + 1;
  return start;
}

function linesOn(text: string, start: number, count: number): number {
  for (let left = count; left > 0 && start < text.length; left--) start = text.indexOf("\n", start) + 1 || text.length;
  return start;
}
