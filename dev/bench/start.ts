// Measures a start of the whole application with a large workbench beside a bare window of the same browser.
import { execFile } from "node:child_process";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { promisify } from "node:util";
import type { Page } from "playwright-core";
import { type RunningApplication, workbenchOpens } from "../../tests/application.ts";
import { beginFilledWalk, threads } from "./filled-walk.ts";
import { median, milliseconds, now } from "./measure.ts";

const runs = 5;

export async function benchStart(): Promise<string[]> {
  const walk = await beginFilledWalk();
  try {
    // This first start isn't measured. Each round begins by quitting the application before it, so
    // the bare window and the measured start never run beside an older one. The application of the
    // last round stays open for the memory and keystroke figures.
    let application = await walk.start();
    const taken: Record<"floor" | "clip" | "loaded" | "open", number>[] = [];
    for (let run = 0; run < runs; run++) {
      await application.quit();
      const floor = await openBareWindow(join(walk.dataFolder, "bare"));
      const begun = now();
      application = await walk.start();
      await workbenchOpens(application.page);
      const open = now() - begun;
      // Both marks are read after the workbench has opened, when they have to exist. They are
      // times since the epoch, so `now()` must count from there too for the difference to mean
      // anything.
      const clip = (await timeOfMark(application.page, "opening-clip-requested")) - begun;
      taken.push({ floor, clip, loaded: (await timeOfMark(application.page, "workbench-loaded")) - begun, open });
    }
    const usual = (name: keyof (typeof taken)[number]) => median(taken.map((times) => times[name]));
    return [
      `with ${threads} threads the workbench is ready under the opening clip after ${milliseconds(usual("loaded"))}, a bare ` +
        `window after ${milliseconds(usual("floor"))}: ${(usual("loaded") / usual("floor")).toFixed(2)} times (goal: 1.5)`,
      `the clip begins after ${milliseconds(usual("clip"))} and has given way after ${milliseconds(usual("open"))}`,
      `the host holds ${megabytes(hostMemory(application))}, the page's heap ${megabytes(await pageMemory(application.page))}`,
      `a keystroke in the thread search takes ${milliseconds(await keystroke(application.page))}`,
    ];
  } finally {
    await walk.end();
  }
}

/** The same desktop runtime with an empty page, in a process of its own as well. Returns how long it took to load. */
async function openBareWindow(profile: string): Promise<number> {
  const begun = now();
  const { stdout } = await promisify(execFile)(process.execPath, [
    join(import.meta.dirname, "bare-window.ts"),
    profile,
  ]);
  return Number(stdout) - begun;
}

/**
 * A mark's own time counts from the page's time origin. Adding that origin makes it comparable
 * with clocks in other processes.
 */
const timeOfMark = (page: Page, mark: string): Promise<number> =>
  page.evaluate((name) => performance.timeOrigin + performance.getEntriesByName(name)[0]!.startTime, mark);

/**
 * Returns the slowest of five inputs, in milliseconds. The event runs its listeners before
 * dispatchEvent returns, and asking for the field's rectangle forces the layout they made
 * necessary, so both fall within the time. The wait for a frame comes after the clock is read and
 * keeps one input's drawing out of the next.
 */
async function keystroke(page: Page): Promise<number> {
  await page.click("#thread-search-button");
  return page.evaluate(async () => {
    const field = document.querySelector("#thread-search-input") as HTMLInputElement;
    const times: number[] = [];
    for (const text of ["线", "线程", "线程 1", "线程 12", "预算"]) {
      const start = performance.now();
      field.value = text;
      field.dispatchEvent(new InputEvent("input", { bubbles: true }));
      field.getBoundingClientRect();
      times.push(performance.now() - start);
      await new Promise(requestAnimationFrame);
    }
    return Math.max(...times);
  });
}

/**
 * Bytes in use on the JavaScript heap. No collection is asked for first, so garbage that still
 * lies there counts too.
 */
async function pageMemory(page: Page): Promise<number> {
  const devtools = await page.context().newCDPSession(page);
  return (await devtools.send("Runtime.getHeapUsage")).usedSize;
}

/**
 * Reads the resident memory from /proc, which ties this benchmark to Linux. The kernel gives it in
 * units of 1,024 bytes: 300000 there is 307,200,000 bytes, shown as 293 MB.
 */
function hostMemory({ processId }: RunningApplication): number {
  const [, kilobytes] = /VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${processId}/status`, "utf8")) ?? [];
  return Number(kilobytes) * 1024;
}

const megabytes = (bytes: number) => `${(bytes / 2 ** 20).toFixed(0)} MB`;
