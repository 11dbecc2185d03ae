// A process that saves files by its dialog, as a user does. It prints where each went, and what the dialog said before.
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { BrowserWindow } from "./browser-window.ts";
import { createTestDesktop, openTestWindow } from "./test-window.fixture.ts";

const folder = process.argv[2] ?? "";
mkdirSync(join(folder, "other"));
writeFileSync(join(folder, "there.html"), "");
const desktop = createTestDesktop(folder);
desktop.schemes.register("pages", () => new Response("<p>Work</p>", { headers: { "content-type": "text/html" } }));
await desktop.application.whenReady();
const window = (await openTestWindow(desktop, () => {})) as BrowserWindow;
const { page } = window;
await Promise.all([
  new Promise<void>((loaded) => window.finishedLoading.on(loaded)),
  window.load("pages://page/index.html"),
]);

const dialog = page.frameLocator(".desktop-dialog iframe");
const confirm = dialog.locator("button.first");
const outcomes: Record<string, unknown> = {};
for (const name of ["new", join(folder, "other", "far.html"), "other", "there"]) {
  const filters = [{ name: "Page", extensions: ["html", "htm"] }];
  const saved = desktop.dialogs.save({ title: "Save", startPath: join(folder, "draft.html"), filters });
  await dialog.getByRole("textbox").last().fill(name);
  // Neither a folder nor a file that exists is taken by the first press, nor by a double click.
  await confirm.dblclick({ noWaitAfter: true }).catch(() => {});
  const asked = name === "there" ? await dialog.getByRole("alert").filter({ hasText: "there" }).textContent() : "";
  if (name === "other") await dialog.getByRole("textbox").last().fill("inside");
  if (name === "other" || asked) await confirm.click({ noWaitAfter: true });
  outcomes[name.replace(folder, "")] = [(await saved)?.replace(folder, ""), asked];
}
console.log(JSON.stringify(outcomes));
desktop.application.quit();
