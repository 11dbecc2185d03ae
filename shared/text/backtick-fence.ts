/** Enough backticks to enclose the text in Markdown: more than its longest run of them. */
export function backtickFence(text: string, shortest = 3): string {
  const runs = text.match(/`+/g) ?? [];
  return "`".repeat(runs.reduce((length, run) => Math.max(length, run.length + 1), shortest));
}
