export interface ChangedLines {
  added: number | null;
  removed: number;
  diff?: string;
}

export const uncounted: ChangedLines = { added: null, removed: 0 };

/** Takes linear time whatever the texts are; the price is that a line which only moved counts as unchanged. */
export function changedLines(before: string, after: string): ChangedLines {
  const surplus = new Map<string, number>();
  for (const line of linesOf(after)) surplus.set(line, (surplus.get(line) ?? 0) + 1);
  for (const line of linesOf(before)) surplus.set(line, (surplus.get(line) ?? 0) - 1);
  const total = (sign: 1 | -1) => [...surplus.values()].reduce((sum, count) => sum + Math.max(0, sign * count), 0);
  return { added: total(1), removed: total(-1) };
}

/** Without a byte order mark, which some readers take off. */
export const linesOf = (text: string): string[] => (text === "" ? [] : text.replace(/^\ufeff|\n$/g, "").split("\n"));
