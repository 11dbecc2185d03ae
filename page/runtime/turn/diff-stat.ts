export interface DiffStatLine {
  path: string;
  added: number;
  removed: number;
}

/** Reads a file's line of `git diff --stat`, such as "src/main.ts | 8 +++++---"; null for any other line. */
export function parseDiffStatLine(line: string): DiffStatLine | null {
  const [path, change] = line.split("|").map((part) => part.trim());
  if (!path || change === undefined) return null;
  // A binary file has sizes in place of a count and marks.
  const [, total = "0", plus = "", minus = ""] = /^(\d+)\s*(\+*)(-*)$/.exec(change) ?? [];
  // Long bars are drawn to scale: the count is exact, the marks only tell its parts.
  const added = Math.round((Number(total) * plus.length) / (plus.length + minus.length || 1));
  return { path, added, removed: Number(total) - added };
}
