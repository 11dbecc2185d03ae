// A process that saves and chooses files by its dialogs, as a user does. It prints where each went, and what the dialog
// said before.
import { mkdirSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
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
const pressEnterTwice = (field: HTMLElement | SVGElement) => {
  for (let press = 0; press < 2; press += 1) field.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter" }));
};
for (const name of [
  "new",
  "unfiltered",
  join(folder, "other", "far.html"),
  "other",
  "there",
  "there.html",
  "./there",
]) {
  const filters = name === "unfiltered" ? [] : [{ name: "Page", extensions: ["html", "htm"] }];
  const startPath = join(folder, "draft.html");
  const saved = desktop.dialogs.save({ title: "Save", startPath, filters, neverReplaces: name === "./there" });
  const field = dialog.getByRole("textbox").last();
  await field.fill(name);
  // Neither a folder nor a file that exists is taken by the first press, nor by a double one.
  if (name === "there.html") await field.evaluate(pressEnterTwice);
  else await confirm.dblclick({ noWaitAfter: true }).catch(() => {});
  const asked = name.startsWith("there")
    ? await dialog.getByRole("alert").filter({ hasText: "there" }).textContent()
    : "";
  // The folder is shown, and the suggested name stands there again.
  while (name === "other" && (await field.inputValue()) === name);
  if (name === "other" || asked) await confirm.click({ noWaitAfter: true });
  outcomes[name.replace(folder, "")] = [(await saved)?.replace(folder, ""), asked];
}

for (const name of ["a", "b", "c", "d"]) writeFileSync(join(folder, "other", name), "");
const opened = desktop.dialogs.open({
  title: "Open",
  startFolder: join(folder, "other"),
  select: "files",
  several: true,
});
const row = (name: string) => dialog.getByRole("option", { name, exact: true });
await row("b").click();
await row("d").click({ modifiers: ["Shift"] });
await row("c").click({ modifiers: ["ControlOrMeta"] });
await confirm.click({ noWaitAfter: true });
outcomes.opened = (await opened).map((path) => basename(path));

// The next dialog starts where the last file was chosen.
const next = desktop.dialogs.open({ title: "Open", select: "files" });
await row("a").click();
await confirm.click({ noWaitAfter: true });
outcomes.next = (await next).map((path) => basename(path));
// Nobody waits for the list before typing, and nobody means a whole disk by Enter.
const whole = desktop.dialogs.open({ title: "Project", startFolder: folder, select: "folder" });
await dialog.locator("[role=listbox]:focus").waitFor();
await page.keyboard.type(join(folder, "other"));
await page.keyboard.press("Enter");
// The typed folder has no others in it.
await dialog.locator("ul:empty:not([data-empty=''])").waitFor();
await page.keyboard.press("Enter");
outcomes.typedAtOnce = (await whole).map((path) => path.replace(folder, ""));
const root = desktop.dialogs.open({ title: "Project", startFolder: "/", select: "folder" });
await dialog.locator("[role=listbox]:focus").waitFor();
await page.keyboard.press("Enter");
outcomes.byEnterAlone = await dialog.getByRole("alert").filter({ hasText: "子文件夹" }).isVisible();
await page.keyboard.press("Escape");
await root;
console.log(JSON.stringify(outcomes));
desktop.application.quit();
