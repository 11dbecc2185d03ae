/*
 * Walks through the agenda panel of the running application and compares what it shows with the
 * task files and the git history in the vault. The tests share one application, page and vault,
 * and they build on each other: the tasks added in the first are edited by hand in the second and
 * closed in the third, so they must run in this order. The helpers find controls by role and name,
 * and most steps use the keyboard, which also checks where the focus goes.
 */
import { execFileSync } from "node:child_process";
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { AGENDA_TIMEZONE } from "../shared/agenda/item.ts";
import { addDays, localDate } from "../shared/zoned-time.ts";
import { beginWalk, openApp, type RunningApplication, signIn, type Walk } from "./application.ts";

let walk: Walk;
let application: RunningApplication;
let page: Page;
let vault: string;

beforeAll(async () => {
  walk = await beginWalk();
  await start();
  await signIn(page);
  await openAgenda();
  vault = (await page.evaluate(() => corvantaApi.getLlmWikiSnapshot())).vaultPath;
});
afterAll(() => walk.end());

/**
 * Also serves the restart in the third test, after which the old page is of no use; both variables
 * have to change together.
 */
async function start(): Promise<void> {
  application = await walk.start();
  page = application.page;
}

/**
 * A function rather than a constant, as are the helpers below, because a restart replaces the
 * page.
 */
const panel = () => page.locator("#field-sales-plugin-panel");
const button = (name: string | RegExp) => panel().getByRole("button", { name, exact: true });
const group = (name: string) => panel().getByRole("tabpanel").getByRole("region", { name });
const settled = () => panel().locator(".agenda-layout[aria-busy=false]").waitFor();
/**
 * Waits for the focus to arrive by itself and fails if it doesn't; it never moves the focus.
 */
const hasFocus = (selector: string) => panel().locator(`${selector}:focus`).waitFor();

async function openAgenda(): Promise<void> {
  await openApp(page, /Agenda/);
  await panel()
    .getByRole("heading", { name: /^今天 ·/ })
    .waitFor();
  await settled();
}

async function press(...keys: string[]): Promise<void> {
  for (const key of keys) await page.keyboard.press(key);
}

/** Presses Tab until the focus is on the control, and so fails if the keyboard can't reach it. */
async function tabTo(control: ReturnType<typeof button>): Promise<void> {
  await control.waitFor();
  // The focus is checked before each press, so a control that already has it needs no Tab. The
  // limit ends the search when Tab only goes round in circles.
  for (let presses = 0; presses < 80; presses++) {
    if (await control.evaluate((element) => element === document.activeElement)) return;
    await press("Tab");
  }
  throw new Error(`Tab never reached ${control}.`);
}

async function activate(control: ReturnType<typeof button>): Promise<void> {
  await settled();
  await tabTo(control);
  await pressEnterAnew();
}

/** No reader is as fast as a test: without a key in between, the press would count as the second half of the last one. */
async function pressEnterAnew(): Promise<void> {
  await press("Shift", "Enter");
}

/**
 * Finds the file by the title inside it, so the tests don't depend on file names. It fails if no
 * task or more than one has the title.
 */
function fileOf(title: string): { path: string; text: string } {
  const folder = join(vault, "60_Agenda", "Tasks");
  const files = readdirSync(folder).map((name) => ({
    path: join(folder, name),
    text: readFileSync(join(folder, name), "utf8"),
  }));
  const own = files.filter(({ text }) => text.includes(`title: "${title}"`));
  expect(own).toHaveLength(1);
  return own[0]!;
}

test("by keyboard alone a task is added, given a time, completed and reopened", async () => {
  await tabTo(panel().getByRole("textbox", { name: "添加待办" }));
  // Each line break acts as Enter and adds a task, so the focus has to stay in the box after the
  // first.
  await page.keyboard.type("Write the report\nCall the bank\n");
  await panel().getByText("2 项待处理").waitFor();

  await activate(button(/^Write the report/));
  await hasFocus("[name=title]");
  // Moves the cursor behind the present title, so that the typing adds to it.
  await press("End");
  await page.keyboard.type(" draft");
  // A day without a time is refused, not dropped.
  await press("Tab");
  await page.keyboard.type("11");
  await activate(button("保存"));
  await panel().getByText("请选择有效的开始时间").waitFor();
  // Their order depends on the system, so all segments get the same keys: the second of February, next year.
  await hasFocus("[data-time-slot-date]");
  // In an emptied segment the first ArrowUp gives 1, or the current year, and the second gives 2,
  // or next year. That makes the result the same in whichever order the segments come.
  for (let segment = 0; segment < 3; segment++) await press("Backspace", "ArrowUp", "ArrowUp", "ArrowRight");
  await activate(panel().getByRole("combobox", { name: "开始时间时间" }));
  await press("ArrowDown", "ArrowDown", "ArrowDown", "ArrowDown", "ArrowDown", "ArrowRight", "Enter");
  await activate(button("保存"));
  // A task planned for next year no longer counts as pending today.
  await panel().getByText("1 项待处理").waitFor();
  expect(fileOf("Write the report draft").text).toContain(
    `scheduled_start: "${new Date().getFullYear() + 1}-02-02T10:30:00+08:00"`,
  );

  await activate(button("完成 Call the bank"));
  // Completing takes two steps: the first press only brings up the confirmation and moves the
  // focus there.
  await hasFocus("[data-agenda-action=complete-confirm]");
  await pressEnterAnew();
  await panel().getByText("今天的待处理事项已清空").waitFor();
  expect(fileOf("Call the bank").text).toContain('agenda_status: "completed"');

  await settled();
  await hasFocus("[role=tab]");
  // End goes to the last tab, whose panel holds the groups used below.
  await press("End");
  await group("已排期").getByText("2月2日 10:30").waitFor();
  await activate(button("重新打开"));
  await group("待安排").getByText("Call the bank").waitFor();
});

test("a file that was edited by hand shows its change, and a broken one is named and left alone", async () => {
  const { path, text } = fileOf("Call the bank");
  // Yesterday on the agenda's calendar, not the machine's, so the task is overdue wherever the
  // test runs.
  const yesterday = addDays(localDate(Date.now(), AGENDA_TIMEZONE), -1);
  const edited = text.replace("Call the bank", "Call the notary");
  writeFileSync(path, edited.replace("scheduled_start: null", `scheduled_start: "${yesterday}T09:00:00+08:00"`));
  const broken = join(vault, "60_Agenda", "Tasks", "broken.md");
  // The bracket opens a YAML list that is never closed, so the front matter can't be parsed.
  writeFileSync(broken, "---\ntitle: [\n---\n");
  await button("刷新日程").click();
  await panel().getByRole("region", { name: "需要处理" }).getByText("Call the notary").waitFor();
  await panel().getByText("1 个事项文件无法读取").click();
  await panel().getByText("60_Agenda/Tasks/broken.md").waitFor();
  // The application must neither repair nor rewrite a file that it can't read.
  expect(readFileSync(broken, "utf8")).toBe("---\ntitle: [\n---\n");
});

test("the day is closed, and after a restart all is there as files and commits", async () => {
  await activate(button("今日收尾"));
  await hasFocus("select");
  await activate(button("应用收尾"));
  await panel().getByText("今天已处理完").waitFor();
  await press("Escape");
  await hasFocus("[data-agenda-action=closeout]");
  const { path, text } = fileOf("Call the notary");
  // The start was yesterday at 09:00, so a time still to come proves that the closeout moved the
  // task.
  expect(Date.parse(/scheduled_start: "(.+)"/.exec(text)![1]!)).toBeGreaterThan(Date.now());

  await application.quit();
  // There is no second sign-in, so the session has to survive the restart as well.
  await start();
  await openAgenda();
  await panel().getByRole("tab", { name: "待办" }).click();
  // The order counts too: the task moved by the closeout comes before the one in February of next
  // year.
  await expect
    .poll(() => group("已排期").locator(".agenda-row-title").allTextContents())
    .toEqual(["Call the notary", "Write the report draft"]);
  // Limited to the one task's file, so the broken file has no influence on the result.
  const git = (...words: string[]) =>
    execFileSync("git", [...words, "--", path], { cwd: vault, encoding: "utf8" }).trim();
  expect(git("status", "--porcelain")).toBe("");
  // Adding, completing, reopening, the edit by hand and the closeout all changed this file, so not
  // every change has a commit to itself.
  expect(git("log", "--oneline").split("\n")).toHaveLength(4);
});

test("the WeCom button leads to its connector", async () => {
  await button("管理企业微信连接").click();
  // The dialog is looked up from the page, not within the agenda's panel.
  await page
    .locator(".connector-dialog[open]")
    .getByRole("heading", { name: /企业微信/ })
    .waitFor();
});
