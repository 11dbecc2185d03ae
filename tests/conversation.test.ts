/*
 * Follows one thread through a turn that writes a file, a long streamed answer and a turn cut off
 * by a crash. The tests depend on their order: turns are counted from the start of the thread, and
 * the last test compares what the earlier ones left on the page. The finders read the page
 * variable at each call, so they go on working in the window opened after the crash.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { beginWalk, type RunningApplication, send, signIn, type Walk, workbenchOpens } from "./application.ts";

let walk: Walk;
let application: RunningApplication;
let page: Page;

beforeAll(async () => {
  walk = await beginWalk();
  application = await walk.start();
  ({ page } = application);
  await signIn(page);
  await workbenchOpens(page);
});
afterAll(() => walk.end());

const lastTurn = () => page.locator(".conversation-turn").last();
/**
 * Turns count from 1 and nth from 0. The wait is for the action bar of that turn, so every earlier
 * turn must have one too.
 */
const turnEnds = (number: number) =>
  page
    .locator(".turn-actions > .message-actions")
    .nth(number - 1)
    .waitFor();
/**
 * Zero at the very end: a content height of 1000 with 400 in view and 600 scrolled past leaves 0.
 * Callers allow just under 2 pixels, as scroll positions can be fractions.
 */
const distanceToEnd = () =>
  page.locator("#conversation-body").evaluate((body) => body.scrollHeight - body.clientHeight - body.scrollTop);

test("a turn that wrote a file folds its work and shows the file's card", async () => {
  walk.gateway.scriptReplies(
    { toolCalls: [{ name: "write_file", input: { path: "总结.md", content: "一\n二\n" } }] },
    { text: "写好了。" },
  );
  await send(page, "整理一份总结");
  await page.getByRole("button", { name: "允许一次" }).click();
  await turnEnds(1);
  await expect.poll(() => page.locator(".artifact-result-link").allInnerTexts()).toEqual(["总结.md"]);
  expect(await page.locator(".thread-tool-call:visible").count()).toBe(0);
  await page.getByRole("button", { name: "展开执行过程" }).click();
  await page.getByRole("button", { name: "已写入 总结.md，已完成" }).waitFor();
});

test("the view follows a streaming answer until the user scrolls up, and a selection outlasts it", async () => {
  const lines = Array.from({ length: 70 }, (_, index) => `第 ${index + 1} 段写的是这个季度的一件事。\n\n`);
  const selected = Promise.withResolvers<void>();
  // The answer pauses around its 45th of 70 pieces until the promise resolves, so scrolling and
  // selecting happen in mid-stream and text still arrives afterwards.
  walk.gateway.scriptReplies({ text: lines, pauseMs: 40, heldMidway: { piece: 45, until: selected.promise } });
  await send(page, "讲得详细一些");
  await lastTurn().getByText("第 35 段").waitFor();
  await expect.poll(() => lastTurn().locator(".status-streaming").count()).toBe(1);
  await lastTurn().getByText("第 42 段").waitFor();
  await expect.poll(distanceToEnd).toBeLessThan(2);

  await page.locator("#conversation-body").hover();
  await page.mouse.wheel(0, -400);
  await page.getByRole("button", { name: "回到最新内容" }).waitFor();
  const paragraph = lastTurn().getByText("第 20 段");
  await paragraph.click({ clickCount: 3 });
  const place = await paragraph.evaluate((shown) => shown.getBoundingClientRect().top);
  selected.resolve();
  await turnEnds(2);
  expect(await page.evaluate(() => String(getSelection()))).toContain("第 20 段");
  // A precision of -1 allows a shift of less than 5 pixels.
  expect(await paragraph.evaluate((shown) => shown.getBoundingClientRect().top)).toBeCloseTo(place, -1);

  await page.getByRole("button", { name: "回到最新内容" }).click();
  await expect.poll(distanceToEnd).toBeLessThan(2);
});

test("after a crash the thread looks the same, and the turn that was cut off stands paused", async () => {
  // The first test left its work unfolded; it is folded again before the texts are compared.
  await page.getByRole("button", { name: "收起执行过程" }).click();
  const finished = () =>
    page.locator(".conversation-turn:not(:last-child) :is(.message-content, .turn-result)").allInnerTexts();
  walk.gateway.scriptReplies({ text: "这段话写不完。".repeat(200), pauseMs: 200 });
  await send(page, "再写一段");
  await lastTurn().getByText("这段话写不完").waitFor();
  // The last turn is left out, since the crash changes it.
  const before = await finished();

  await application.kill();
  ({ page } = await walk.start());
  await workbenchOpens(page);
  await lastTurn().getByText("再写一段").waitFor();
  expect(await finished()).toEqual(before);
  await expect.poll(() => lastTurn().locator(".turn-feed").innerText()).toContain("已暂停");
});
