// Measures what it costs to drag and to type on the boards of the drama studio.
import { join } from "node:path";
import type { Page } from "playwright-core";
import { openBuiltPage } from "./built-page.ts";
import { milliseconds } from "./measure.ts";

const shots = 50;
const assets = 9;
const images = 60;
/**
 * Each figure is an average over this many steps, so a single slow frame weighs one sixtieth.
 */
const steps = 60;

export async function benchStoryboard(): Promise<string[]> {
  const { page, close } = await openBuiltPage(join(import.meta.dirname, "..", "pages", "drama"), "cost.html");
  try {
    await page.waitForFunction(() => "storyboard" in globalThis);
    await page.evaluate(([shots, assets]) => storyboard.open(shots, assets), [shots, assets] as const);
    const { x, y } = (await page.locator("[data-professional-shot] > header").first().boundingBox())!;
    // Taken before the button goes down, this shows what the frames and the measuring itself cost
    // when nothing is done.
    const floor = await processorTime(page, async () => {});
    await page.mouse.move(x + 20, y + 10);
    await page.mouse.down();
    // The button is already held, so grabbing the shot isn't counted. Every step moves on from the
    // last one, 300 pixels right and 180 down by step 60, so that no move leaves the pointer where
    // it was.
    const drag = await processorTime(page, (step) => page.mouse.move(x + 20 + 5 * step, y + 10 + 3 * step));
    await page.mouse.up();

    await page.locator("[data-order-shot]").first().click();
    await page.locator("[data-professional-prompt]").click();
    // The two clicks before it choose the first shot and put the cursor in its description. Each
    // step then adds one character, so the text grows to 60 more.
    const key = await processorTime(page, () => page.keyboard.type("雨"));

    await page.evaluate((images) => storyboard.openImages(images), images);
    const card = (await page.locator("[data-drama-canvas-node] > header").first().boundingBox())!;
    await page.mouse.move(card.x + 3, card.y + 3);
    await page.mouse.down();
    const shift = await processorTime(page, (step) => page.mouse.move(card.x + 3 + 2 * step, card.y + 3 + 2 * step));
    await page.mouse.up();
    return [
      `a frame of dragging among ${shots} shots that refer to ${assets} assets each takes ${drag} of the processor (goal: 8 ms), among ${images} pictures ${shift} (goal: 8 ms); one in which nothing moves ${floor}`,
      `a keystroke in the description of one of these shots takes ${key} of the processor (goal: 16 ms)`,
    ];
  } finally {
    await close();
  }
}

/** What the page's thread works for each step and the frame after it, however busy the machine is. */
async function processorTime(page: Page, take: (step: number) => Promise<void>): Promise<string> {
  const session = await page.context().newCDPSession(page);
  await session.send("Performance.enable", { timeDomain: "threadTicks" });
  const seconds = async () => {
    const { metrics } = await session.send("Performance.getMetrics");
    return metrics.find(({ name }) => name === "TaskDuration")!.value;
  };
  const start = await seconds();
  for (let step = 1; step <= steps; step++) {
    await take(step);
    // Lets a frame begin after each step, so that several moves aren't merged into one drawing.
    await page.evaluate(() => new Promise((drawn) => requestAnimationFrame(drawn)));
  }
  return milliseconds((1000 * ((await seconds()) - start)) / steps);
}
