// A process that types into the forms of a page, and prints what the page may do without the browser asking the user.
import type { BrowserWindow } from "./browser-window.ts";
import { createTestDesktop, openTestWindow } from "./test-window.fixture.ts";

const desktop = createTestDesktop(process.argv[2] ?? "");
const form = `<form action="/sent" method="post"><input name="account" autofocus><input name="key" type="password"><button>Send</button></form>`;
// Every address of the scheme gets this same form, /sent included, so the page that follows the
// sending loads as well.
desktop.schemes.register("pages", () => new Response(form, { headers: { "content-type": "text/html" } }));
const window = (await openTestWindow(desktop, () => {})) as BrowserWindow;
const { page } = window;
await window.load("pages://page/index.html");
await page.locator("[name=account]").pressSequentially("typed-account");
await page.locator("[name=key]").pressSequentially("typed-key");
// Enter in a field sends the form as its button would.
await page.keyboard.press("Enter");
// Without this wait, the steps below could run in a page that is just being replaced.
await page.waitForURL("**/sent");
await desktop.clipboard.writeText("copied");
const permissions = ["clipboard-read", "microphone", "notifications", "geolocation", "local-fonts"];
/**
 * A query only reports a state and asks the user nothing. The states keep the order of the names,
 * so the second is the microphone's.
 */
const states = await page.evaluate(
  (names) =>
    Promise.all(names.map(async (name) => (await navigator.permissions.query({ name: name as PermissionName })).state)),
  permissions,
);
// The text makes the whole way through the browser's clipboard and back.
console.log(JSON.stringify({ pasted: await desktop.clipboard.readText(), states }));
desktop.application.quit();
