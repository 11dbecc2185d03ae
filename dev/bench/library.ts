// Measures in the whole application what a library of 100,000 cases costs: a change of filter, and a frame of scrolling.
import type { Page } from "playwright-core";
import { beginWalk, openApp, signIn } from "../../tests/application.ts";
import { startStandInLibrary } from "../prompt-library/stand-in-library.ts";
import { median, milliseconds } from "./measure.ts";

const cases = 100_000;
const frames = 240;
const FILTERS = [
  ["风格", "photography"],
  ["风格", "watercolor"],
  ["风格", "all"],
  ["主体", "food-drink"],
  ["主体", "vehicle"],
  ["场景", "poster-flyer"],
  ["场景", "game-asset"],
  ["主体", "character"],
  ["场景", "all"],
] as const;

export async function benchLibrary(): Promise<string[]> {
  const library = await startStandInLibrary({ generated: cases });
  const walk = await beginWalk();
  try {
    const { page } = await walk.start({ CORVANTA_LIBRARY_ORIGIN: library.origin });
    await signIn(page);
    await openApp(page, /Vidora/);
    await page.locator(".explore-feed .picture-card").first().waitFor();
    // The first change waits for the index.
    await changeFilter(page, "风格", "cinematic-film-still");
    const changes: number[] = [];
    for (const [filter, value] of FILTERS) changes.push(await changeFilter(page, filter, value));
    const scrolled = [];
    for (let run = 0; run < 3; run++) scrolled.push(await scroll(page));
    return [
      `among ${cases.toLocaleString("en-US")} cases a changed filter is on screen after ${milliseconds(median(changes))} (goal: 100 ms)`,
      `a frame of scrolling costs ${milliseconds(median(scrolled))} (goal: 8 ms)`,
    ];
  } finally {
    await walk.end();
    library.close();
  }
}

/** Resolves to the time from the choice until the new cards are painted. */
function changeFilter(page: Page, filter: string, value: string): Promise<number> {
  return page.locator(`select[aria-label="${filter}"]`).evaluate(async (select: HTMLSelectElement, chosen) => {
    // A task that a frame queues runs when that frame is painted.
    const painted = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    const firstCard = () => document.querySelector(".explore-feed .picture-card");
    const title = () => firstCard()?.textContent;
    await painted();
    const before = title();
    const start = performance.now();
    select.value = chosen;
    select.dispatchEvent(new Event("change", { bubbles: true }));
    while (!firstCard() || title() === before) await painted();
    return performance.now() - start;
  }, value);
}

/** A frame's cost is all that the page's thread does: script, style, layout and paint. */
async function scroll(page: Page): Promise<number> {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("Performance.enable", { timeDomain: "threadTicks" });
  await page.evaluate(async (count) => {
    let scroller = document.querySelector(".explore-feed")!.parentElement!;
    while (getComputedStyle(scroller).overflowY !== "auto") scroller = scroller.parentElement!;
    scroller.scrollTop = 0;
    for (let frame = 0; frame < count; frame++) {
      scroller.scrollTop += 24;
      await new Promise(requestAnimationFrame);
    }
  }, frames);
  const { metrics } = await devtools.send("Performance.getMetrics");
  await devtools.detach();
  return (metrics.find(({ name }) => name === "TaskDuration")!.value * 1000) / frames;
}
