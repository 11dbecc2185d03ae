// Measures in the whole application what a long answer of a fast model costs, against the same text in one piece.
import { execFileSync } from "node:child_process";
import { setTimeout as wait } from "node:timers/promises";
import type { Page } from "playwright-core";
import { beginWalk, type RunningApplication, send, signIn, workbenchOpens } from "../../tests/application.ts";
import { milliseconds } from "./measure.ts";

/** As many as a long report has, at the thousand a second that fast hosted models write. */
const words = 16_000;
const last = "That was all.";

export async function benchLongAnswer(): Promise<string[]> {
  const pieces = Array.from({ length: words }, (_, index) => (index % 80 === 79 ? "words.\n\n" : "words "));
  const inPieces = await watchAnswer([...pieces, last]);
  const atOnce = await watchAnswer([pieces.join("") + last]);
  const described = ({ memory, hostStall, pageStall }: Cost) =>
    `${memory} MB, a request to the host ${milliseconds(hostStall)}, a frame ${milliseconds(pageStall)}`;
  return [
    `${words} words, a thousand a second, take at most ${described(inPieces)}`,
    `the same text at once takes ${described(atOnce)} (goal: the same, within 100 MB)`,
  ];
}

interface Cost {
  memory: number;
  hostStall: number;
  pageStall: number;
}

async function watchAnswer(text: string[]): Promise<Cost> {
  const walk = await beginWalk({ partner: () => ({ text, pauseMs: 1 }) });
  try {
    const application = await walk.start();
    const { page } = application;
    await signIn(page);
    await workbenchOpens(page);
    const memory = watchMemory(application);
    const stalls = await watchStalls(page);
    await send(page, "Write it all down");
    await page.locator("#message-stream", { hasText: last }).waitFor({ timeout: 120_000 });
    return { memory: await memory(), ...(await stalls()) };
  } finally {
    await walk.end();
  }
}

/** Returns a function that ends the watch and tells how much the host took at the most. */
function watchMemory({ processId }: RunningApplication): () => Promise<number> {
  let most = 0;
  let isWatched = true;
  const watch = (async () => {
    while (isWatched) {
      const kilobytes = Number(execFileSync("ps", ["-o", "rss=", "-p", `${processId}`]));
      most = Math.max(most, Math.round(kilobytes / 1024));
      await wait(100);
    }
  })();
  return async () => {
    isWatched = false;
    await watch;
    return most;
  };
}

/** The longest that a small request and a frame took since the call. */
async function watchStalls(page: Page): Promise<() => Promise<Pick<Cost, "hostStall" | "pageStall">>> {
  const watch = await page.evaluateHandle(() => {
    const most = { hostStall: 0, pageStall: 0 };
    let lastFrame = performance.now();
    requestAnimationFrame(function look() {
      const now = performance.now();
      most.pageStall = Math.max(most.pageStall, now - lastFrame);
      lastFrame = now;
      requestAnimationFrame(look);
    });
    (async () => {
      while (true) {
        const start = performance.now();
        await corvantaApi.getSession("none");
        most.hostStall = Math.max(most.hostStall, performance.now() - start);
        await new Promise((resolve) => setTimeout(resolve, 20));
      }
    })();
    return most;
  });
  return () => watch.evaluate((most) => most);
}
