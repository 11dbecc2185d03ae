/*
 * Takes pictures through the panels of the apps hub to a downloaded file, then examines the files
 * themselves: pixels with sharp, GIF timing with ffprobe, which must be installed. All tests share
 * one page and depend on their order. The second goes on with the sheet and the slice of the
 * first, and the last looks for pictures that the first and third generated, after the reload in
 * the fourth.
 */
import { execFileSync } from "node:child_process";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Download, Page } from "playwright-core";
import sharp from "sharp";
import { afterAll, beforeAll, expect, test } from "vitest";
import { beginWalk, openApp, signIn, typeInto, type Walk, workbenchOpens } from "./application.ts";

let walk: Walk;
let page: Page;

beforeAll(async () => {
  walk = await beginWalk();
  ({ page } = await walk.start());
  await signIn(page);
  await workbenchOpens(page);
});
afterAll(() => walk.end());

/**
 * Waits for an element that contains the text, for up to 60 seconds instead of the page's usual
 * 30, because generating takes its time.
 */
const textIs = (selector: string, text: string | RegExp) =>
  page.locator(selector).filter({ hasText: text }).waitFor({ timeout: 60_000 });

/** Presses what starts a download, and returns the file. */
async function download(press: () => Promise<void>): Promise<{ name: string; path: string }> {
  // The wait is set up before the press, so a download that starts at once isn't missed.
  const [started] = await Promise.all([page.waitForEvent("download"), press()]);
  const name = started.suggestedFilename();
  // The file lies in the walk's data folder and goes away with it. A second download of the same
  // name replaces the first.
  const path = join(walk.dataFolder, name);
  await started.saveAs(path);
  return { name, path };
}

/**
 * Both points are fractions of the canvas: 0.25 on one that is 200 pixels wide and begins at 100
 * is 150. The move goes in four steps, so the page sees the pointer on its way. The canvas must be
 * visible, or it has no box.
 */
async function dragOn(canvas: string, from: [number, number], to: [number, number]): Promise<void> {
  const { x, y, width, height } = (await page.locator(canvas).boundingBox())!;
  await page.mouse.move(x + from[0] * width, y + from[1] * height);
  await page.mouse.down();
  await page.mouse.move(x + to[0] * width, y + to[1] * height, { steps: 4 });
  await page.mouse.up();
}

/**
 * The reload must bring up a question. Going back leaves the page as it was, and the test can
 * carry on in it.
 */
async function reloadAsks(): Promise<void> {
  await page.keyboard.press("ControlOrMeta+R");
  await page.getByRole("dialog").getByRole("button", { name: "返回" }).click();
}

test("a sheet of game assets is generated, cut up, freed of its background, laid out and downloaded", async () => {
  await openApp(page, /Game-UI/);
  await page.selectOption("#game-ui-template", "game-landscape");
  await typeInto(page, "#game-ui-prompt", "魔法商店的按钮");
  await page.click("#game-ui-generate");
  await textIs("#game-ui-status", "完成。");
  await page.locator(".result-frame").hover();
  await page.getByRole("button", { name: "切图", exact: true }).click();
  await textIs("#game-ui-slicer-hint", "拖拽空白处新建框");

  // The badge with the star: the sheet is square, and lies in the middle of the wider canvas.
  const [left, top, right, bottom] = [0.26, 0.72, 0.37, 0.95];
  await dragOn("#game-ui-slicer-canvas", [left, top], [right, bottom]);
  await reloadAsks();
  await page.click("#game-ui-slicer-export-all");
  await page.getByRole("button", { name: "生成透明版" }).click();
  await textIs("#game-ui-status", "已生成透明版：slice-1");
  await page.getByRole("tab", { name: "透明" }).click();
  await page.click("#game-ui-slicer-import-workbench");
  await textIs("#game-ui-status", "已导入 1 个资产到工作台。");

  const { name, path } = await download(() => page.click("#game-ui-workbench-download-all"));
  const { data, info } = await sharp(path).raw().toBuffer({ resolveWithObject: true });
  // Takes fractions below 1 and reads the fourth of a pixel's four bytes. In a picture of 100 by
  // 80, the point (0.5, 0.5) is row 40, column 50, so byte (40 * 100 + 50) * 4 + 3 = 16203.
  const alphaAt = (x: number, y: number) =>
    data[(Math.floor(y * info.height) * info.width + Math.floor(x * info.width)) * 4 + 3];
  // The corner has lost its background, and the badge in the middle is still opaque.
  expect([name, alphaAt(0, 0), alphaAt(0.5, 0.5)]).toEqual(["slice-1-transparent.png", 0, 255]);

  // The item is selected, but its board is out of sight.
  await page.click("#game-ui-workbench-canvas", { position: { x: 60, y: 60 } });
  await page.click("#game-ui-workbench-back");
  // Delete must not reach the item while another view is shown; the download below still has to
  // deliver it.
  await page.keyboard.press("Delete");
  await page.getByRole("button", { name: "工作台", exact: true }).click();
  await expect(download(() => page.click("#game-ui-workbench-download-all"))).resolves.toMatchObject({ name });

  await reloadAsks();
});

test("of many ticked assets every one reaches the downloads", async () => {
  await page.click("#game-ui-workbench-back");
  await page.locator(".result-frame").hover();
  await page.getByRole("button", { name: "切图", exact: true }).click();
  await textIs("#game-ui-slicer-hint", "拖拽空白处新建框");
  await dragOn("#game-ui-slicer-canvas", [0.3, 0.1], [0.4, 0.3]);
  // Each time the box is cut out once more.
  for (let time = 0; time < 12; time++) await page.click("#game-ui-slicer-export-all");
  // The slice from the first test and the twelve cut here make 13.
  await textIs("#game-ui-slicer-hint", /13/);
  const files = new Set<string>();
  // A set of addresses counts a file once even if it is delivered twice, so 13 means 13 different
  // files.
  const count = (file: Download) => files.add(file.url());
  page.on("download", count);
  await page.getByRole("tab", { name: /^原始/ }).click();
  await page.click("#game-ui-asset-download-selected");
  await expect.poll(() => files.size, { timeout: 20_000 }).toBe(13);
  page.off("download", count);
});

test("a character runs, and the loop is a GIF with the right frames, delays and transparency", async () => {
  await page.getByRole("button", { name: "精灵动画" }).click();
  const character = join(walk.dataFolder, "character.png");
  writeFileSync(
    character,
    await sharp({ create: { width: 64, height: 64, channels: 3, background: "teal" } })
      .png()
      .toBuffer(),
  );
  await page.setInputFiles("#sprite-animate-source-file", character);
  // Forcing skips Playwright's check that the checkbox itself is visible and uncovered.
  await page.locator("[data-sprite-action=run]").check({ force: true });
  await page.click("#sprite-animate-generate");
  await textIs("#sprite-animate-status", "已生成 1 张精灵图。");
  await textIs("#sprite-animate-preview-title", "run.png");

  // A sheet of one's own: each frame has a square on a transparent ground.
  const frame = await sharp({ create: { width: 20, height: 20, channels: 4, background: "crimson" } })
    .png()
    .toBuffer();
  // Four rows of four cells, 50 pixels apart. Number 6 falls in column 2 of row 1, counted from 0,
  // so its square starts at left 110 and top 60.
  const places = Array.from({ length: 16 }, (_, at) => ({
    input: frame,
    left: 10 + 50 * (at % 4),
    top: 10 + 50 * (at >> 2),
  }));
  const sheet = join(walk.dataFolder, "own sheet.png");
  // 203 doesn't divide by 4; the frames must still come out 50 wide, with the three spare pixels
  // dropped.
  const ground = { width: 203, height: 200, channels: 4, background: "#0000" } as const;
  await sharp({ create: ground }).composite(places).png().toFile(sheet);
  // A DataTransfer can only be made inside the page, and the bytes travel there as a plain array
  // of numbers. The handle lets the drop event below carry the object.
  const dropped = await page.evaluateHandle(
    (bytes) => {
      const data = new DataTransfer();
      data.items.add(new File([Uint8Array.from(bytes)], "own sheet.png", { type: "image/png" }));
      return data;
    },
    [...readFileSync(sheet)],
  );
  await page.dispatchEvent("#sprite-animate-preview", "drop", { dataTransfer: dropped });
  await textIs("#sprite-animate-status", "已载入预览：own sheet.png。");
  await page.selectOption("#sprite-animate-background", "transparent");
  // Switches off the first three of the 16 frames, which leaves 13.
  for (const number of [1, 2, 3])
    await page
      .locator("#sprite-animate-frame-mask button")
      .nth(number - 1)
      .click();

  const strip = await download(() => page.click("#sprite-animate-download-strip"));
  // The strip puts the 13 remaining frames side by side, 650 pixels in all.
  expect([strip.name, (await sharp(strip.path).metadata()).width]).toEqual(["own sheet-strip.png", 13 * 50]);
  const gif = await download(() => page.click("#sprite-animate-download-gif"));
  const entries = "stream=width,height:packet=duration_time";
  const probed = JSON.parse(
    execFileSync("ffprobe", ["-v", "error", "-of", "json", "-show_entries", entries, gif.path], { encoding: "utf8" }),
  );
  expect(probed.streams).toMatchObject([{ width: 50, height: 50 }]);
  const durations = probed.packets.map(({ duration_time }: { duration_time: string }) => Number(duration_time));
  // GIF delays are whole hundredths of a second. An even 0.125 can't be written, so 0.13 and 0.12
  // take turns and the loop keeps its speed on average.
  expect(durations.slice(0, 4)).toEqual([0.13, 0.12, 0.13, 0.12]);
  // Pages count from 0, so this is the sixth frame; ensureAlpha makes sure of four bytes a pixel
  // for the offsets below.
  const pixels = await sharp(gif.path, { page: 5 }).ensureAlpha().raw().toBuffer();
  // The first pixel lies on the transparent ground. The second, at row 20 and column 20, lies
  // inside the square, which covers 10 to 29, and has the red, green and blue of crimson.
  expect([...pixels.subarray(0, 4), ...pixels.subarray(4 * (50 * 20 + 20)).subarray(0, 4)]).toEqual([
    ...[0, 0, 0, 0],
    ...[220, 20, 60, 255],
  ]);
});

test("a picture becomes a model over a reload, turns under the pointer and is saved under the picture's name", async () => {
  await openApp(page, /Voxelle/);
  await page.setInputFiles("#voxelle-file", {
    name: "a.star.png",
    mimeType: "image/png",
    buffer: await sharp({ create: { width: 120, height: 120, channels: 3, background: "white" } })
      .composite([
        {
          input: await sharp({ create: { width: 40, height: 90, channels: 3, background: "orange" } })
            .png()
            .toBuffer(),
        },
      ])
      .png()
      .toBuffer(),
  });
  await page.click("#voxelle-generate");
  await textIs("#voxelle-progress-title", "生成 3D 模型");
  // The reload comes while the model is still being made; the work has to carry on and be found
  // again in the reopened panel.
  await page.reload();
  await workbenchOpens(page);
  await openApp(page, /Voxelle/);
  await page.getByRole("button", { name: "开始预览" }).click({ timeout: 60_000 });
  await textIs("#voxelle-status", "预览已就绪。");

  const look = () => page.locator(".splat-viewer").screenshot();
  const coloursOf = async () => (await sharp(await look()).stats()).channels.map(({ stdev }) => stdev);
  // An evenly coloured view has a deviation of 0 in each channel, so a value above 20 in one of
  // them means that something is drawn.
  await expect.poll(async () => Math.max(...(await coloursOf())), { timeout: 60_000 }).toBeGreaterThan(20);
  let before = await look();
  // The splats are sorted for a while after the first frame.
  const isStill = async () => {
    // Each call compares a new picture with the one before and keeps the new one. When the polling
    // ends, before holds the resting view against which the drag is judged.
    const last = before;
    before = await look();
    return before.equals(last);
  };
  await expect.poll(isStill, { timeout: 60_000 }).toBe(true);
  await dragOn(".splat-viewer", [0.5, 0.5], [0.7, 0.5]);
  await expect.poll(async () => (await look()).equals(before), { timeout: 60_000 }).toBe(false);

  const model = await download(() => page.click("#voxelle-download"));
  // Only the last ending of a.star.png is exchanged, and a PLY file begins with the letters ply.
  expect([model.name, readFileSync(model.path).subarray(0, 3).toString()]).toEqual(["a.star.ply", "ply"]);
});

test("the paid pictures of the panels are shown again after the reload", async () => {
  await openApp(page, /Game-UI/);
  // Nothing is generated in this test, so the pictures must come from what was kept over the
  // reload.
  await page.locator("#game-ui-gallery img").waitFor();
  await page.getByRole("button", { name: "精灵动画" }).click();
  await textIs("#sprite-animate-preview-title", "run.png");
});
