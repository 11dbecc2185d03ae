// Measures what it costs to drag on the canvases that cut pictures up and lay them out.
import { join } from "node:path";
import { openBuiltPage } from "./built-page.ts";
import { median } from "./measure.ts";

const boxes = 100;

export async function benchCanvases(): Promise<string[]> {
  const { page, close } = await openBuiltPage(join(import.meta.dirname, "..", "pages", "canvases"), "cost.html");
  try {
    // The page's script has to have run before its functions can be called.
    await page.waitForFunction(() => "canvases" in globalThis);
    await page.evaluate((count) => canvases.prepareCanvases(count), boxes);
    const lines: string[] = [];
    // The subjects stand in the order of the canvases in the page, as the index picks both.
    for (const [index, subject] of ["boxes over a 4K picture", "cut-outs and a 4K picture on the board"].entries()) {
      const { x, y, width, height } = (await page.locator("canvas").nth(index).boundingBox())!;
      await page.mouse.move(x + width / 2, y + height / 2);
      // The button stays down while the page measures, so the frames belong to a drag that began
      // in the middle of the canvas. It is released before the next canvas has its turn.
      await page.mouse.down();
      const times = await page.evaluate((canvas) => canvases.measureDrag(canvas), index);
      await page.mouse.up();
      lines.push(`a frame of dragging among ${boxes} ${subject} takes ${median(times).toFixed(1)} ms (goal: 8 ms)`);
    }
    return lines;
  } finally {
    await close();
  }
}
