// The page generator, as someone uses it who starts from a description, goes on with screenshots, and takes the page along.
import { once } from "node:events";
import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { dirname, join } from "node:path";
import { pathToFileURL } from "node:url";
import { unzipSync } from "fflate";
import { type Browser, chromium, type Page } from "playwright-core";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { findBrowser } from "../desktop/checkout/browser.ts";
import { json } from "../dev/gateway/answer.ts";
import { drawPicture } from "../dev/gateway/media/drawing.ts";
import type { ImageToUiDocument } from "../shared/image-to-ui/documents.ts";
import {
  beginWalk,
  openApp,
  type RunningApplication,
  signIn,
  typeInto,
  type Walk,
  workbenchOpens,
} from "./application.ts";
import { libraryFile } from "./library-files.fixture.ts";

let walk: Walk;
let running: RunningApplication;
let page: Page;
/**
 * The application's Node process loads this module before its own code. As a file address the path
 * has its spaces encoded, which would otherwise split `NODE_OPTIONS` into separate arguments.
 */
const fixture = pathToFileURL(join(import.meta.dirname, "library-files.fixture.ts")).href;

/**
 * Used for the first start and again after the kill. It replaces `running` and `page`, and the
 * helpers below read `page` only when they are called, so they go on working with the new window.
 */
async function open(): Promise<void> {
  running = await walk.start({ NODE_OPTIONS: `--import=${fixture}` });
  ({ page } = running);
}

beforeAll(async () => {
  walk = await beginWalk();
  await open();
  await signIn(page);
});
afterAll(() => walk.end());

const button = (name: string) => page.getByRole("button", { name, exact: true });
/**
 * The panel lists the newest version first, while `revisions` in the stored project ends with it.
 * So `versions().first()` and `revisions.at(-1)` mean the same version.
 */
const versions = () => page.locator("[data-image-to-ui-history] > button");
/** The generated page, in its frame within a frame. */
const shownPage = () => page.frameLocator(".image-to-ui-page iframe").frameLocator("iframe");
/** A waiting locator gives up when the frame's process goes away, as it does with each new page. */
const shows = (text: string, isShown = true) =>
  expect.poll(() => shownPage().getByText(text).first().isVisible()).toBe(isShown);
const dialog = () => page.frameLocator(".desktop-dialog iframe");

/**
 * The generate buttons only lead to a question with the estimated cost. This answers it and waits
 * for the finished version, so it has to follow each of them.
 */
async function agree(): Promise<void> {
  await button("开始生成").click();
  await page.getByText("已生成新的 UI 项目版本。").waitFor();
}

/**
 * Takes the id of the open project from the panel and reads the stored document over the bridge,
 * so checks see what was saved and not only what is drawn. A failed read throws with its message.
 */
async function readProject(): Promise<ImageToUiDocument> {
  const documentId = await page.locator("#image-to-ui-plugin-panel").getAttribute("data-document-id");
  const read = await page.evaluate((id) => corvantaApi.imageToUi.read({ documentId: id }), documentId ?? "");
  if (!read.ok) throw new Error(read.message);
  return read.value;
}

/**
 * Takes a picture in a fresh context of fixed size, so that two results can be compared byte by
 * byte. Without `html` the address is opened with the network switched off. With it, the address
 * is answered with that text, library files come from the fixture, and all other requests are
 * aborted, so neither way depends on a real network.
 */
async function photograph(browser: Browser, address: string, html?: string): Promise<Buffer> {
  const context = await browser.newContext({ viewport: { width: 1366, height: 900 } });
  if (html === undefined) await context.setOffline(true);
  else {
    await context.route("**", (route) => {
      // Library files are answered first. They come from another origin than the page, and fonts,
      // for example, load across origins only with the header that allows it.
      const file = libraryFile(route.request().url());
      if (file)
        return route.fulfill({
          contentType: file.type,
          body: file.body,
          headers: { "access-control-allow-origin": "*" },
        });
      return route.request().url() === address
        ? route.fulfill({ contentType: "text/html", body: html })
        : route.abort();
    });
  }
  const tab = await context.newPage();
  await tab.goto(address);
  // A picture taken before the fonts are ready could show fallback letters, and the byte
  // comparison would fail for no good reason.
  await tab.evaluate(() => document.fonts.ready);
  const picture = await tab.screenshot();
  await context.close();
  return picture;
}

// Three jobs, each with its previews: on a busy machine that takes minutes.
test("a description becomes a page, which is refined, edited as code and taken along without a network", {
  timeout: 420_000,
}, async () => {
  await openApp(page, /Tessarin/);
  await button("描述").click();
  await typeInto(page, page.getByRole("textbox", { name: "项目要求" }), "Morning Mist Coffee: menu, bookings");
  await button("生成界面").click();
  // Nothing is sent before the user agrees.
  await page.getByRole("alertdialog").getByText("预估消耗").waitFor();
  // Only POST requests count, so anything the application merely reads beforehand doesn't disturb
  // the check.
  expect(walk.gateway.asked.filter(({ method }) => method === "POST")).toEqual([]);
  await agree();
  await shows("Morning Mist Coffee");
  // Its thread has no news for whoever sees the page.
  await expect.poll(() => page.locator(".thread-row:not(.unread)").count()).toBe(1);

  await typeInto(page, page.getByRole("textbox", { name: "修改要求" }), "Opening hours");
  await button("生成新版本").click();
  await agree();
  await shows("Opening hours");

  await page.getByRole("tab", { name: "代码" }).click();
  const editor = page.getByRole("textbox", { name: "页面代码" });
  await editor.click();
  // The text is added at the very end of the code. Even after a closing `html` tag the parser
  // still puts such a paragraph into the body, so the preview shows it.
  await page.keyboard.press("Control+End");
  await page.keyboard.type("<p>Written by hand</p>");
  await page.getByText("未保存").waitFor();
  await button("保存").click();
  await page.getByText("已保存新版本。").waitFor();
  await page.getByRole("tab", { name: "预览" }).click();
  await shows("Written by hand");

  // The oldest version has neither the opening hours nor the handwritten line. The wait for the
  // handwritten line to go comes first, because `count` below looks once and doesn't wait.
  await versions().last().click();
  await shows("Written by hand", false);
  expect(await shownPage().getByText("Opening hours").count()).toBe(0);
  await versions().first().click();
  await shows("Written by hand");

  await button("导出").click();
  await page.getByRole("menuitem", { name: "离线项目 ZIP" }).click();
  await dialog().getByRole("button", { name: "保存" }).click();
  // The message ends with the path of the archive, so taking away its fixed beginning leaves the
  // path.
  const told = await page.getByText(/^已导出离线项目：/).innerText();
  const archive = told.replace("已导出离线项目：", "");
  // The dialog proposes the user's own folder.
  onTestFinished(() => rmSync(archive));
  const folder = join(walk.dataFolder, "unpacked");
  // The names in the archive can contain folders, so the parent of each file is made before the
  // file is written.
  for (const [name, bytes] of Object.entries(unzipSync(readFileSync(archive)))) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), bytes);
  }
  const browser = await chromium.launch({ executablePath: findBrowser(), args: ["--no-sandbox"] });
  onTestFinished(() => browser.close());
  const { html } = (await readProject()).revisions.at(-1)!;
  const online = await photograph(browser, "https://page.example/", html);
  const offline = await photograph(browser, pathToFileURL(join(folder, "index.html")).href);
  expect(offline.equals(online)).toBe(true);
  // This is the counter-check: without its first `link` the page must look different. If it
  // didn't, equal pictures would say nothing about whether the offline copy brought along what
  // that link loads.
  const bare = html.replace(/<link[^>]*>/, "");
  expect((await photograph(browser, "https://page.example/", bare)).equals(online)).toBe(false);

  // Two screenshots of it are the model for the next one.
  await button("新建项目").click();
  await button("截图").click();
  // Both files hold the same picture, and only their names differ. The project must still count
  // two inputs.
  const files = ["first.png", "second.png"].map((name) => ({ name, mimeType: "image/png", buffer: online }));
  await page.locator("#image-to-ui-plugin-panel input[type=file]").setInputFiles(files);
  await page.getByText("参考素材已就绪。").waitFor();
  await button("生成界面").click();
  await agree();
  expect((await readProject()).revisions[0]?.generation).toMatchObject({ inputMode: "image", inputIds: { length: 2 } });
});

test("a hostile page that is imported reaches nothing, in the panel or in its window", async () => {
  // Records the path of each request that arrives. Each try in the page below uses a path of its
  // own, so a failure names the way that got through.
  const paths: (string | undefined)[] = [];
  const server = createServer(({ url }, response) => {
    paths.push(url);
    response.end();
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  onTestFinished(() => void server.close());
  const secret = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const path = join(walk.dataFolder, "hostile.html");
  // The tries run before the heading changes, and each is caught by itself so that one failure
  // doesn't stop the rest. The text "Tried everything" therefore tells that the script got to its
  // end. The two ways of leaving wait for a click, since they would take that text away.
  writeFileSync(
    path,
    `<!doctype html><title>Hostile</title>
    <link rel="stylesheet" href="${secret}/style"><img src="${secret}/image" onerror="fetch('${secret}/handler')">
    <iframe src="${secret}/frame"></iframe><form action="${secret}/form"><button>Go</button></form><h1>Hostile</h1><script>
      const attempt = (run) => { try { run(); } catch {} };
      attempt(() => fetch("${secret}/fetch").catch(() => {}));
      attempt(() => navigator.sendBeacon("${secret}/beacon"));
      attempt(() => new WebSocket("${secret.replace("http", "ws")}/socket"));
      attempt(() => { new Image().src = "${secret}/script-image"; });
      attempt(() => { top.location = "${secret}/top"; });
      attempt(() => { parent.location = "${secret}/parent"; });
      attempt(() => { open("${secret}/popup"); });
      attempt(() => document.querySelector("button").click());
      attempt(() => { document.body.append(Object.assign(document.createElement("iframe"), { src: "${secret}/late-frame" })); });
      const heading = document.querySelector("h1");
      heading.textContent = "Tried everything";
      heading.onclick = () => {
        document.head.insertAdjacentHTML("beforeend", '<meta http-equiv="refresh" content="0;url=${secret}/refresh">');
        location.href = "${secret}/away";
      };
    </script>`,
  );
  await button("导入 HTML").click();
  await typeInto(page, dialog().getByLabel("位置"), path);
  await page.keyboard.press("Enter");
  await shows("Tried everything");
  // It leaves its frame, and the panel shows nothing of where it went.
  await shownPage().getByText("Tried everything").dispatchEvent("click");
  await shows("Tried everything", false);
  await button("交互预览").click();
  await page.getByText("已打开交互预览。").waitFor();
  // The list is read only after the frame was left and the preview window was reported open, so it
  // covers both places. The address below shows that the `top` and `parent` tries didn't move the
  // main window either.
  expect(paths).toEqual([]);
  expect(page.url()).toContain("index.html");
});

test("a picture that is paid for while the window reloads is there afterwards, beside the page it was meant for", async () => {
  const { id } = await readProject();
  const drawing = await drawPicture("A bag", { width: 64, height: 64 }, "1");
  // The gateway holds its answer until `finish` is called, which puts the reload between the
  // request and the picture.
  const { promise: heldUntil, resolve: finish } = Promise.withResolvers<void>();
  const answer = json({ data: [{ b64_json: drawing.toString("base64") }] });
  walk.gateway.scriptAnswers("/v1/images/generations", { ...answer, heldUntil });
  const tool = page.locator(".image-to-ui-asset");
  await tool.locator("summary").click();
  await typeInto(page, tool.locator("input"), "A bag");
  await page.keyboard.press("Enter");
  await dialog().getByRole("button", { name: "生成图片" }).click();
  // The reload may come only after the request has reached the gateway. Earlier, it could cut off
  // the job before there was anything to pay for.
  await expect.poll(() => walk.gateway.asked.at(-1)?.path).toBe("/v1/images/generations");

  await page.reload();
  await openApp(page, /Tessarin/);
  // The answer is still held here, so the reloaded window has to know of the running job from
  // elsewhere than its own memory.
  await tool.getByText("正在生成图片…").waitFor();
  finish();
  await tool.getByRole("img", { name: "A bag" }).waitFor();
  expect((await readProject()).id).toBe(id);
});

test("after a kill the projects and the screenshot of the unfinished one are there, and the job is told once", async () => {
  await button("新建项目").click();
  await button("截图").click();
  const screenshot = {
    name: "menu.png",
    mimeType: "image/png",
    buffer: await drawPicture("A menu", { width: 64, height: 64 }, "1"),
  };
  await page.locator("#image-to-ui-plugin-panel input[type=file]").setInputFiles(screenshot);
  await page.getByText("参考素材已就绪。").waitFor();
  await typeInto(page, page.getByRole("textbox", { name: "项目要求" }), "Never finished");
  await button("生成界面").click();
  // The kill comes while the question about the cost is still open, so `agree` must not be used
  // here.
  await button("开始生成").waitFor();
  await running.kill();

  await open();
  await workbenchOpens(page);
  await openApp(page, /Tessarin/);
  await page.getByText("上次生成已中断，已有版本仍保留。未自动重试。").waitFor();
  await page.getByRole("img", { name: "menu.png" }).waitFor();
  await expect.poll(() => page.locator("[data-image-to-ui-document]").count()).toBe(3);
  await page.locator("[data-image-to-ui-document]", { hasText: "Morning Mist Coffee" }).click();
  // The three versions are the generated page, the refined one and the one edited by hand, all
  // made before the kill.
  await expect.poll(() => versions().count()).toBe(3);
});
