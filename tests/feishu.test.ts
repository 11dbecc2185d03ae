// Feishu through a client that the user has named: from the hub to the agenda and to documents, and across restarts.
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { delimiter, join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { documentUrl, PRACTICE_USER, type User } from "../dev/feishu/company.ts";
import { type StandInFeishu, startStandInFeishu } from "../dev/feishu/stand-in-feishu.ts";
import { eventually } from "../shared/eventually.fixture.ts";
import {
  beginWalk,
  openApp,
  type RunningApplication,
  send,
  signIn,
  typeInto,
  type Walk,
  workbenchOpens,
} from "./application.ts";

let walk: Walk;
let application: RunningApplication;
let page: Page;
let feishu: StandInFeishu;
let user: User;
let browserFolder: string;

/**
 * The default page is looked up at each call, so the helper follows a restart. The exact match
 * applies to strings only; a regular expression decides by itself.
 */
const button = (name: string | RegExp, within: Page | Locator = page) =>
  within.getByRole("button", { name, exact: true }).first();
const agenda = () => page.locator("#field-sales-plugin-panel");
const dialog = () => page.locator(".connector-dialog[open]");

beforeAll(async () => {
  walk = await beginWalk();
  feishu = await startStandInFeishu(join(walk.dataFolder, "feishu"));
  user = feishu.company.users[PRACTICE_USER]!;
  browserFolder = join(walk.dataFolder, "browser");
  mkdirSync(browserFolder);
  // Linux opens links with xdg-open and macOS with open. Both names get a script that adds its
  // first argument as a line to the links file, so no browser starts and the test can read each
  // link. The mode makes the scripts executable.
  for (const opener of ["xdg-open", "open"])
    writeFileSync(join(browserFolder, opener), `#!/bin/sh\necho "$1" >> "${browserFolder}/links"\n`, { mode: 0o700 });
  await start();
  await signIn(page);
  await workbenchOpens(page);
});
afterAll(async () => {
  // The application ends first, so that it doesn't lose its Feishu while it is still running.
  await walk.end();
  feishu.close();
});

async function start(): Promise<void> {
  // The folder stands first in the search path, so its openers are found before those of the
  // system.
  const PATH = browserFolder + delimiter + process.env.PATH;
  application = await walk.start({ CORVANTA_FEISHU_CLIENT: feishu.client, PATH });
  page = application.page;
}

async function restart(): Promise<void> {
  await application.quit();
  await start();
  await workbenchOpens(page);
}

/** Waits for the browser's page of that number, and agrees on it. */
async function approveInBrowser(number: number): Promise<void> {
  // Numbers start at 1 and count over the whole run: connecting takes 1 and 2, and the document
  // test takes 3. Reading throws while the file doesn't exist yet, and the surrounding retry
  // covers that.
  const link = () => readFileSync(join(browserFolder, "links"), "utf8").split("\n")[number - 1] ?? "";
  await eventually(() => expect(feishu.approve(link())).toBe(true));
}

async function openConnector(): Promise<void> {
  await page.click("#sidebar-skills-apps-button");
  await page.getByRole("tab", { name: "连接器", exact: true }).click();
  await page.click("[data-connector=feishu]");
}

/**
 * The agenda marks itself busy while it works, and the next edit has to wait until that has
 * passed.
 */
const settled = () => agenda().locator(".agenda-layout[aria-busy=false]").waitFor();
const save = () => agenda().getByRole("dialog").locator("[type=submit]").click();

async function rename(title: RegExp, newTitle: string): Promise<void> {
  await button(title, agenda()).click();
  // The selector asks for the focused field, so typing starts only once the editor has opened and
  // moved the focus there. The caller still has to save.
  await typeInto(page, agenda().locator("[name=title]:focus"), newTitle);
}

test("Feishu is connected from the hub, and its calendar and tasks are in the agenda", async () => {
  await openConnector();
  await button("连接", dialog()).click();
  // A single click on connect leads to two pages in the browser, and each needs its own consent.
  await approveInBrowser(1);
  await approveInBrowser(2);
  await dialog().getByText("已连接 · 练习账号（仅在本机）").waitFor();
  await button("打开日程助手").click();
  await agenda().getByText("产品周会（练习）").first().waitFor();
  await button(/^整理会议纪要/, agenda()).waitFor();
});

test("a task that was edited on both sides merges, or asks", async () => {
  const task = user.tasks[1]!;
  await rename(/^整理会议纪要/, "Minutes");
  // The other side changes while the editor is open. The two edits touch different fields, title
  // here and description there, so both must survive the save.
  task.description = "改发给客户";
  await save();
  await eventually(() => expect(task).toMatchObject({ summary: "Minutes", description: "改发给客户" }));
  await settled();

  // The editor is still open after the save, so the title is typed over without opening the task
  // again.
  await typeInto(page, agenda().locator("[name=title]"), "Mine");
  // Now both sides change the same field, which can't be merged: the save ends in an alert, and
  // the choice is made through the conflict action behind the editor.
  task.summary = "Theirs";
  await save();
  await agenda().getByRole("alert").waitFor();
  await page.keyboard.press("Escape");
  await agenda().locator("[data-agenda-action=conflict]").first().click();
  await agenda().getByText("Theirs").waitFor();
  await button("保留 Corvanta").click();
  await eventually(() => expect(task.summary).toBe("Mine"));
  await settled();
  await agenda().locator("[data-agenda-action=close]").click();
});

test("a link in a prompt is read into the knowledge sources, and a document is created after one approval", async () => {
  const { documents } = feishu.company;
  // The list is live and grows as documents are created, so its length is noted before the first
  // request.
  const before = documents.length;
  const url = documentUrl(documents[0]!);
  // The model's answers are used in this order: read the link, create the document, then close
  // with text.
  walk.gateway.scriptReplies(
    { toolCalls: [{ name: "feishu_source", input: { operation: "fetch", url } }] },
    { toolCalls: [{ name: "feishu_doc_create", input: { title: "计划摘要", body: "十二月上线。" } }] },
    { text: "摘要已经写好。" },
  );
  await page.keyboard.press("ControlOrMeta+N");
  await send(page, `/feishu-doc 把 ${url} 的摘要写成新文档`);
  await page.getByText("等待你在浏览器中授权").waitFor();
  await approveInBrowser(3);
  await page.getByText("飞书 · 个人文档库").waitFor();
  // The approval is on screen but not yet given, so nothing may have been created.
  expect(documents).toHaveLength(before);
  await button("允许一次").click();
  await page.getByText("摘要已经写好。").waitFor();
  expect(documents.slice(before)).toMatchObject([{ content: "<title>计划摘要</title>\n\n十二月上线。\n" }]);

  // The client fails after its request has gone out, so the document exists although the command
  // reports an error. The message must tell the user to check first, since a blind repeat would
  // create another.
  feishu.behaviour.faults.set("docs +create", "dies after sending");
  walk.gateway.scriptReplies({ toolCalls: [{ name: "feishu_doc_create", input: { title: "第二篇", body: "正文" } }] });
  await send(page, "再写一篇");
  await button("允许一次").click();
  await page.getByText("请先到飞书核对，不要重复创建").filter({ visible: true }).waitFor();
  // One document from each of the two requests: a silent retry would make it three.
  expect(documents).toHaveLength(before + 2);

  await openApp(page, /DOZ/);
  await page.getByRole("tab", { name: "全部资料" }).click();
  await page.getByText("本季度项目计划（练习）").filter({ visible: true }).first().waitFor();
});

test("started offline, the agenda shows what it had, marked as old, and keeps an edit for later", async () => {
  // This is set before the restart, so the agenda can only show what was stored on disk.
  feishu.behaviour.isOffline = true;
  await restart();
  await openApp(page, /Agenda/);
  await agenda().getByText("暂时连不上飞书").waitFor();
  await agenda().getByText("产品周会（练习）").first().waitFor();
  // The task carries the title that the conflict in the second test ended with.
  await rename(/^Mine/, "Offline");
  await save();
  // The save reports that it didn't get through, yet the edit has to reach Feishu after the
  // refresh below.
  await agenda().getByRole("alert").waitFor();
  await page.keyboard.press("Escape");

  feishu.behaviour.isOffline = false;
  await button("刷新日程").click();
  await button("飞书已连接").waitFor();
  await eventually(() => expect(user.tasks[1]!.summary).toBe("Offline"));
});

test("disconnected stays disconnected after a restart", async () => {
  await openConnector();
  await dialog().getByText("连接与权限管理").click();
  await button("断开连接", dialog()).click();
  await button("确认断开", dialog()).click();
  await button("连接", dialog()).waitFor();
  await restart();
  // Counted after the restart and before the agenda opens, so that a single call made by opening
  // it would show.
  const callCount = feishu.calls.length;
  await openApp(page, /Agenda/);
  await agenda().getByText("连接后统一查看飞书日历与任务").waitFor();
  // A count doesn't wait, so it means something only after the invitation to connect has appeared
  // above.
  expect(await agenda().getByText("产品周会（练习）").count()).toBe(0);
  expect(feishu.calls).toHaveLength(callCount);
});
