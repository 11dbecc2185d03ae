/*
 * Drives the clip panel from a prompt to a rendered film and checks the film, the files in the
 * workspace and what the model was told. The tests share one application and build on each other:
 * the restart test, for instance, expects a film that was made before it. Styles are chosen in the
 * panel, the request is sent from the composer, and the player in the thread shows the result.
 * Workspaces are opened through a symbolic link, while their files are checked under the real
 * path.
 */
import { execFileSync } from "node:child_process";
import { copyFileSync, mkdirSync, readdirSync, readFileSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import sharp from "sharp";
import { afterAll, beforeAll, expect, test } from "vitest";
import { longChat } from "../dev/video/selection.fixture.ts";
import {
  beginWalk,
  openFolder,
  type RunningApplication,
  send,
  signIn,
  typeInto,
  type Walk,
  workbenchOpens,
} from "./application.ts";

/** A render on a busy machine, with the runtime packed first. */
const RENDER_MS = 600_000;

let walk: Walk;
/**
 * The restart test replaces both this and the page, so helpers must read them when called and not
 * keep a copy.
 */
let application: RunningApplication;
let page: Page;
let picture: string;

beforeAll(async () => {
  walk = await beginWalk();
  picture = join(walk.dataFolder, "team.png");
  // Pure magenta is the colour that showsPicture looks for in the finished film.
  await sharp({ create: { width: 320, height: 240, channels: 3, background: "#ff00ff" } }).toFile(picture);
  mkdirSync(join(walk.dataFolder, "cloud"));
  // Has to exist before openLinkedFolder is called, as each workspace is reached through this
  // link.
  symlinkSync(join(walk.dataFolder, "cloud"), join(walk.dataFolder, "linked"));
  application = await walk.start();
  page = application.page;
  await signIn(page);
  await workbenchOpens(page);
});
afterAll(() => walk.end());

/**
 * These are functions, not fixed locators, because a locator stays bound to the page it was made
 * from and would point to a closed one after the restart.
 */
const panel = () => page.locator("#video-corvanta-plugin-panel");
const button = (name: string) => panel().getByRole("button", { name, exact: true });
const player = () => page.locator(".artifact-media-card video");

/** Returns the folder's real path. */
async function openLinkedFolder(name: string): Promise<string> {
  await openFolder(page, join(walk.dataFolder, "linked", name));
  return join(walk.dataFolder, "cloud", name);
}

/**
 * Expects the panel at its recommendations and leaves it at the step where texts and pictures are
 * edited.
 */
async function chooseStyle(key: string): Promise<void> {
  await panel().getByText("为你推荐").waitFor();
  await typeInto(page, panel().getByLabel("搜索镜头"), key);
  await page.keyboard.press("Enter");
  await button("选择").last().click();
  await button("下一步：调整内容").click();
}

/** Without a scene, the practice partner passes on the style's own. */
async function generateAndSend({ keepsSamples = false, compositionSource = "" } = {}): Promise<void> {
  // The button waits for the runtime, which the first use packs.
  await button("生成视频").click({ timeout: RENDER_MS });
  // The panel asks this when sample content is left in place. A caller that fills in everything
  // leaves the option off, and an unexpected question then makes the wait below fail.
  if (keepsSamples) await button("照样生成").click();
  // Enter goes to whatever has the focus, so the composer must hold both the focus and the request
  // before the key is pressed.
  await page.locator("#composer-input:focus", { hasText: "样式生成动画" }).waitFor();
  // The scripted reply has to be queued before Enter, which sets off the model request that it
  // answers.
  if (compositionSource)
    walk.gateway.scriptReplies({ toolCalls: [{ name: "video_corvanta_render", input: { compositionSource } }] });
  await page.keyboard.press("Enter");
}

/** Returns the size and length of what the thread's player shows, once it has played a moment. */
async function play(): Promise<number[]> {
  await player().waitFor({ timeout: RENDER_MS });
  return player().evaluate(async (video: HTMLVideoElement) => {
    // Browsers may refuse to start a video with sound without a user's gesture; a muted one may
    // play.
    video.muted = true;
    await video.play();
    await new Promise((advanced) => video.addEventListener("timeupdate", advanced));
    // The length is counted in frames at 30 a second: a clip of 4 seconds gives 120.
    return [video.videoWidth, video.videoHeight, Math.round(video.duration * 30)];
  });
}

/** What the model was told of the last confirmed video. */
function promptOfRender(): string {
  // Looks at the latest request, which carries the earlier turns too. Turns that are not messages
  // add an empty list and so drop out, and the search from the end finds the newest render prompt.
  const prompts = walk.gateway.modelRequests
    .at(-1)!
    .turns.flatMap((turn) => (turn.kind === "message" ? turn.text : []));
  return prompts.findLast((text) => text.startsWith("/clip-corvanta\nrender"))!;
}

function renderFolderIn(workspace: string): string {
  const folders = readdirSync(workspace).filter((name) => name.startsWith("corvanta-video-"));
  // Expects a single render in the workspace, so each test that renders needs a folder of its own.
  expect(folders).toHaveLength(1);
  return join(workspace, folders[0]!);
}

/** True if the film's last second shows the test picture's colour. */
function showsPicture(folder: string): boolean {
  // The seek counts from the end of the input and must stand before -i. Scaling to 480x270 gives
  // 480 * 270 * 3 = 388,800 bytes, which stays below the 1 MiB that execFileSync takes by default;
  // a full 1920x1080 frame would be over 6 million.
  const frame = ["-sseof", "-0.5", "-i", join(folder, "video.mp4"), "-frames:v", "1", "-s", "480x270"];
  const pixels = execFileSync("ffmpeg", ["-v", "error", ...frame, "-f", "rawvideo", "-pix_fmt", "rgb24", "-"]);
  // Each pixel is three bytes, so only indexes divisible by 3 start one. The limits leave room for
  // lossy coding: 240, 20, 240 still counts as the magenta 255, 0, 255. One such pixel is enough.
  return pixels.some((red, at) => at % 3 === 0 && red > 220 && pixels[at + 1]! < 50 && pixels[at + 2]! > 220);
}

test("a style is chosen and filled in, and its video plays in the thread", { timeout: RENDER_MS }, async () => {
  const workspace = await openLinkedFolder("C# 演示");
  await page.locator("#welcome-project-picker").getByText("C# 演示").waitFor();
  await send(page, "/clip-corvanta 介绍我们的新团队");
  await chooseStyle("mosaic-reframe");

  await typeInto(page, panel().locator(".reelmark-editors input").first(), "欢迎新同事");
  await button("替换").first().click();
  const dialog = page.frameLocator(".desktop-dialog iframe");
  await typeInto(page, dialog.getByLabel("位置"), picture);
  await page.keyboard.press("Enter");
  await panel().getByText("team.png").waitFor();
  await generateAndSend();

  await page.getByText(/\d+%/).first().waitFor({ timeout: RENDER_MS });
  // A clip that begins on bare ground would look like an empty frame.
  await player().waitFor({ timeout: RENDER_MS });
  // Must come before play(), as it shows that the clip runs without being started by the test.
  await expect.poll(() => player().evaluate((video: HTMLVideoElement) => video.currentTime)).toBeGreaterThan(1);
  expect(await play()).toEqual([1920, 1080, 120]);
  const folder = renderFolderIn(workspace);
  expect(readdirSync(folder)).toEqual(expect.arrayContaining(["preview", "project", "video.mp4"]));
  expect(showsPicture(folder)).toBe(true);
  const project = readdirSync(join(folder, "project"), { recursive: true, encoding: "utf8" });
  // The search is recursive, so the file is found at whatever depth the project keeps it.
  expect(readFileSync(join(folder, "project", project.find((name) => name.endsWith("props.json"))!), "utf8")).toContain(
    "欢迎新同事",
  );
});

test("a logo and a wish in words give an invented company's clip at the first try, and a second one begins with it", {
  timeout: RENDER_MS,
}, async () => {
  const workspace = await openLinkedFolder("木禾咖啡");
  // The player of the previous thread must be gone, or play() could be satisfied by the old film.
  await player().waitFor({ state: "detached" });
  // The logo must be in the workspace before the prompt names it with @.
  copyFileSync(picture, join(workspace, "muhe-logo.png"));
  await send(page, "/clip-corvanta 用 @muhe-logo.png 给木禾咖啡的新品桂花冷萃做一个片头，竖屏");
  await panel().getByText("1 个素材").waitFor();
  await panel()
    .getByText(/做不到：竖屏。/)
    .waitFor();
  await chooseStyle("logo-shrink-wordmark-lockup");
  await panel().locator(".reelmark-editors").getByText("muhe-logo.png").waitFor();
  await generateAndSend();

  await play();
  const folder = renderFolderIn(workspace);
  expect(showsPicture(folder)).toBe(true);
  const texts = readFileSync(join(folder, "project", "props.json"), "utf8");
  // A dot does not match a line break, so both names must stand on one line, the company before
  // the product.
  expect(texts).toMatch(/木禾咖啡.*桂花冷萃/);
  expect(texts).not.toMatch(/Northwind|北风工坊|让好想法发生/);
  expect(promptOfRender()).not.toContain("Sample texts");

  await send(page, "/clip-corvanta");
  // The first Enter took the skill from the list.
  await page.keyboard.press("Enter");
  const editors = panel().locator(".reelmark-editors input.input");
  await editors.first().waitFor();
  // The texts come from the clip made just before, since this second command carries no wish of
  // its own.
  expect([await editors.first().inputValue(), await editors.nth(1).inputValue()]).toEqual(["木禾咖啡", "桂花冷萃"]);
  await panel().locator(".reelmark-editors").getByText("muhe-logo.png").waitFor();
});

test("the video is still there after a restart", async () => {
  await application.quit();
  application = await walk.start();
  page = application.page;
  await workbenchOpens(page);
  // Size and length must match the film from before the restart, and play() also proves that its
  // file can still be loaded.
  expect(await play()).toEqual([1920, 1080, 120]);
});

// What a long chat can break ends where the drawing begins, so its scene fails there and saves a second render.
test("a long chat with paths, a pasted picture and a PDF gets its render, and a failing scene a sentence", {
  timeout: RENDER_MS,
}, async () => {
  const workspace = await openLinkedFolder("C# 长对话");
  await player().waitFor({ state: "detached" });
  await holdLongChat();

  await paste([
    { name: "image.png", type: "image/png", bytes: [...readFileSync(picture)] },
    { name: "brief.pdf", type: "application/pdf", bytes: [...Buffer.from("%PDF-1.4\n%%EOF\n")] },
  ]);
  await page.getByText("brief.pdf").waitFor();
  await send(page, "/clip-corvanta 按 /Users/lin/素材/方案.md 做一支团队短片");
  await panel().getByText("2 个素材").waitFor();
  await chooseStyle("mosaic-reframe");
  // Here clipCustomization.no is undefined, so reading a property of it throws when the scene is
  // drawn, not when its source is read.
  await generateAndSend({
    keepsSamples: true,
    compositionSource: "export const Scene = ({ clipCustomization }) => clipCustomization.no.such;",
  });

  await page.locator(".block-callout", { hasText: "场景在绘制时出错" }).waitFor({ timeout: RENDER_MS });
  // A failed render must leave nothing behind in the workspace.
  expect(readdirSync(workspace)).toEqual([]);
  const confirmed = promptOfRender();
  expect(confirmed).toContain("asset-001-image");
  expect(confirmed).toContain("Objective: 按 方案.md 做一支团队短片");
  // The path typed by the user is cut down to its file name, and the PDF is not mentioned, though
  // the panel counted it among its two files.
  expect(confirmed).not.toMatch(/\/Users\/|C:\\|brief\.pdf/);
});

test("from the hub, a selection waits in the composer of a new thread, and nothing is sent", {
  timeout: RENDER_MS,
}, async () => {
  await page.click("#sidebar-skills-apps-button");
  await page.getByRole("tab", { name: "技能" }).click();
  await page
    .locator("#capability-hub")
    .getByRole("button", { name: /Zede Razezu/ })
    .first()
    .click();
  await typeInto(page, panel().getByLabel("这支视频要做什么"), "展示今年的营收增长");
  await button("推荐镜头").click();
  await chooseStyle("avatar-grid-radial-build-colorize");
  await button("生成视频").click({ timeout: RENDER_MS });
  await page.locator("#composer-input:focus", { hasText: "目标：展示今年的营收增长" }).waitFor();
  // No player may exist, as the request is still waiting in the composer.
  expect(await player().count()).toBe(0);
});

/** The first prompt is typed; the other 99 go the same way into the host, without the keys. */
async function holdLongChat(): Promise<void> {
  const texts = longChat();
  // Prompts stand at even positions and their replies at odd ones, so texts[1] answers texts[0].
  // All replies are queued before the first prompt goes out, and must be used up in that order.
  const [first, ...prompts] = texts.filter((_, index) => index % 2 === 0);
  walk.gateway.scriptReplies(...texts.filter((_, index) => index % 2 === 1).map((text) => ({ text })));
  await send(page, first!);
  await page.getByText(texts[1]!).waitFor();
  // The function runs in the page and cannot see this scope, so the prompts are handed over as an
  // argument.
  const messageCount = await page.evaluate(async (prompts) => {
    const sessionId = (await corvantaApi.getBootstrapData()).starterSession!.id;
    const said = async () =>
      (await corvantaApi.getSession(sessionId))!.messages.filter(({ role }) => role !== "system");
    for (const [index, prompt] of prompts.entries()) {
      await corvantaApi.enqueuePrompt({ sessionId, mutationId: crypto.randomUUID(), prompt, attachments: [] });
      // Each prompt waits for the previous exchange, which keeps prompts and replies paired. The
      // typed exchange has already made 2 messages, so index 0 waits for 2 * (0 + 2) = 4 and index
      // 98 for 200.
      while ((await said()).length < 2 * (index + 2)) await new Promise((next) => setTimeout(next, 20));
    }
    return (await said()).length;
  }, prompts);
  expect(messageCount).toBeGreaterThanOrEqual(200);
}

async function paste(files: { name: string; type: string; bytes: number[] }[]): Promise<void> {
  // Files cannot be passed into the page, so their bytes travel as plain numbers and become File
  // objects there.
  await page.locator("#composer-input").evaluate((composer, files) => {
    const clipboardData = new DataTransfer();
    for (const { name, type, bytes } of files)
      clipboardData.items.add(new File([new Uint8Array(bytes)], name, { type }));
    // The event bubbles and can be cancelled like a real paste, so handlers further up see it and
    // can prevent the default.
    composer.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
  }, files);
}
