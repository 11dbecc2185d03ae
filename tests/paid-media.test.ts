/*
 * Orders pictures and videos by calling corvantaApi inside the page, with no studio open, then
 * checks what reaches the disk, the thread list and a video element. One walk and one signed-in
 * page serve all three tests, so threads of earlier tests are still there in later ones. The last
 * test scripts the gateway's answers itself, to hold a film back while its thread goes on.
 */
import { existsSync } from "node:fs";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { bytes, json } from "../dev/gateway/answer.ts";
import { beginWalk, send, signIn, type Walk, workbenchOpens } from "./application.ts";

let walk: Walk;
let page: Page;

beforeAll(async () => {
  walk = await beginWalk();
  ({ page } = await walk.start());
  await signIn(page);
  await workbenchOpens(page);
});
afterAll(() => walk.end());

test("four pictures report their progress over the bridge before they arrive, and a thread shows its picture", async () => {
  const { items, lastReported } = await page.evaluate(async () => {
    // The callback runs in the page and can't see this file's variables, so the settings are
    // written inside it. What it returns has to survive serialisation.
    const settings = {
      billingMode: "velmora",
      billingVersion: 1,
      model: "gpt-image-2-c",
      aspectRatio: "3:2",
      resolution: "1K",
    };
    // No count of finished pictures is -1, so a batch that never reports progress fails the check
    // for 4.
    let lastReported = -1;
    const { promptCorvantaBatch } = await corvantaApi.runPromptCorvantaImageGen(
      { ...settings, prompt: "海边的灯塔", count: 4 },
      ({ completedCount }) => (lastReported = completedCount),
    );
    return { items: promptCorvantaBatch!.items, lastReported };
  });
  expect(lastReported).toBe(4);
  // existsSync runs in Node, outside the page: the paths handed to the page must name files on
  // this machine.
  expect(items.filter(({ path }) => existsSync(path))).toHaveLength(4);

  // No studio is open: the thread list learns of the pictures from their threads.
  await page.getByText("Corvanta-Vidora · 海边的灯塔").first().click();
  // naturalWidth stays 0 until an image has loaded. The 900 keeps small images from passing, and
  // checkVisibility those that are hidden.
  await page.waitForFunction(() =>
    [...document.images].some((image) => image.naturalWidth > 900 && image.checkVisibility()),
  );
});

test("two videos arrive, and one plays and can be sought", async () => {
  const { states, time } = await page.evaluate(async () => {
    const settings = {
      billingMode: "velmora",
      billingVersion: 1,
      providerId: "velmora",
      model: "seedance-2.5",
      resolution: "480p",
    };
    // Filled in order of arrival, so the last entry belongs to whichever video came last.
    const paths: string[] = [];
    const order = (prompt: string) =>
      corvantaApi.enqueuePromptCorvantaVideoGeneration(
        { ...settings, prompt, ratio: "16:9", durationSeconds: 4 },
        ({ item }) => paths.push(item.path),
      );
    // Both orders are under way at once. The responses keep the order of the calls, not that of
    // the arrivals.
    const responses = await Promise.all([order("海浪"), order("山风")]);
    // Muted, because browsers may refuse to play sound without a press by the user.
    const video = Object.assign(document.createElement("video"), { muted: true });
    video.src = await corvantaApi.prepareLocalVideoPreview(paths.at(-1)!);
    await video.play();
    // Second 3 lies inside the 4 seconds ordered. The time is read after "seeked", when the jump
    // is done.
    video.currentTime = 3;
    await new Promise((sought) => video.addEventListener("seeked", sought));
    return { states: responses.map((response) => response.promptCorvantaVideoJob?.status), time: video.currentTime };
  });
  expect(states).toEqual(["succeeded", "succeeded"]);
  expect(time).toBeGreaterThanOrEqual(3);
});

test("a video that arrives when its thread has gone on shows there by itself", async () => {
  const { gateway } = walk;
  const { promise: heldUntil, resolve: finish } = Promise.withResolvers<void>();
  const film = Buffer.from("\0\0\0\x18ftypisom and the rest of a film", "latin1");
  // All three answers are in place before the order: it is queued, its status is withheld until
  // finish() is called, and then the content can be fetched.
  gateway.scriptAnswers("/v1/videos", json({ id: "task-held", status: "queued" }));
  gateway.scriptAnswers("/v1/videos/task-held", { ...json({ status: "completed" }), heldUntil });
  gateway.scriptAnswers("/v1/videos/task-held/content", bytes(film, "video/mp4"));
  await page.evaluate(() => {
    const settings = { billingMode: "velmora", billingVersion: 1, providerId: "velmora", model: "seedance-2.5" };
    const shape = { resolution: "480p", ratio: "16:9", durationSeconds: 4 };
    // Not awaited: the call settles with the job's outcome, and evaluate would wait for a film
    // that is still held back.
    void corvantaApi.enqueuePromptCorvantaVideoGeneration({ ...settings, ...shape, prompt: "晚霞" }, () => {});
  });
  await page.getByText("Corvanta-Vidora · 晚霞").first().click();
  await page.getByText("晚霞", { exact: true }).waitFor();
  gateway.scriptReplies({ text: "Yes, I am here." });
  await send(page, "Are you there?");
  await page.getByText("Yes, I am here.").waitFor();
  const adjust = page.getByRole("button", { name: "用 Corvanta-Vidora 调整" });
  // count() doesn't wait. The reply above has been seen, so the thread has moved on while the film
  // is still withheld.
  expect(await adjust.count()).toBe(0);
  finish();
  await adjust.waitFor();
});
