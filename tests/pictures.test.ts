/*
 * Follows pictures that a conversation asks for, from the review card through the order at the
 * gateway to the files in the open folder, and then tries a case of the prompt library. A prompt
 * brings up the card, and orders go out once its button is pressed. The tests share one page and
 * one log of requests, so a later test has to allow for what an earlier one ordered.
 */
import { globSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { json } from "../dev/gateway/answer.ts";
import { onePixel } from "../host/agent/turn/scripted-host.fixture.ts";
import type { PromptLibraryCase } from "../shared/media/library.ts";
import { beginWalk, openFolder, send, signIn, type Walk, workbenchOpens } from "./application.ts";

const GENERATIONS = "/v1/images/generations";

let walk: Walk;
let page: Page;
let folder: string;

beforeAll(async () => {
  walk = await beginWalk();
  folder = join(walk.dataFolder, "icons");
  ({ page } = await walk.start());
  await signIn(page);
  await workbenchOpens(page);
  await openFolder(page, folder);
});
afterAll(() => walk.end());

/** Until then, the card takes no press. */
const readable = () => page.locator("#content-review:not([aria-disabled=true])").waitFor();

/**
 * Prompts come in the order in which the gateway received them, over the whole walk and not just
 * the current test.
 */
const orderedPrompts = () =>
  walk.gateway.asked.filter(({ path }) => path === GENERATIONS).map(({ body }) => (body as { prompt: string }).prompt);

test("two icons are drawn as the user edited them, and the prompt that waited goes on", async () => {
  // The first picture is a single pixel, and its answer waits for provider.resolve(). That leaves
  // time to send another prompt while the batch is running.
  const provider = Promise.withResolvers<void>();
  const first = json({ data: [{ b64_json: onePixel.toString("base64") }] });
  walk.gateway.scriptAnswers(GENERATIONS, { ...first, heldUntil: provider.promise });
  await send(page, "draw two icons");
  const review = page.locator("#content-review");
  await readable();
  await review.getByText("icons, thin line style").click();
  // The click leaves the caret somewhere inside the text. End moves it, so that what is typed is
  // appended.
  await page.keyboard.press("End");
  await page.keyboard.type(", in *red*");
  // Editing alone must order nothing.
  expect(orderedPrompts()).toEqual([]);
  await review.getByRole("button", { name: "生成", exact: true }).click();

  await page.getByText("正在生成第 1 张图片，共 2 张…").first().waitFor();
  // Sent while the first picture is held back, so this prompt has to wait. After
  // provider.resolve() it might find the batch finished.
  await send(page, "run ls");
  provider.resolve();
  // The listing names the folder of the pictures, which shows that the waiting prompt ran after
  // they were stored.
  await page.locator("pre", { hasText: "generated_images" }).first().waitFor();
  expect(orderedPrompts()).toEqual([
    "icons, flat style, bright colours",
    "icons, thin line style, light background, in *red*",
  ]);
  expect(globSync("generated_images/*/*.png", { cwd: folder })).toHaveLength(2);

  // nth counts from 0, so this is the second thumbnail. Its picture isn't the scripted pixel but
  // one 1024 wide.
  await page.locator(".image-gallery-thumbnail").nth(1).click();
  const large = page.locator(".image-lightbox-stage img");
  // Polled, because the width is 0 until the large image has loaded.
  await expect.poll(() => large.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(1024);
  await page.keyboard.press("Escape");
});

test("a deleted prompt can't be paid for by mistake, and the card can be declined", async () => {
  // The log still holds the orders of the test before, so the end is compared with this count and
  // not with zero.
  const ordered = orderedPrompts().length;
  await send(page, "draw two birds");
  const review = page.locator("#content-review");
  await readable();
  // Three clicks select the whole prompt, and Backspace then leaves it empty.
  await review.getByText("birds, thin line style").click({ clickCount: 3 });
  await page.keyboard.press("Backspace");
  await review.getByRole("status").getByText("这一批有 2 张图片").waitFor();
  // One empty prompt blocks the batch of two, although the other is still complete.
  await expect.poll(() => review.getByRole("button", { name: "生成", exact: true }).isDisabled()).toBe(true);
  await review.getByRole("button", { name: "不生成" }).click();
  await review.waitFor({ state: "hidden" });
  expect(orderedPrompts()).toHaveLength(ordered);
});

test("a case of the library is shown, becomes a favourite, and serves as a reference", async () => {
  const found = await page.evaluate(async () => {
    const library = await (await fetch("corvanta-data://prompt-library/library.json")).json();
    const { slug, title, mediaUrl } = (library as { cases: PromptLibraryCase[] }).cases[0]!;
    const picture = Object.assign(new Image(), { src: mediaUrl });
    // The parameters bear the names of the handlers, so the shorthand sets them directly: loading
    // resolves the promise, and a failed load rejects it and fails the test.
    await new Promise((onload, onerror) => Object.assign(picture, { onload, onerror }));
    await corvantaApi.getPromptCorvantaMediaCatalog();
    return {
      slug,
      title,
      width: picture.naturalWidth,
      favorites: await corvantaApi.setVidoraAccountFavorites({ slugs: [slug], expectedRevision: 0 }),
      reference: await corvantaApi.materializePromptCorvantaLibraryReference({ slug }),
    };
  });
  expect(found.width).toBeGreaterThan(0);
  expect(found).toMatchObject({ favorites: { slugs: [found.slug] }, reference: { name: found.title } });
});
