// A process that shows a hostile page in a frame and prints what it achieved.
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { setTimeout as wait } from "node:timers/promises";
import type { BrowserWindow } from "./browser-window.ts";
import { createTestDesktop, openTestWindow } from "./test-window.fixture.ts";

/**
 * The first button tries to replace the whole page and the second to open a window after a click,
 * while the script opens five windows without one.
 */
const hostile = `<body style="margin:0">
  <button style="width:100px;height:100px" onclick="top.location.replace('/taken')"></button>
  <button style="width:100px;height:100px" onclick="window.open('/clicked')"></button>
  <script>console.log("forged"); for (let n = 0; n < 5; n++) open("/unasked")</script>`;
/**
 * The path of each request that reaches the server, so a visit to `/taken` or `/unasked` would
 * show here.
 */
const asked: (string | undefined)[] = [];
const server = createServer((request, response) => {
  asked.push(request.url);
  response.writeHead(200, { "content-type": "text/html" }).end(hostile);
});
await once(server.listen(0, "127.0.0.1"), "listening");
const frame = `http://127.0.0.1:${(server.address() as AddressInfo).port}/frame`;

const desktop = createTestDesktop(process.argv[2] ?? "");
/**
 * The token is drawn anew with each load, so a page that was replaced or reloaded can't give the
 * same one again.
 */
const page = `<body style="margin:0"><script>window.token = Math.random(); console.log("own")</script><iframe src="${frame}"></iframe>`;
desktop.schemes.register("pages", () => new Response(page, { headers: { "content-type": "text/html" } }));
const outside: string[] = [];
const logged: string[] = [];
const window = (await openTestWindow(desktop, (address) => outside.push(new URL(address).pathname))) as BrowserWindow;
// Shows whether the frame's "forged" is logged beside the page's "own".
window.consoleMessage.on(({ message }) => logged.push(message));
const loaded = new Promise<void>((resolve) => window.finishedLoading.on(resolve));
await window.load("pages://page/index.html");
await loaded;
const token = await window.runScript("token");
// A frame of another site takes input only once it has been drawn.
await wait(500);
// Without a margin the frame starts in the page's corner, so 50 falls on the first button and 150
// on the second.
await window.page.mouse.click(50, 50);
await wait(300);
await window.page.mouse.click(150, 50);
// Gives the clicked window up to 5 seconds, in 100 steps of 50 ms, and stops at the first address
// that arrives.
for (let waited = 0; outside.length === 0 && waited < 5_000; waited += 50) await wait(50);
const isSamePage = token === (await window.runScript("token"));
console.log(JSON.stringify({ asked, isSamePage, history: await window.runScript("history.length"), outside, logged }));
desktop.application.quit();
