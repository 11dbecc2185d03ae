// Measures in the whole application how soon a large agenda shows a tick, and how soon the ticked row is gone.
import { join } from "node:path";
import type { Page } from "playwright-core";
import { ITEM_FOLDERS } from "../../host/features/agenda/items/item-id.ts";
import { beginWalk, openApp, signIn } from "../../tests/application.ts";
import { writeItems } from "./agenda.ts";
import { median, milliseconds } from "./measure.ts";

/**
 * Each run uses up one row: completeFirstRow returns only once its row is gone, so the next run
 * finds another row in first place.
 */
const runs = 7;

export async function benchAgendaOnScreen(): Promise<string[]> {
  const walk = await beginWalk();
  try {
    const { page } = await walk.start();
    await signIn(page);
    const { vaultPath } = await page.evaluate(() => corvantaApi.getLlmWikiSnapshot());
    const open = writeItems(join(vaultPath, ITEM_FOLDERS.task));
    await openApp(page, /Agenda/);
    const taken = [];
    for (let run = 0; run < runs; run++) taken.push(await completeFirstRow(page));
    // The median of each figure is taken by itself, so the two may come from different runs.
    const [ticked, gone] = [taken.map((times) => times.ticked), taken.map((times) => times.gone)]
      .map(median)
      .map(milliseconds);
    return [
      `among ${open.length} open items a tick is on screen after ${ticked} (goal: 100 ms), and its row is gone after ${gone}`,
    ];
  } finally {
    await walk.end();
  }
}

/**
 * The first click only brings up the confirmation. The clock runs inside the page, around the
 * click on that, so the round trips between Playwright and the browser aren't counted.
 */
async function completeFirstRow(page: Page): Promise<{ ticked: number; gone: number }> {
  // Waits until the agenda is no longer marked as busy.
  await page.locator("[aria-busy=false] .agenda-rail [data-agenda-action=complete]").first().click();
  return page.locator("[data-agenda-action=complete-confirm]").evaluate(async (confirm: HTMLElement) => {
    // A task that a frame queues runs when that frame is painted.
    const painted = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    const isTicked = () => document.querySelector(".agenda-rail [data-done]") !== null;
    // Lets a frame pass first, so what the first click left for it isn't counted.
    await painted();
    const start = performance.now();
    confirm.click();
    // The tick has to be there as soon as the click returns. One that came later would throw, even
    // if it made the next frame.
    if (!isTicked()) throw new Error("The row wasn't ticked.");
    await painted();
    const ticked = performance.now() - start;
    // Looks once a frame, so at 60 frames a second this figure is accurate to about 17 ms.
    while (isTicked()) await painted();
    return { ticked, gone: performance.now() - start };
  });
}
