// Measures a start of the whole application with a large workbench beside a bare window of the same browser.
import { execFileSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { CorvantaBackendHost } from "../../host/corvanta-backend-host.ts";
import { beginWalk, type RunningApplication, signIn, type Walk, workbenchOpens } from "../../tests/application.ts";

const threads = 300;
const runs = 3;

export async function benchStart(): Promise<string[]> {
  const walk = await beginWalk();
  try {
    await makeThreads(walk);
    let application = await walk.start();
    const starts: number[] = [];
    const floors: number[] = [];
    for (let run = 0; run < runs; run++) {
      await application.quit();
      floors.push(await timeOf(() => openBareWindow(join(walk.dataFolder, "bare"))));
      starts.push(
        await timeOf(async () => {
          application = await walk.start();
          await workbenchOpens(application.page);
        }),
      );
    }
    const [start, floor] = [Math.min(...starts), Math.min(...floors)];
    const clip = await openingClip(application.page);
    const times = (time: number) => `${(time / floor).toFixed(2)} times`;
    return [
      `a start to the usable workbench with ${threads} threads takes ${milliseconds(start)}, a bare window ` +
        `${milliseconds(floor)}: ${times(start)} (goal: at most 2); without the opening clip ${times(start - clip)}`,
      `the host holds ${megabytes(hostMemory(application))}, the page's heap ${megabytes(await pageMemory(application.page))}`,
      `a keystroke in the thread search takes ${milliseconds(await keystroke(application.page))}`,
    ];
  } finally {
    await walk.end();
  }
}

/** Signs in once and fills the workbench while nothing else has it open. */
async function makeThreads(walk: Walk): Promise<void> {
  const application = await walk.start();
  await signIn(application.page);
  await workbenchOpens(application.page);
  const [, dataFolder = ""] = /data lies in (.*)/.exec(application.output()) ?? [];
  await application.quit();
  const host = new CorvantaBackendHost(join(dataFolder, "state"));
  const persist = host.persist;
  host.persist = () => undefined;
  for (let number = 0; number < threads; number++) {
    const { id } = host.createSessionDraft();
    host.renameSession({ sessionId: id, title: `线程 ${number}: ${["周报", "合同", "预算", "website"][number % 4]}` });
  }
  host.persist = persist;
  host.dispose();
}

/** The same desktop runtime with an empty page, in a process of its own as well. */
async function openBareWindow(profile: string): Promise<void> {
  execFileSync(process.execPath, [join(import.meta.dirname, "bare-window.ts"), profile]);
}

const openingClip = (page: Page): Promise<number> =>
  page.evaluate(() => (document.querySelector("#account-opening-video") as HTMLVideoElement).duration * 1000);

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

async function pageMemory(page: Page): Promise<number> {
  const devtools = await page.context().newCDPSession(page);
  return (await devtools.send("Runtime.getHeapUsage")).usedSize;
}

function hostMemory({ processId }: RunningApplication): number {
  const [, kilobytes] = /VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${processId}/status`, "utf8")) ?? [];
  return Number(kilobytes) * 1024;
}

async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

const milliseconds = (time: number) => `${time.toFixed(time < 100 ? 1 : 0)} ms`;
const megabytes = (bytes: number) => `${(bytes / 2 ** 20).toFixed(0)} MB`;
