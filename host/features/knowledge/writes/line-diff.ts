/** Compares by position, so a line inserted near the top marks every later line. */
export function lineDiff(oldText: string, newText: string): string {
  const before = oldText.split("\n");
  const after = newText.split("\n");
  const lines: string[] = [];
  for (let index = 0; index < Math.max(before.length, after.length); index++) {
    if (before[index] === after[index]) {
      lines.push(` ${before[index]}`);
      continue;
    }
    if (index < before.length) lines.push(`-${before[index]}`);
    if (index < after.length) lines.push(`+${after[index]}`);
  }
  return lines.join("\n");
}
