/*
 * Checks what outlives the application: threads and settings after a normal quit, accepted prompts
 * after a sudden death, and the workbench itself when its gateway is gone or its stored state is
 * broken. Each test gets a walk of its own and starts the application on it several times, one
 * after the other. What the first run made or left on disk is compared with what a later run
 * shows. Tests that look at the files take the folder from the application's output, so they need
 * a running application first.
 */
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterEach, beforeEach, expect, test } from "vitest";
import {
  beginWalk,
  enterKey,
  openFolder,
  type RunningApplication,
  send,
  signIn,
  typeInto,
  type Walk,
  workbenchOpens,
} from "./application.ts";

let walk: Walk;
beforeEach(async () => {
  walk = await beginWalk();
});
afterEach(() => walk.end());

const threads = (page: Page) => page.locator("#workspace-thread-tree");

async function rename(page: Page, title: string, newTitle: string): Promise<void> {
  // A double click on the title opens the rename dialog. The last step waits for the new title in
  // the tree, so a caller can go on from there.
  await threads(page).getByText(title).dblclick();
  await typeInto(page, "#thread-rename-modal input", newTitle);
  await page.keyboard.press("Enter");
  await threads(page).getByText(newTitle).waitFor();
}

/** The folder that holds the workbench document. */
function stateFolder(application: RunningApplication): string {
  // The path is known only from what the application prints. Without that line the folder is
  // undefined and join throws, so the test stops here and not at some later file.
  const [, dataFolder] = /data lies in (.*)/.exec(application.output()) ?? [];
  return join(dataFolder as string, "state");
}

async function signedIn(): Promise<RunningApplication> {
  const application = await walk.start();
  await signIn(application.page);
  await workbenchOpens(application.page);
  return application;
}

test("from the gate to threads that are there after a restart", async () => {
  const first = await walk.start();
  const { page } = first;
  // A wrong key must leave the gate usable: the right one is entered on the same page, without a
  // restart.
  await signIn(page, "sk-somebody-elses-key");
  await page.getByText("这个 API Key 无效").waitFor();
  await enterKey(page);
  await workbenchOpens(page);

  await page.locator("#welcome-project-picker").getByText("选择项目").waitFor();
  await send(page, "hello");
  // A new thread is listed under its first prompt, which is how it is found here.
  await rename(page, "hello", "Weekly notes");
  await openFolder(page, join(walk.dataFolder, "季度报告"));
  await page.locator("#welcome-project-picker").getByText("季度报告").waitFor();
  await send(page, "你好");
  await rename(page, "你好", "第四季度总结");
  await threads(page).getByText("第四季度总结").click({ button: "right" });
  await page.getByRole("menuitem", { name: "置顶聊天" }).click();

  // The other thread is open at this point, so the title below changes only if the search finds
  // the first one, in spite of the small letter.
  await page.keyboard.press("Control+K");
  await page.keyboard.type("weekly");
  await page.keyboard.press("Enter");
  await page.locator("#view-title", { hasText: "Weekly notes" }).waitFor();

  await page.click("#account-menu-button");
  await page.getByRole("menuitem", { name: "设置" }).click();
  await page.getByRole("button", { name: "外观与语言" }).click();
  await page.getByRole("radio", { name: "浅色" }).click();
  await page.getByRole("radio", { name: "EN" }).click();
  // The English label shows that the new language is in use. The tree is read only after that, so
  // both readings are in the same language.
  await page.getByRole("radiogroup", { name: "Theme choice" }).waitFor();
  const listed = await threads(page).innerText();
  await first.quit();

  const second = await walk.start();
  await workbenchOpens(second.page);
  await second.page.locator("html[data-theme=light][lang=en-US]").waitFor();
  // The whole text is compared, so a changed title, a missing thread or a different order would
  // all fail.
  await expect.poll(() => threads(second.page).innerText()).toBe(listed);
});

test("nothing is lost or doubled when the application dies while it saves", async () => {
  const first = await signedIn();
  const state = stateFolder(first);
  const made = await first.page.evaluate(async () => {
    const ids: string[] = [];
    for (let number = 0; number < 20; number++) {
      const { id } = await corvantaApi.createSessionDraft();
      await corvantaApi.renameSession({ sessionId: id, title: `线程 ${number}` });
      // Each call is awaited, so all twenty prompts have been accepted before the application is
      // killed. From then on none may be lost.
      await corvantaApi.enqueuePrompt({
        sessionId: id,
        mutationId: `first-${number}`,
        prompt: "你好",
        attachments: [],
      });
      ids.push(id);
    }
    // This one is deliberately not awaited: its save can still be under way when the process dies.
    void corvantaApi.updateDesktopPreferences({ uiFontSize: 15 });
    return ids;
  });
  await first.kill();

  const second = await walk.start();
  await workbenchOpens(second.page);
  const kept = await second.page.evaluate((ids) => corvantaApi.readSessions(ids), made);
  // The ids are asked for in the order they were made, so title and number must match one by one.
  expect(kept.map((session) => session.title)).toEqual(made.map((_, number) => `线程 ${number}`));
  // Each accepted prompt is in its thread, or waits there to go on; none is there twice.
  const prompts = await second.page.evaluate(async (ids) => {
    const found = ids.map(async (id) => {
      const { starterSession, queue } = await corvantaApi.getBootstrapData(id);
      const shown = starterSession?.messages.filter((message) => message.role === "user").length ?? 0;
      const waiting = queue?.items.filter((item) => item.prompt === "你好").length ?? 0;
      return { shown, waiting, kept: shown + waiting > 0 };
    });
    return Promise.all(found);
  }, made);
  for (const { shown, waiting, kept } of prompts) {
    expect(kept).toBe(true);
    // A prompt may be seen in both places at once, so the two counts aren't added up: 1 and 0, 0
    // and 1, and 1 and 1 pass, while 2 in either place fails.
    expect(Math.max(shown, waiting)).toBe(1);
  }
  // Temporary files from an interrupted save have to be gone once the next start is through.
  expect(readdirSync(state).filter((name) => name.endsWith(".tmp"))).toEqual([]);
});

test("the workbench opens without the gateway, and a damaged state is set aside", async () => {
  const first = await signedIn();
  const state = stateFolder(first);
  await first.quit();
  // The gateway stays closed for both of the following starts, so neither can lean on it.
  await walk.gateway.close();

  const offline = await walk.start();
  await workbenchOpens(offline.page);
  await offline.quit();

  const stored = join(state, "workbench-state.json");
  // Cutting the file to its first 200 bytes leaves JSON that can't be parsed. It is done after the
  // quit, so that no later save covers the damage.
  writeFileSync(stored, readFileSync(stored).subarray(0, 200));
  const mended = await walk.start();
  await workbenchOpens(mended.page);
  // The damaged file must still exist under another name, so its content isn't thrown away.
  expect(readdirSync(state).some((name) => name.startsWith("workbench-state.json.corrupt-"))).toBe(true);
  // The notice opens while this test is still attaching, which a locator would wait on for ever.
  const isAsked = () => document.querySelector(".desktop-dialog")?.checkVisibility({ visibilityProperty: true });
  await mended.page.waitForFunction(isAsked);
  // Keys go to whatever has the focus, so Escape has to wait until a frame holds it.
  await mended.page.waitForFunction(() => document.activeElement?.tagName === "IFRAME");
  await mended.page.keyboard.press("Escape");
  await mended.page.waitForFunction(() => !document.querySelector(".desktop-dialog"));
});
