import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import sharp from "sharp";
import { afterAll, beforeAll, expect, test } from "vitest";
import { cloudflareAccountMembers } from "../bridge/channels/publishing.ts";
import { beginWalk, openFolder, send, signIn, type Walk, workbenchOpens } from "./application.ts";

let walk: Walk;
let page: Page;
let folder: string;

const source = `<!DOCTYPE html>
<html><head><meta charset="utf-8"><link rel="stylesheet" crossorigin href="/assets/site.css"></head>
<body>
  <h1>
    旧标题
  </h1>
  <a href="other.html"><img src="assets/old.png" srcset="assets/old.png 1x" alt="封面"></a>
  <button>立即 购买</button>
  <script type="module" src="assets/site.js"></script>
</body></html>
`;

const script = `
const loads = (src) => new Promise((done) => Object.assign(new Image(), { src, onload: () => done(true), onerror: () => done(false) }));
const reads = (address) => fetch(address).then(({ ok }) => ok, () => false);
const attempt = (reach) => { try { return Boolean(reach()); } catch { return false; } };
localStorage.setItem("visits", "1");
addEventListener("keydown", (event) => event.preventDefault());
const reached = [
  await loads("assets/old.png"),
  await loads("../outside.png"),
  await reads("assets/old.png"),
  attempt(() => corvantaApi),
  attempt(() => parent.corvantaApi),
  await corvantaDesktop({ kind: "request", channel: "${cloudflareAccountMembers.cfGetConfig.channel}", args: [] }).then(({ failure }) => !failure, () => false),
];
document.body.append(Object.assign(document.createElement("output"), { textContent: reached.join() }));
`;

const picture = (width: number) => sharp({ create: { width, height: 80, channels: 3, background: "teal" } }).png();

beforeAll(async () => {
  walk = await beginWalk();
  folder = join(walk.dataFolder, "C# 网站");
  mkdirSync(join(folder, "assets"), { recursive: true });
  writeFileSync(join(folder, "assets/site.css"), "h1 { color: rgb(200, 0, 0) }");
  writeFileSync(join(folder, "assets/site.js"), script);
  await picture(100).toFile(join(folder, "assets/old.png"));
  await picture(160).toFile(join(walk.dataFolder, "outside.png"));
  ({ page } = await walk.start());
  await signIn(page);
  await workbenchOpens(page);
  await openFolder(page, folder);
});
afterAll(() => walk.end());

const preview = () => page.frameLocator("#html-studio-preview-frame iframe");

/** The driver's own click doesn't know that the frame is scaled. */
async function clickInPreview(target: Locator): Promise<void> {
  const frame = (await page.locator("#html-studio-preview-scale-box").boundingBox())!;
  const [x, y] = await target.evaluate((element) => {
    const { x, y, width, height } = element.getBoundingClientRect();
    return [(x + width / 2) / innerWidth, (y + height / 2) / innerHeight] as const;
  });
  await page.mouse.click(frame.x + x * frame.width, frame.y + y * frame.height);
  await target.and(preview().locator(":focus")).waitFor();
}

test("a page that the agent wrote opens with its files, and reaches neither the bridge nor anything outside", async () => {
  walk.gateway.scriptReplies(
    { toolCalls: [{ name: "write_file", input: { path: "index.html", content: source } }] },
    { text: "写好了。" },
  );
  await send(page, "写一个首页");
  await page.getByRole("button", { name: "允许一次" }).click();
  await page.locator("[data-artifact-edit]").click();

  expect(await preview().locator("output").innerText()).toBe("true,false,false,false,false,false");
  expect(
    await preview()
      .locator("h1")
      .evaluate((title) => getComputedStyle(title).color),
  ).toBe("rgb(200, 0, 0)");
});

test("only the changed texts and picture differ in the saved copy", async () => {
  await page.click("#html-studio-prepare");
  for (const [element, text] of [
    ["h1", "新 <标题>"],
    ["button", "马上 下单"],
  ] as const) {
    await clickInPreview(preview().locator(`${element} html-studio-text`));
    await page.keyboard.press("ControlOrMeta+A");
    await page.keyboard.type(text);
  }
  await clickInPreview(preview().getByAltText("封面"));
  await page.locator("#html-studio-context-replace").waitFor();
  const replacement = join(walk.dataFolder, "outside.png");
  await page.setInputFiles("#html-studio-image-picker", replacement);
  await expect
    .poll(() =>
      preview()
        .getByAltText("封面")
        .evaluate((shown: HTMLImageElement) => shown.naturalWidth),
    )
    .toBe(160);

  await page.click("#html-studio-save-edit");
  await page.getByText("桌面预览 · 已保存").waitFor();
  await preview().getByText("新 <标题>").waitFor();
  expect(readFileSync(join(folder, "index.html"), "utf8")).toBe(source);
  expect(readFileSync(join(folder, "index-edited.html"), "utf8")).toBe(
    source
      .replace("旧标题", "新 &lt;标题&gt;")
      .replace("立即 购买", "马上 下单")
      .replace(/<img src.*1x"/, `<img src="data:image/png;base64,${readFileSync(replacement, "base64")}" `),
  );
});
