import { changedStretch } from "./changed-stretch.ts";

export interface ChangedLines {
  added: number | null;
  removed: number;
  diff?: string;
}

export const uncounted: ChangedLines = { added: null, removed: 0 };

/** Takes linear time whatever the texts are; the price is that a line which only moved counts as unchanged. */
export function changedLines(before: string, after: string): ChangedLines {
  const changed = changedStretch(withoutMark(before), withoutMark(after));
  const surplus = new Map<string, number>();
  for (const line of linesOf(changed.after)) surplus.set(line, (surplus.get(line) ?? 0) + 1);
  for (const line of linesOf(changed.before)) surplus.set(line, (surplus.get(line) ?? 0) - 1);
  const total = (sign: 1 | -1) => [...surplus.values()].reduce((sum, count) => sum + Math.max(0, sign * count), 0);
  return { added: total(1), removed: total(-1) };
}

/** Some readers take a byte order mark off. */
export const withoutMark = (text: string): string => (text.startsWith("\ufeff") ? text.slice(1) : text);

export const linesOf = (text: string): string[] => (text === "" ? [] : text.replace(/\n$/, "").split("\n"));
