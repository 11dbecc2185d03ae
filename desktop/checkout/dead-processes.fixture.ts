// A process whose page shows a site in a frame. First the site's process dies, then the page's own. It prints what the
// page has noticed, and whether it answers after each.
import type { BrowserWindow } from "./browser-window.ts";
import { createTestDesktop, openTestWindow } from "./test-window.fixture.ts";

const desktop = createTestDesktop(process.argv[2] ?? "");
const page = `<iframe srcdoc="<body>"></iframe><script>
  const [outer] = document.getElementsByTagName("iframe");
  const site = Object.assign(document.createElement("iframe"), { sandbox: "allow-scripts", src: "/page/site.html" });
  window.heard = new Promise((resolve) => { site.addEventListener("crash", () => resolve(site.isConnected)); });
  outer.addEventListener("load", () => outer.contentDocument.body.append(site));
</script>`;
desktop.schemes.register("pages", ({ url }) => {
  const body = url.endsWith("site.html") ? "<p>Site</p>" : page;
  return new Response(body, { headers: { "content-type": "text/html" } });
});
const window = (await openTestWindow(desktop, () => {})) as BrowserWindow;
const load = async () => {
  const loaded = new Promise<void>((resolve) => window.finishedLoading.on(resolve));
  await window.load("pages://page/index.html");
  await loaded;
};
await load();
const context = window.page.context();
const kill = async (frame: Parameters<typeof context.newCDPSession>[0]) => {
  const devtools = await context.newCDPSession(frame);
  // It dies before it can answer.
  devtools.send("Page.crash").catch(() => {});
};

const site = window.page.frames().find((frame) => frame.url().endsWith("site.html"));
await kill(site!);
const heard = await window.runScript("heard");

const gone = new Promise<string>((resolve) => window.processGone.on(resolve));
await kill(window.page);
const reason = await gone;
await load();
console.log(JSON.stringify({ heard, reason, afterwards: await window.runScript("document.title = 'Alive'") }));
desktop.application.quit();
