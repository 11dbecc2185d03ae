// Measures what twenty 4K pictures cost the window that shows them.
import { fork } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { gatewayBilling } from "../../shared/account/media-billing.ts";
import { beginWalk, openApp, signIn, workbenchOpens } from "../../tests/application.ts";
import { milliseconds } from "./measure.ts";

const orders = 5;
const picturesPerOrder = 4;
/**
 * Five orders of four make 20, the exact number of loaded images that the wait below looks for.
 */
const pictures = orders * picturesPerOrder;

export async function benchStudioPictures(): Promise<string[]> {
  // Kept out of this process, and ended only after the application that talks to it. Its first
  // message is the origin that the application is started with.
  const gateway = fork(join(import.meta.dirname, "media-gateway-process.ts"));
  const walk = await beginWalk();
  try {
    const [origin] = await once(gateway, "message");
    const { page } = await walk.start({ CORVANTA_GATEWAY_ORIGIN: origin });
    await signIn(page);
    await workbenchOpens(page);
    // Under one number, so that the studio takes them up as one batch.
    const request = { ...gatewayBilling, batchId: "prompt-corvanta-twenty-pictures", model: "gpt-image-2-c" };
    for (let order = 0; order < orders; order++) await orderPictures(page, { ...request, prompt: `Order ${order}` });
    // Starts the page afresh, so that what placing the orders left in its memory is in neither
    // heap figure.
    await page.reload();

    await openApp(page, /Vidora/);
    // Taken with the app open but its picture tab not yet chosen, so the difference is what
    // showing the pictures adds.
    const before = await usedHeap(page);
    const start = performance.now();
    await page.getByRole("tab", { name: "图片创作" }).click();
    await page.waitForFunction(
      (count) => document.querySelectorAll(".result-frame img[data-loaded]").length === count,
      pictures,
    );
    // Read before the second heap figure, whose garbage collection would otherwise be counted as
    // loading time.
    const took = performance.now() - start;
    const added = ((await usedHeap(page)) - before) / 2 ** 20;
    return [
      `${pictures} pictures of 20 MB are on screen after ${milliseconds(took)} and add ${added.toFixed(0)} MB to the page's heap (goal: 100 MB)`,
    ];
  } finally {
    await walk.end();
    gateway.kill();
  }
}

/**
 * The orders share a batch number, so the task ids have to tell them apart: "Order 3" gives
 * Order-3-0 to Order-3-3.
 */
async function orderPictures(page: Page, request: { batchId: string; prompt: string }): Promise<void> {
  const taskIds = Array.from(
    { length: picturesPerOrder },
    (_, index) => `${request.prompt.replace(" ", "-")}-${index}`,
  );
  // The function runs in the page and can't see this scope, so the order and its ids are handed
  // over as an argument. What comes back is the error text of a failed run, which is thrown on
  // this side.
  const reason = await page.evaluate(
    async ([order, ids]) => {
      const tasks = ids.map((taskId) => ({ taskId, prompt: order.prompt, aspectRatio: "16:9" }));
      const { promptCorvantaBatch, executionHistory } = await corvantaApi.runPromptCorvantaImageGen({
        ...order,
        tasks,
      });
      return promptCorvantaBatch ? undefined : executionHistory[0]?.stderr;
    },
    [request, taskIds] as const,
  );
  if (reason) throw new Error(reason);
}

/**
 * Collects garbage first, so that the figure holds what the page still refers to. It covers the
 * JavaScript heap; the decoded pixels of the pictures lie outside it.
 */
async function usedHeap(page: Page): Promise<number> {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("HeapProfiler.collectGarbage");
  return (await devtools.send("Runtime.getHeapUsage")).usedSize;
}
