// The image and video studios, as someone uses them who makes one thing after another.
import { statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { json, refusal } from "../dev/gateway/answer.ts";
import { drawPicture } from "../dev/gateway/media/drawing.ts";
import {
  beginWalk,
  openApp,
  type RunningApplication,
  signIn,
  typeInto,
  type Walk,
  workbenchOpens,
} from "./application.ts";

/**
 * A prompt by itself is ordered here, and one with a reference picture at the path below, so the
 * path tells which kind was sent.
 */
const GENERATIONS = "/v1/images/generations";
const EDITS = "/v1/images/edits";

let walk: Walk;
/**
 * Both are replaced when a test restarts the application. The locators below are functions for
 * that reason: each call looks at the current page.
 */
let application: RunningApplication;
let page: Page;

beforeAll(async () => {
  walk = await beginWalk();
  application = await walk.start();
  page = application.page;
  await signIn(page);
  await openApp(page, /Vidora/);
  await page.getByRole("tab", { name: "图片创作" }).click();
});
afterAll(() => walk.end());

/**
 * The log covers the whole walk, so a count here includes the orders of earlier tests.
 */
const ordersTo = (path: string) => walk.gateway.asked.filter((request) => request.path === path);
/**
 * Each open task may have its own box. With more than one, a caller has to choose by nth or last,
 * because Playwright refuses to act on several matches.
 */
const prompts = () => page.getByRole("textbox", { name: /^Prompt 任务/ });
/**
 * The label carries the number of pictures, hence the digit in the pattern.
 */
const generate = () => page.getByRole("button", { name: /^生成 \d 项/ });
const confirm = () => page.getByRole("alertdialog").getByRole("button", { name: "确认生成图片" });
const results = () => page.locator(".result-frame");

/** The only result is a picture that has been loaded. */
const pictureArrives = () => results().locator("img[data-loaded]").waitFor();

test("a picture comes from a prompt, and nothing of the next prompt is lost meanwhile", async () => {
  // The picture is withheld until provider.resolve(), so that the next prompt can be begun in the
  // meantime.
  const provider = Promise.withResolvers<void>();
  const picture = await drawPicture("灯塔", { width: 640, height: 640 }, "");
  const answer = json({ data: [{ b64_json: picture.toString("base64") }] });
  walk.gateway.scriptAnswers(GENERATIONS, { ...answer, heldUntil: provider.promise });

  await typeInto(page, prompts(), "海边的灯塔");
  // Polled, since the price may reach the button a little after the prompt.
  await expect.poll(() => generate().innerText()).toContain("$0.20");
  // Double clicks here and on the confirmation must not order twice. The single request at the end
  // of the test proves it.
  await generate().dblclick();
  await page.getByRole("alertdialog").getByText("海边的灯塔").waitFor();
  await confirm().dblclick();
  await results().getByText("生成中").waitFor();

  await page.getByRole("button", { name: "添加任务" }).click();
  await prompts().nth(1).click();
  const keyboard = await page.context().newCDPSession(page);
  // Starts a composition as an input method does, which ordinary typing can't. The caret stands at
  // 7, behind the seven letters of "xueshan".
  await keyboard.send("Input.imeSetComposition", { text: "xueshan", selectionStart: 7, selectionEnd: 7 });
  // The picture arrives in the middle of the composition. If the text box were replaced while
  // redrawing, the unfinished word would be lost.
  provider.resolve();
  await pictureArrives();
  // Ends the composition: "雪山" takes the place of "xueshan", and what is typed next follows it.
  await keyboard.send("Input.insertText", { text: "雪山" });
  await page.keyboard.type("日出");
  // inputValue needs a single match, so by now the box of the finished task must be gone.
  await expect.poll(() => prompts().inputValue()).toBe("雪山日出");
  // It was ordered in 4K.
  await results().getByText("640 × 640 · 1:1").waitFor();
  expect(ordersTo(GENERATIONS)).toHaveLength(1);
});

test("a refused prompt says why, and can be changed and sent again", async () => {
  // The refusal is scripted for the order that comes next. The one sent after the change is
  // answered with a picture again.
  walk.gateway.scriptAnswers(GENERATIONS, refusal(429, "rate_limit", "Too many requests."));
  await generate().click();
  await confirm().click();
  const card = page.locator(".task-card");
  await card.getByText("未成功").waitFor();
  await results().getByText("请求过于频繁").waitFor();
  // Said once, also where the result is out of sight.
  expect(await card.getByRole("alert").count()).toBe(0);
  await page.getByRole("tab", { name: "历史记录" }).click();
  await card.getByRole("alert").getByText("请求过于频繁").waitFor();
  await page.getByRole("tab", { name: "本次结果" }).click();

  // The click and End put the caret behind the old prompt, so the addition is appended to it.
  await prompts().click();
  await page.keyboard.press("End");
  await page.keyboard.type("，长曝光");
  // Changing the text turns the failed task back into a draft, which can be generated again.
  await card.getByText("草稿").waitFor();
  await generate().click();
  await confirm().click();
  await pictureArrives();
  // The whole log in order: the prompt of the first test, the refused one, and the changed one.
  expect(ordersTo(GENERATIONS).map(({ body }) => (body as { prompt: string }).prompt)).toEqual([
    "海边的灯塔",
    "雪山日出",
    "雪山日出，长曝光",
  ]);
});

test("a picture is made from a reference", async () => {
  const file = join(walk.dataFolder, "harbour.png");
  writeFileSync(file, await drawPicture("港口", { width: 800, height: 600 }, ""));
  // Fills the file input directly, so no dialog opens.
  await page.locator(".creator-references input[type=file]").setInputFiles(file);
  await page.locator(".reference-tile img").waitFor();
  await typeInto(page, prompts(), "同样的港口，下雪的夜晚");
  await generate().click();
  await confirm().click();
  // Until the order is sent, the last picture is still shown.
  await expect.poll(() => ordersTo(EDITS)).toHaveLength(1);
  await pictureArrives();
  const order = ordersTo(EDITS)[0]!;
  // A form can hold several files under one name. getAll shows them all, so the check for one
  // would notice a duplicate.
  const sent = (order.body as FormData).getAll("image[]");
  expect(sent).toHaveLength(1);
  // More than a thousand bytes, so the picture itself was sent and not an empty file.
  expect((sent[0] as File).size).toBeGreaterThan(1_000);
});

test("a picture joins the characters that short dramas use", async () => {
  await results().hover();
  await page.getByRole("button", { name: "一键入库" }).click();
  await page.getByRole("menuitem", { name: "加入角色库" }).click();
  await page.getByRole("button", { name: "已入库" }).waitFor();
  // Read back over the bridge, so the picture has to be in the host's list and not just marked on
  // its button.
  const assets = await page.evaluate(() => corvantaApi.listPromptCorvantaDramaAssets());
  // Other assets may be in the list, so those that came from a picture result are picked out.
  const added = assets.filter(({ source }) => source?.kind === "prompt-image-result");
  expect(added).toMatchObject([{ kind: "character", mimeType: "image/png" }]);
});

test("a mistyped key takes no draft away", async () => {
  // This text is never ordered. It exists only as a draft while the settings are open.
  await typeInto(page, prompts(), "还没有写完的一句");
  await page.click("#account-menu-button");
  await page.getByRole("menuitem", { name: "设置" }).click();
  await page.getByRole("button", { name: "模型与账户", exact: true }).click();
  await page.getByRole("button", { name: "更换 Key" }).click();
  // The line break sends the key at once.
  await page.keyboard.type("sk-mistyped\n");
  await page.getByText("这个 API Key 无效").waitFor();
  await page.keyboard.press("Escape");
  await page.locator(".surface:visible").getByRole("button", { name: "关闭", exact: true }).click();
  await openApp(page, /Vidora/);
  await page.getByRole("tab", { name: "图片创作" }).click();
  await expect.poll(() => prompts().inputValue()).toBe("还没有写完的一句");
  // The reference from the earlier order doesn't cling to the new draft.
  expect(await page.locator(".reference-tile").count()).toBe(0);
});

test("a film is ordered, played and saved, and the next one is written while it is made", async () => {
  await page.getByRole("tab", { name: "视频创作" }).click();
  const setting = (name: string) => page.getByRole("combobox", { name, exact: true });
  const prompt = page.getByRole("textbox", { name: "Prompt", exact: true });
  // More than one chip may exist in the document, and the visible one is meant.
  const balance = page.locator(".balance-chip:visible");
  await setting("模型").selectOption({ label: "Seedance 2.5" });
  await setting("分辨率").selectOption("480p");
  await setting("时长").selectOption("4");
  await typeInto(page, prompt, "纸船漂过雨后的街道");
  // Remembered so that the test can later wait for a chip that no longer contains this text.
  const before = await balance.innerText();
  await page.getByRole("button", { name: "生成视频" }).dblclick();
  const dialog = page.getByRole("alertdialog");
  await dialog.getByText("纸船漂过雨后的街道").waitFor();
  await dialog.getByRole("button", { name: "确认生成视频" }).dblclick();
  const film = page.locator(".prompt-corvanta-video-result-card");
  await film.waitFor();

  // The film is still being made when the next task is opened.
  await page.getByRole("button", { name: "新任务" }).click();
  await prompt.click();
  const keyboard = await page.context().newCDPSession(page);
  // Again an unfinished word, seven letters long, that has to outlast the redrawing when the film
  // arrives.
  await keyboard.send("Input.imeSetComposition", { text: "denghuo", selectionStart: 7, selectionEnd: 7 });
  // The film has come, and with it everything is drawn anew.
  await balance.filter({ hasNotText: before }).waitFor();
  await keyboard.send("Input.insertText", { text: "灯火" });
  await page.keyboard.type("渐明");
  await expect.poll(() => prompt.inputValue()).toBe("灯火渐明");
  // Limited to POST, so that reading the same path wouldn't count as an order. One is left despite
  // the double clicks.
  expect(walk.gateway.asked.filter(({ method, path }) => method === "POST" && path === "/v1/videos")).toHaveLength(1);

  await page.getByRole("tab", { name: "历史记录" }).click();
  await page.locator(".work-row", { hasText: "纸船漂过雨后的街道" }).getByText("已完成").click();
  await film.locator("video").click();
  // The time moves beyond 0 once a film is really playing.
  await page.waitForFunction(() => [...document.querySelectorAll("video")].some(({ currentTime }) => currentTime > 0));
  await page.getByRole("button", { name: "保存副本" }).click();
  await page.frameLocator(".desktop-dialog iframe").getByRole("button", { name: "保存" }).click();
  const saved = await page.getByText(/^已保存到 /).innerText();
  // The message ends with the path of the copy. statSync throws if there is no such file, and the
  // size rules out an empty one.
  expect(statSync(saved.replace("已保存到 ", "")).size).toBeGreaterThan(1_000);

  // The prompt that was never ordered is listed among the drafts under its own text.
  await setting("未生成的视频草稿").selectOption({ label: "灯火渐明" });
  await expect.poll(() => prompt.inputValue()).toBe("灯火渐明");
});

test("after a restart the bell leads back to a picture that nobody has seen", async () => {
  // Held back again, this time so that the user can leave the studio before the picture arrives.
  const provider = Promise.withResolvers<void>();
  const picture = await drawPicture("灯塔", { width: 640, height: 640 }, "");
  const answer = json({ data: [{ b64_json: picture.toString("base64") }] });
  walk.gateway.scriptAnswers(GENERATIONS, { ...answer, heldUntil: provider.promise });
  await page.getByRole("tab", { name: "图片创作" }).click();
  await typeInto(page, prompts(), "雾中的桥");
  await generate().click();
  await confirm().click();
  await results().getByText("生成中").waitFor();
  // Leaving comes before provider.resolve(). With the studio still open, the picture would count
  // as seen.
  await page.click("#sidebar-new-thread-button");
  provider.resolve();
  await page.locator("#task-attention-toast").getByText("图片已成功生成1张").waitFor();
  // On the tab of the pictures, and on that of their results.
  await expect.poll(() => page.locator(".studio-unread:not([hidden])").count()).toBe(2);

  await application.quit();
  // The same walk, and so the same data: what was unread must still be known to the new process.
  application = await walk.start();
  page = application.page;
  await workbenchOpens(page);
  const unread = () => page.evaluate(async () => (await corvantaApi.getTaskAttentionSnapshot()).unreadCount);
  // Just the picture that arrived out of sight. Those of the earlier tests were seen in the
  // studio.
  expect(await unread()).toBe(1);
  await page.locator("#task-attention").getByRole("button").first().click();
  await page.getByRole("button", { name: "雾中的桥，图片已成功生成1张" }).click();
  await pictureArrives();
  // Looking at the picture marks it as seen, and polling allows for the moment that takes.
  await expect.poll(unread).toBe(0);
});

test("the starter's posters and film plans lead into the studios", async () => {
  // Goes from a new thread through a category to an idea, whose prompt is then sent with Enter.
  // The names are matched exactly, as one may be part of another text.
  async function startWith(category: string, idea: string): Promise<void> {
    await page.click("#sidebar-new-thread-button");
    await page.getByText("设计创意", { exact: true }).click();
    await page.getByText(category, { exact: true }).click();
    await page.getByText(idea, { exact: true }).click();
    await page.keyboard.press("Enter");
  }
  await startWith("海报设计", "音乐节海报");
  // Other tasks may still have their boxes, and the starter's task is the last of them.
  await expect.poll(() => prompts().last().inputValue()).toContain("夏夜回声");

  // Scripted before the idea is sent. The text area of the video studio must later contain "地铁"
  // from this reply, which shows that the plan was handed over.
  walk.gateway.scriptReplies({ text: "镜头一：清晨，第一班地铁驶出站台。" });
  await startWith("影视动画", "一分钟城市短片");
  await page.getByRole("button", { name: "用 Corvanta-Vidora 制作" }).dblclick();
  await expect
    .poll(() => page.locator(".tab-frame-view:not([hidden]) textarea").first().inputValue())
    .toContain("地铁");
});
