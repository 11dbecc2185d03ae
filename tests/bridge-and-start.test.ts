import { afterEach, beforeEach, expect, test } from "vitest";
import { createDataFolder, ended, launch, opened, startApplication } from "./application.ts";

let data: ReturnType<typeof createDataFolder>;
beforeEach(() => {
  data = createDataFolder();
});
afterEach(() => data.remove());

test("the bridge answers the window's own page and nobody else", async () => {
  const { page, quit } = await startApplication(data.path);
  await expect(page.evaluate(() => corvantaApi.getShellInfo())).resolves.toMatchObject({ appName: "Corvanta" });

  const fromFrame = await page.evaluate(async () => {
    const frame = document.createElement("iframe");
    frame.src = location.href;
    document.body.append(frame);
    await new Promise((resolve) => frame.addEventListener("load", resolve));
    const inner = frame.contentWindow as unknown as {
      corvantaApi?: unknown;
      corvantaDesktop(message: object): Promise<{ failure?: string }>;
    };
    const answer = await inner.corvantaDesktop({ kind: "request", channel: "desktop:get-shell-info", args: [] });
    return { hasBridge: inner.corvantaApi !== undefined, failure: answer.failure };
  });
  expect(fromFrame).toEqual({ hasBridge: false, failure: "Error: Unauthorized renderer" });
  await quit();
});

test("a killed application opens again as it was", async () => {
  const first = await startApplication(data.path);
  await first.page.getByText("浅色").click();
  await first.page.waitForSelector("[data-theme=light]");
  await first.kill();

  const second = await startApplication(data.path);
  await second.page.waitForSelector("[data-theme=light]");
  await second.quit();
});

test("two starts at once open one window", async () => {
  const starts = [launch(data.path), launch(data.path)];
  const first = await Promise.race(starts.map((start) => ended(start.child).then(() => start)));
  expect(first.output()).toContain("open already");
  const running = starts.find((start) => start !== first) as typeof first;
  await opened(running);
  running.child.kill("SIGTERM");
  await ended(running.child);
  expect(running.output()).not.toContain("already");
});
