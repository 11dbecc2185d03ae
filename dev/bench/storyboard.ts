// Measures what it costs to drag a shot on the board of a drama.
import { join } from "node:path";
import { openBuiltPage } from "./built-page.ts";
import { median, milliseconds } from "./measure.ts";

const shots = 50;
const assets = 9;

export async function benchStoryboard(): Promise<string[]> {
  const { page, close } = await openBuiltPage(join(import.meta.dirname, "..", "pages", "drama"), "cost.html");
  try {
    await page.waitForFunction(() => "storyboard" in globalThis);
    await page.evaluate(([shots, assets]) => storyboard.open(shots, assets), [shots, assets] as const);
    const { x, y } = (await page.locator("[data-professional-shot] > header").first().boundingBox())!;
    const measure = async () => milliseconds(median(await page.evaluate(() => storyboard.measureFrames())));
    const floor = await measure();
    await page.mouse.move(x + 20, y + 10);
    await page.mouse.down();
    const drag = await measure();
    await page.mouse.up();
    return [
      `a frame of dragging among ${shots} shots that refer to ${assets} assets each takes ${drag} (goal: 8 ms), one in which nothing moves ${floor}`,
    ];
  } finally {
    await close();
  }
}
