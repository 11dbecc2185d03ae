// A process whose browser has opened a page of its own by the time it has started, and lists it first. It prints the
// addresses of the pages that are there once that one is closed.
import { chromium } from "playwright-core";
import type { BrowserWindow } from "./browser-window.ts";
import { ownAddress } from "./pages/addresses.ts";
import { createTestDesktop, openTestWindow } from "./test-window.fixture.ts";

const launch = chromium.launchPersistentContext.bind(chromium);
let closed: Promise<unknown> | undefined;
chromium.launchPersistentContext = async (...args) => {
  const context = await launch(...args);
  closed = (await context.newPage()).waitForEvent("close");
  const pages = context.pages.bind(context);
  context.pages = () => pages().reverse();
  return context;
};

const desktop = createTestDesktop(process.argv[2] ?? "");
desktop.schemes.register("pages", () => new Response("<p>Work</p>", { headers: { "content-type": "text/html" } }));
await desktop.application.whenReady();
const window = (await openTestWindow(desktop, () => {})) as BrowserWindow;
await window.load("pages://page/index.html");
await closed;
const pages = window.page.context().pages();
console.log(JSON.stringify(pages.map((page) => ownAddress(page.url()))));
desktop.application.quit();
