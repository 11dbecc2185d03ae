// A process whose window is guarded. It prints how often the guard was asked by a reload and by two tries to close.
import { createSignal, type Signal } from "../../shared/signal.ts";
import type { BrowserWindow } from "./browser-window.ts";
import { createTestDesktop, openTestWindow } from "./test-window.fixture.ts";

const next = (signal: Signal) => new Promise<void>((resolve) => signal.on(resolve));

const desktop = createTestDesktop(process.argv[2] ?? "");
desktop.schemes.register("pages", () => new Response("<p>Work</p>", { headers: { "content-type": "text/html" } }));
await desktop.application.whenReady();
const window = (await openTestWindow(desktop, () => {})) as BrowserWindow;
await Promise.all([next(window.finishedLoading), window.load("pages://page/index.html")]);

const asked = createSignal();
let questions = 0;
desktop.application.guardQuit(async () => {
  setImmediate(asked.emit);
  return ++questions > 1;
});
// A browser lets a page object only once the user has touched it.
await window.page.click("p");
await window.page.reload();
const afterReload = questions;
await window.page.click("p");
const closeAsUser = () => window.page.close({ runBeforeUnload: true });
await Promise.all([next(asked), closeAsUser()]);
const textAfterRefusal = await window.page.textContent("p");
await Promise.all([next(window.closed), closeAsUser()]);
console.log(JSON.stringify({ afterReload, textAfterRefusal, questions }));
desktop.application.quit();
