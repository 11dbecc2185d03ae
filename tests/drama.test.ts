// Short dramas, as someone makes them who has one sentence, and then wants more.
import { readdirSync } from "node:fs";
import { dirname } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { refusal } from "../dev/gateway/answer.ts";
import { beginWalk, openApp, signIn, typeInto, type Walk } from "./application.ts";

let walk: Walk;
let page: Page;
beforeAll(async () => {
  walk = await beginWalk();
  page = (await walk.start()).page;
  await signIn(page);
  await openApp(page, /Vidora/);
  await page.getByRole("tab", { name: "短剧制作" }).click();
});
afterAll(() => walk.end());

const press = (name: string | RegExp) => page.getByRole("button", { name }).click();
const orders = () => walk.gateway.asked.filter(({ method, path }) => method === "POST" && path === "/v1/videos");
const film = () => page.locator("[data-drama-quick-film]");

/** The dialog names the price before it is paid, and a double click pays once. */
async function confirmPrice(): Promise<void> {
  const dialog = page.locator("dialog[open]");
  await dialog.getByText("Velmora 可用余额").waitFor();
  await dialog.getByRole("button", { name: /^确认/ }).dblclick();
}

test("one sentence becomes a film, and a shot that failed is the only one that is paid for again", async () => {
  await press(/快速制作/);
  await press("跳过教程");
  await typeInto(page, page.getByLabel("故事想法"), "雨夜，一把红伞在站台等它的主人");
  await press("更多设置");
  await page.getByText("15 秒 · 3 × 5 秒").click();
  await press("完成");
  await press("开始制作");

  walk.gateway.scriptAnswers("/v1/videos", refusal(400, "invalid_request", "This prompt can't be filmed."));
  await press("确认生成 · 3 个镜头");
  await confirmPrice();
  await press("重试失败镜头");
  expect(orders()).toHaveLength(3);
  await confirmPrice();

  await film().waitFor();
  expect(orders()).toHaveLength(4);
  await film().evaluate((video: HTMLVideoElement) => video.play());
  await expect.poll(() => film().evaluate((video: HTMLVideoElement) => video.currentTime)).toBeGreaterThan(0);
  const { projects } = await page.evaluate(() => corvantaApi.listPromptCorvantaDramaProjects());
  const files = readdirSync(dirname(projects[0]!.delivery.outputUri!));
  expect(files).toEqual(expect.arrayContaining(["final.fcpxml", "final.mp4", "final.srt"]));
});
