// Measures what bringing the whole window up to date costs.
import { join } from "node:path";
import { openBuiltPage } from "./built-page.ts";

const threads = 300;

export async function benchRender(): Promise<string[]> {
  const { page, close } = await openBuiltPage(join(import.meta.dirname, "..", "pages", "window"), "cost.html");
  try {
    await page.waitForFunction(() => "measureRender" in globalThis);
    const times = await page.evaluate((count) => measureRender(count), threads);
    const sorted = times.toSorted((a, b) => a - b);
    const [median, most] = [sorted[Math.floor(sorted.length / 2)]!, sorted.at(-1)!];
    return [
      `drawing the whole window with ${threads} threads takes ${median.toFixed(1)} ms, ${most.toFixed(1)} ms at most (goal: 8 ms)`,
    ];
  } finally {
    await close();
  }
}
