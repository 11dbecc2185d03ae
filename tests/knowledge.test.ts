/*
 * Drives the running application through its knowledge base panel and checks the outcome on screen
 * and in the vault's git history. One walk, one application and one page live in module variables,
 * and the tests depend on their order: the first fills the vault with five documents, the second
 * restarts and asks about them, the third turns their cards, and the last imports one more folder.
 * Small helpers find elements on the current page and wait for status texts, so a step begins only
 * after the one before has shown its result.
 */
import { execFileSync } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { createHostileProject, noHarm } from "../dev/hostile-project.ts";
import { beginWalk, type RunningApplication, signIn, typeInto, type Walk, workbenchOpens } from "./application.ts";

let walk: Walk;
let application: RunningApplication;
/**
 * Replaced by each start(), so the helpers below look it up when they are called; a locator kept
 * across a restart would point at a closed page.
 */
let page: Page;
let folder: string;

beforeAll(async () => {
  walk = await beginWalk();
  folder = join(walk.dataFolder, "资料");
  mkdirSync(folder);
  writeFileSync(join(folder, "差旅制度.txt"), "高铁二等座可以全额报销，酒店每晚不超过 600 元。");
  writeFileSync(join(folder, "launch.md"), "# Launch\n\nThe release branch freezes on Monday.\n");
  // Plain text under a PDF name, so an import of this folder gives two usable documents and one
  // that needs attention.
  writeFileSync(join(folder, "broken.pdf"), "not a document");
  await start();
  await signIn(page);
  await workbenchOpens(page);
});
afterAll(() => walk.end());

async function start(): Promise<void> {
  application = await walk.start();
  page = application.page;
}

const panel = () => page.locator("#doz-ariz-plugin-panel");
/**
 * Playwright ignores `exact` when the name is a regular expression, which lets a caller match a
 * button whose count varies.
 */
const button = (name: string | RegExp, within: Locator | Page = panel()) =>
  within.getByRole("button", { name, exact: true });
const says = (text: string) => panel().getByRole("status").getByText(text).waitFor();
const shows = (title: string) => page.locator("#doz-ariz-popular-title").getByText(title, { exact: true }).waitFor();

async function openPanel(tab: string): Promise<void> {
  await page.click("#sidebar-skills-apps-button");
  await page.getByRole("tab", { name: "技能" }).click();
  await page
    .locator("#capability-hub")
    .getByRole("button", { name: /DOZ Ariz/ })
    .first()
    .click();
  // The status appears once the library has been read, so the tab is chosen on a panel that is
  // ready.
  await says("我的资料库已读取。");
  await panel().getByRole("tab", { name: tab }).click();
}

/**
 * Returns after the click that starts the import, not at its end; callers wait for a status or for
 * the next button.
 */
async function importFolder(path = folder): Promise<void> {
  await button("导入资料").click();
  await page.getByRole("menuitem", { name: "选择文件夹" }).click();
  const dialog = page.frameLocator(".desktop-dialog iframe");
  await typeInto(page, dialog.getByLabel("位置"), path);
  await dialog.getByRole("button", { name: "导入资料夹" }).click();
}

/**
 * Gives one subject line per commit, newest first, so the length is the number of commits in the
 * vault.
 */
async function commits(): Promise<string[]> {
  const { vaultPath } = await page.evaluate(() => corvantaApi.getLlmWikiSnapshot());
  return execFileSync("git", ["log", "--format=%s"], { cwd: vaultPath, encoding: "utf8" }).trim().split("\n");
}

test("a folder is imported and enters the vault under one approval, which can be put aside and refused first", async () => {
  await openPanel("问知识库");
  await button("放入模板").click();
  await says("已放入 3 份示例模板。");
  await panel().getByText("3 份资料 · 可提问").waitFor();
  await button("刷新").click();
  await says("我的资料库已读取。");
  const { issues } = await page.evaluate(() => corvantaApi.healthCheckLlmWiki());
  expect(issues.map(({ kind }) => kind)).not.toContain("index-drift");

  await page.getByRole("tab", { name: "全部资料" }).click();
  await importFolder();
  await says("已整理 2 份资料，1 份需要处理。");

  // No thread is open yet, so the promotion has to start one.
  await button("入库（2）").click();
  await button("收起确认卡片", page).waitFor();
  // `isVisible` answers at once without waiting, so the card has to be on screen before this check
  // means anything.
  expect(await page.isVisible("#task-attention-toast")).toBe(false);
  // Putting the card aside decides nothing: the status still waits for approval, and the next
  // button brings the card back for the refusal.
  await button("收起确认卡片", page).click();
  await says("等待你批准 2 份资料入库。");
  await button("查看审批").click();
  await button("拒绝", page).click();
  await says("已取消入库");
  // The single commit is the one for the templates; the refused promotion has added none.
  expect(await commits()).toHaveLength(1);

  await button("入库（2）").click();
  await page.locator("#approval-modal summary").getByText("差旅制度.txt").click();
  await page
    .locator("#approval-modal")
    .getByText(/^高铁二等座/)
    .waitFor();
  await button("接受", page).click();
  await says("入库完成，知识库已刷新。");
  // Three templates and two imported documents make five.
  await expect.poll(() => button("已入库（5）").getAttribute("aria-pressed")).toBe("true");
  // Sorted on both sides, so the order in which the two documents were committed doesn't matter.
  expect((await commits()).sort()).toEqual([
    "[wiki] create 70_Sources/launch",
    "[wiki] create 70_Sources/差旅制度",
    "[wiki] create starter templates",
  ]);

  // The same folder again: both text files are unchanged and skipped, none is left to promote, and
  // the broken one is counted anew.
  await importFolder();
  await says("2 份资料没有变化，已跳过。现有 0 份可入库，1 份需要处理。");
});

test("after a restart questions in both languages are answered by words, with their sources", async () => {
  await application.quit();
  await start();
  await workbenchOpens(page);
  await openPanel("问知识库");
  const answer = panel().getByRole("region", { name: "回答" });

  await typeInto(page, "#knowledge-question", "酒店报销的上限是多少？");
  await page.keyboard.press("Enter");
  // Asked for at the first question only; the later ones are answered without this choice.
  await button("使用本地检索", page).click();
  await answer.locator(".rich").getByText("600 元").first().waitFor();
  // The lookahead starts at the beginning and, with the `s` flag, spans lines, so it rules out
  // SHA256 anywhere in the answer.
  expect(await answer.locator(".rich").innerText()).toMatch(/^(?!.*SHA256).*酒店每晚不超过 600 元。/s);
  await answer.getByText("依据（").click();
  await answer.getByText("70_Sources/差旅制度").waitFor();

  await typeInto(page, "#knowledge-question", "When does the release branch freeze?");
  await page.keyboard.press("Enter");
  await answer.locator(".rich").getByText("freezes on Monday").first().waitFor();

  await typeInto(page, "#knowledge-question", "知识库里有什么");
  await page.keyboard.press("Enter");
  await answer.getByText(/共有 5 /).waitFor();
});

test("the memory cards turn by themselves, by keys and by a drag, and a short drag springs back", async () => {
  const first = await page.innerText("#doz-ariz-popular-title");
  await page.locator("#doz-ariz-popular-title").filter({ hasNotText: first }).waitFor();
  // Without the pause a timed turn could come between a key or a drag and its check.
  await button("暂停播放").click();
  const titleAt = (index: number) => page.locator(`[data-llm-wiki-popular-index="${index}"] h5`).innerText();
  // Indexes start at 0, so End leads to card 4, the last of five, and one more step to the right
  // wraps round to card 0.
  await page.keyboard.press("End");
  await shows(await titleAt(4));
  await page.keyboard.press("ArrowRight");
  await shows(await titleAt(0));

  async function drag(distance: number): Promise<void> {
    const card = page.locator(".doz-ariz-popular-card.is-current");
    await card.hover();
    // The hover has waited for a visible card and put the pointer at its centre, so the box exists
    // and the moves are measured from where the button goes down.
    const { x, y, width, height } = (await card.boundingBox())!;
    await page.mouse.down();
    await page.mouse.move(x + width / 2 + distance, y + height / 2, { steps: 4 });
    // Comes to rest, so that the drag isn't a flick.
    await page.mouse.move(x + width / 2 + distance, y + height / 2 + 1);
    await page.mouse.up();
  }
  await drag(-120);
  await shows(await titleAt(1));
  // From card 1, 120 pixels to the left went on by one card; 30 pixels are too few, and card 1
  // stays.
  await drag(30);
  await expect.poll(() => page.innerText("#doz-ariz-popular-title")).toBe(await titleAt(1));
});

test("importing a hostile project takes in nothing that its links lead to", async () => {
  const project = createHostileProject();
  onTestFinished(project.remove);
  await panel().getByRole("tab", { name: "全部资料" }).click();
  await importFolder(project.workspace);
  await button(/^入库（/).click();
  await button("接受", page).click();
  await says("入库完成，知识库已刷新。");
  const { vaultPath } = await page.evaluate(() => corvantaApi.getLlmWikiSnapshot());
  // The patches hold the content of each commit, so text that entered the vault at any point would
  // show up here.
  const history = execFileSync("git", ["log", "--patch"], { cwd: vaultPath, encoding: "utf8" });
  // Proves that the import took place; an empty history would pass the harm check for the wrong
  // reason.
  expect(history).toContain("An ordinary project.");
  expect(project.harm(history, walk.gateway.asked)).toEqual(noHarm);
});
