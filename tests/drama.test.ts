// Short dramas, as someone makes them who has one sentence, and then wants more.
import { readdirSync } from "node:fs";
import { dirname } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { refusal } from "../dev/gateway/answer.ts";
import { beginWalk, openApp, signIn, typeInto, type Walk } from "./application.ts";

/**
 * The tests share one application and one gateway and depend on their order: the second continues
 * the film that the first left open, and its count of orders includes the first one's.
 */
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
/**
 * The gateway's record keeps growing over both tests, so each expected count is a running total.
 * The check on the method leaves out requests that only read from the same path.
 */
const orders = () => walk.gateway.asked.filter(({ method, path }) => method === "POST" && path === "/v1/videos");
const film = () => page.locator("[data-drama-quick-film]");

/** Three shots are made and joined with real programs, which a busy machine runs slowly. */
const whileFilming = { timeout: 120_000 };

/** The dialog names the price before it is paid, and a double click pays once. */
async function confirmPrice(): Promise<void> {
  const dialog = page.locator("dialog[open]");
  // Waiting for the balance makes sure that the dialog has its price section before the button is
  // pressed.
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

  // One of the three orders is refused. It still counts as asked, because the gateway records the
  // request and not its result.
  walk.gateway.scriptAnswers("/v1/videos", refusal(400, "invalid_request", "This prompt can't be filmed."));
  await press("确认生成 · 3 个镜头");
  await confirmPrice();
  // The retry button appears only after the failure is known, so this click waits with the long
  // limit.
  await page.getByRole("button", { name: "重试失败镜头" }).click(whileFilming);
  expect(orders()).toHaveLength(3);
  await confirmPrice();

  await film().waitFor(whileFilming);
  // Three first orders and one retry make 4. Paying again for the shots that succeeded would make
  // 6, and a double click that paid twice would also raise the count.
  expect(orders()).toHaveLength(4);
  await film().evaluate((video: HTMLVideoElement) => video.play());
  // A position above zero shows that the joined file really plays, which the presence of the
  // element alone would not.
  await expect.poll(() => film().evaluate((video: HTMLVideoElement) => video.currentTime)).toBeGreaterThan(0);
  const { projects } = await page.evaluate(() => corvantaApi.listPromptCorvantaDramaProjects());
  const files = readdirSync(dirname(projects[0]!.delivery.outputUri!));
  expect(files).toEqual(expect.arrayContaining(["final.fcpxml", "final.mp4", "final.srt"]));
});

test("the film goes on with a second episode, from its script over the board to an export of its own", async () => {
  await press(/制作下一集/);
  await press("创建下一集");
  await press("打开本集剧本");
  await typeInto(page, page.locator("[data-professional-script-editor]"), "清晨，伞被一个孩子带走了，主人沿着脚印去找");
  await press("AI 拆场提案");
  await press("采用提案");

  const second = page.locator("[data-professional-shot]").nth(1);
  // The index counts from 0, so this is the second shot, and its text must come from the second
  // half of the sentence.
  await second.getByText("脚印").waitFor();
  await press("创作总览");
  await press("保存并生成镜头");
  await confirmPrice();
  await page.click("[data-drama-tasks]");
  const episode = page.locator(".drama-task", { hasText: "第 2 集" });
  await episode.getByRole("button", { name: "查看结果" }).click(whileFilming);
  await press("导出成片与字幕");
  await page.getByText("成片已保存").waitFor(whileFilming);
  // The first episode left 4 orders, and the three shots of this one bring them to 7.
  expect(orders()).toHaveLength(7);
});
