// Measures what a long answer costs the page, beside a well-known renderer.
import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { MarkdownCost } from "../pages/markdown/cost.ts";
import { openBuiltPage } from "./built-page.ts";

const pages = join(import.meta.dirname, "..", "pages", "markdown");
/**
 * Counted in UTF-16 units, as strings are in JavaScript; the 100 KB of the report is this number.
 */
const length = 100_000;
const pieces = 1_000;

export async function benchMarkdown(): Promise<string[]> {
  const { page, close } = await openBuiltPage(pages, "cost.html");
  try {
    await page.waitForFunction(() => "measureMarkdown" in globalThis);
    // The function runs inside the page and sees nothing of this module, so the text and the count
    // are handed over as its one argument.
    return report(
      await page.evaluate(([text, count]) => measureMarkdown(text, count), [longAnswer(), pieces] as const),
    );
  } finally {
    await close();
  }
}

/**
 * The list of times gets another name here because the report also needs the constant `pieces`.
 */
function report({ whole, reference, pieces: times }: MarkdownCost): string[] {
  // Sorted upwards, so the middle one is the median and the last the slowest. Of 1,000 times the
  // median is the one at index 500.
  const sorted = times.toSorted((a, b) => a - b);
  const median = sorted[Math.floor(sorted.length / 2)]!;
  return [
    `a Markdown answer of 100 KB at once: ${ms(whole)}; markdown-it: ${ms(reference)} (goal: no slower)`,
    `the same in ${pieces} pieces: ${ms(median)} a piece, ${ms(sorted.at(-1)!)} at most (goal: 8 ms)`,
  ];
}

const ms = (time: number) => `${time.toFixed(1)} ms`;

/** The sample over and over, with other numbers each time, so that nothing is met twice. */
function longAnswer(): string {
  const sample = readFileSync(join(pages, "sample.md"), "utf8");
  let text = "";
  // The first round keeps the sample as it is, the second turns 2025 into 2026, and so on until
  // the text is long enough.
  for (let year = 2025; text.length < length; year++) text += `${sample.replaceAll("2025", String(year))}\n`;
  // The last round mostly overshoots, so the text is cut to the exact length, even in the middle
  // of a word or a block.
  return text.slice(0, length);
}
