import { afterEach, beforeEach, expect, test } from "vitest";
import { beginWalk, ended, opened, type Walk } from "./application.ts";

let walk: Walk;
beforeEach(async () => {
  walk = await beginWalk();
});
afterEach(() => walk.end());

test("the bridge answers the window's own page and nobody else", async () => {
  const { page } = await walk.start();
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

  const second = await page.context().newPage();
  await second.goto(page.url());
  expect(await second.evaluate(() => typeof corvantaApi)).toBe("undefined");
});

test("two starts at once open one window", async () => {
  const starts = [walk.launch(), walk.launch()];
  const first = await Promise.race(starts.map((start) => ended(start.child).then(() => start)));
  expect(first.output()).toContain("open already");
  const running = starts.find((start) => start !== first) as typeof first;
  await opened(running);
  running.child.kill("SIGTERM");
  await ended(running.child);
  expect(running.output()).not.toContain("already");
});
