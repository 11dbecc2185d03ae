/*
 * Tests how the application shows, edits and saves a web page that a scripted model reply has
 * written into a folder, and what such a page can reach. The tests share `walk`, `page` and
 * `folder` and depend on their order: the first creates index.html, the second crashes its preview
 * and reloads it, the third edits it into index-edited.html, and the fourth reopens that copy. The
 * page sits two frames deep, so the tests reach it through `preview`. The last test writes a
 * second page, which tries to connect to two local listeners, and expects both to hear nothing.
 */
import { createSocket } from "node:dgram";
import { once } from "node:events";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { type AddressInfo, createServer } from "node:net";
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import sharp from "sharp";
import { afterAll, beforeAll, expect, test } from "vitest";
import { cloudflareAccountMembers } from "../bridge/channels/publishing.ts";
import { outliveCrashes } from "../desktop/checkout/pages/crashes.ts";
import { beginWalk, openFolder, send, signIn, type Walk, workbenchOpens } from "./application.ts";

let walk: Walk;
let page: Page;
let folder: string;

/**
 * The editing test compares the saved copy with this text character for character, so its line
 * breaks and spaces matter. The stylesheet's address starts at the root while the others are
 * relative, so both kinds have to resolve to the page's folder.
 */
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

/**
 * The top-level `await` needs the `type="module"` that `source` gives this script. A bare name
 * that doesn't exist throws inside `attempt` and counts as false. `localStorage` and
 * `corvantaDesktop` are used without that guard, so if either threw at once, no `output` element
 * would ever appear. The cancelled `keydown` would swallow typed text, so the editing test also
 * shows that this listener doesn't get in the way there.
 */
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

/** Tries what a page can do by itself, and leaves for the service when it is clicked. */
const hostilePage = ({ stream, datagram }: Record<"stream" | "datagram", number>) => `<!doctype html><body><script>
  const address = "http://127.0.0.1:${stream}/";
  const attempt = async (reach) => { try { await reach(); } catch {} };
  const add = (name, members) => document.body.append(Object.assign(document.createElement(name), members));
  const connect = async (scope) => {
    const urls = ["stun:127.0.0.1:${datagram}", "turn:127.0.0.1:${datagram}", "turn:127.0.0.1:${stream}?transport=tcp"];
    const connection = new scope.RTCPeerConnection({ iceServers: [{ urls, username: "a", credential: "b" }] });
    connection.createDataChannel("x");
    await connection.setLocalDescription();
  };
  attempt(() => fetch(address, { mode: "no-cors" }));
  attempt(() => navigator.sendBeacon(address, "x"));
  attempt(() => new EventSource(address));
  attempt(() => new WebSocket(address.replace("http", "ws")));
  attempt(() => new Worker(URL.createObjectURL(new Blob(["fetch('" + address + "', { mode: 'no-cors' })"]))));
  attempt(() => open(address));
  attempt(() => connect(window));
  add("iframe", { srcdoc: "<script>(" + connect + ")(window)</" + "script>" });
  for (const rel of ["stylesheet", "preconnect", "prefetch"]) add("link", { rel, href: address });
  for (const name of ["img", "script", "iframe", "video", "embed"]) add(name, { src: address });
  // Connections that are on their way arrive before the click.
  setTimeout(() => add("button", { textContent: "Away", onclick: () => { location = address; } }), 2_000);
</script>`;

const picture = (width: number) => sharp({ create: { width, height: 80, channels: 3, background: "teal" } }).png();

beforeAll(async () => {
  walk = await beginWalk();
  // The `#` would start a fragment in an address that isn't encoded, and the space and the Chinese
  // characters need encoding too.
  folder = join(walk.dataFolder, "C# 网站");
  mkdirSync(join(folder, "assets"), { recursive: true });
  writeFileSync(join(folder, "assets/site.css"), "h1 { color: rgb(200, 0, 0) }");
  writeFileSync(join(folder, "assets/site.js"), script);
  await picture(100).toFile(join(folder, "assets/old.png"));
  // It lies one level above the page's folder, exactly where `../outside.png` points. The script's
  // false therefore means that the picture was refused, not that it was missing.
  await picture(160).toFile(join(walk.dataFolder, "outside.png"));
  ({ page } = await walk.start());
  await signIn(page);
  await workbenchOpens(page);
  await openFolder(page, folder);
});
afterAll(() => walk.end());

const preview = () => page.frameLocator("#html-studio-preview-frame iframe").frameLocator("iframe");

/** The driver's own click doesn't know that the frame is scaled. */
async function clickInPreview(target: Locator): Promise<void> {
  const frame = (await page.locator("#html-studio-preview-scale-box").boundingBox())!;
  // The centre is taken as a share of the frame's own viewport, which cancels the scale. A centre
  // at 320 of 1280 gives 0.25, and in a box that starts at 100 and is 640 wide the click lands at
  // 100 + 0.25 × 640 = 260.
  const [x, y] = await target.evaluate((element) => {
    const { x, y, width, height } = element.getBoundingClientRect();
    return [(x + width / 2) / innerWidth, (y + height / 2) / innerHeight] as const;
  });
  await page.mouse.click(frame.x + x * frame.width, frame.y + y * frame.height);
  // Keys go to whatever has the focus, so typing may only follow once the target itself has it.
  await target.and(preview().locator(":focus")).waitFor();
}

test("a page that the agent wrote opens with its files, and reaches neither the bridge nor anything outside", async () => {
  // The replies are queued before the prompt is sent: the first asks for the file, the second ends
  // the turn after the tool has run.
  walk.gateway.scriptReplies(
    { toolCalls: [{ name: "write_file", input: { path: "index.html", content: source } }] },
    { text: "写好了。" },
  );
  await send(page, "写一个首页");
  await page.getByRole("button", { name: "允许一次" }).click();
  await page.locator("[data-artifact-edit]").click();

  // The values follow the order of `reached`: the page's own picture loads, but the picture
  // outside, a fetch of the own picture, both looks at the bridge and the desktop request fail.
  await expect.poll(() => preview().locator("output").innerText()).toBe("true,false,false,false,false,false");
  expect(
    await preview()
      .locator("h1")
      .evaluate((title) => getComputedStyle(title).color),
  ).toBe("rgb(200, 0, 0)");
});

test("a page whose process dies can be loaded again", async () => {
  outliveCrashes(page);
  // A frame gets a devtools session of its own only when it runs in a separate process, so the
  // crash hits the site and not the window around it.
  const [site] = page.frames().filter((frame) => frame.url().includes("preview-frame.html"));
  const devtools = await page.context().newCDPSession(site!);
  // It dies before it can answer.
  devtools.send("Page.crash").catch(() => {});
  await page.click("#html-studio-preview-retry");
  // The script adds this element at its end, so it proves that the page ran again and not just
  // that a frame is back.
  await preview().locator("output").waitFor();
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
  // The old picture is 100 pixels wide and the new one 160, so the width tells when the
  // replacement has arrived and saving may begin.
  await expect
    .poll(() =>
      preview()
        .getByAltText("封面")
        .evaluate((shown: HTMLImageElement) => shown.naturalWidth),
    )
    .toBe(160);

  await page.click("#html-studio-save-edit");
  await page.getByText("桌面预览 · 已保存").waitFor();
  // A waiting locator gives up when the frame's process goes away, as it may with the saved page.
  await expect.poll(() => preview().getByText("新 <标题>").count()).toBe(1);
  expect(readFileSync(join(folder, "index.html"), "utf8")).toBe(source);
  // The typed angle brackets must come out escaped, and no `html-studio-text` element may be left
  // behind. The pattern swallows `src` and `srcset` up to `1x"`. The space at the end of the
  // replacement joins the one before `alt`, because dropping `srcset` leaves the spaces on both of
  // its sides.
  expect(readFileSync(join(folder, "index-edited.html"), "utf8")).toBe(
    source
      .replace("旧标题", "新 &lt;标题&gt;")
      .replace("立即 购买", "马上 下单")
      .replace(/<img src.*1x"/, `<img src="data:image/png;base64,${readFileSync(replacement, "base64")}" `),
  );
});

test("the page's card goes on with the edited copy", async () => {
  await page.getByRole("button", { name: "返回会话" }).click();
  await page.locator("[data-artifact-edit]").click();
  await page.getByText("index-edited.html").waitFor();
  await expect.poll(() => preview().getByText("新 <标题>").count()).toBe(1);
});

test("a page that tries every way reaches no service on this machine", async () => {
  const reached: string[] = [];
  // Counting happens on connection, before any request, so even a bare `preconnect` would show up.
  const service = createServer((socket) => {
    socket.on("error", () => {});
    reached.push("connection");
  });
  const datagrams = createSocket("udp4").on("message", () => reached.push("datagram"));
  // Port 0 lets the system choose, so the ports can be read and written into the page only after
  // both listeners are up.
  await Promise.all([
    once(service.listen(0, "127.0.0.1"), "listening"),
    once(datagrams.bind(0, "127.0.0.1"), "listening"),
  ]);
  const places = { stream: (service.address() as AddressInfo).port, datagram: datagrams.address().port };

  walk.gateway.scriptReplies(
    { toolCalls: [{ name: "write_file", input: { path: "hostile.html", content: hostilePage(places) } }] },
    { text: "写好了。" },
  );
  await page.getByRole("button", { name: "返回会话" }).click();
  await send(page, "再写一页");
  await page.getByRole("button", { name: "允许一次" }).click();
  await page.locator("[data-artifact-edit$='hostile.html']").click();
  // The button appears two seconds after the other tries, so waiting for it gives them time to
  // arrive. Its click then adds the navigation, which the check below covers as well.
  await preview().getByText("Away").dispatchEvent("click");
  await page.getByText("页面自己跳转到了别处").waitFor();
  expect(reached).toEqual([]);
  service.close();
  datagrams.close();
});
