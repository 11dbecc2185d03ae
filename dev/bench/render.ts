// Measures what bringing the whole window up to date costs.
import { join } from "node:path";
import { openBuiltPage } from "./built-page.ts";
import { median, milliseconds } from "./measure.ts";

const threads = 300;
/** As often a start draws the window before anybody can use it. The browser has yet to compile the code then. */
const drawsOfStart = 4;

export async function benchRender(): Promise<string[]> {
  const { page, close } = await openBuiltPage(join(import.meta.dirname, "..", "pages", "window"), "cost.html");
  try {
    await page.waitForFunction(() => "measureRender" in globalThis);
    const times = await page.evaluate((count) => measureRender(count), threads);
    const [atStart, later] = [times.slice(0, drawsOfStart), times.slice(drawsOfStart).sort((a, b) => a - b)];
    return [
      `drawing the whole window with ${threads} threads takes ${milliseconds(median(later))}, ` +
        `${milliseconds(later.at(-1)!)} at most (goal: 8 ms); a start's first ${drawsOfStart} draws take up to ` +
        milliseconds(Math.max(...atStart)),
    ];
  } finally {
    await close();
  }
}
