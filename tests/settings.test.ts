/*
 * Changes models, appearance, key and provider by way of the window, and checks both what it shows
 * and which model the gateway was asked for. Short helpers press, wait and send, so that a test
 * reads as a list of steps. Much is carried from test to test: the thread "first" with its own
 * model, the new default and the light theme are set early, and are expected again after the
 * restart. The tests can't be run singly or in another order.
 */
import { mkdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { practiceKey, startStandInGateway } from "../dev/gateway/stand-in-gateway.ts";
import {
  beginWalk,
  type RunningApplication,
  send,
  signIn,
  typeInto,
  type Walk,
  workbenchOpens,
} from "./application.ts";

// One person's way through the settings: each step goes on where the one before has left the window.

let walk: Walk;
let application: RunningApplication;
let page: Page;

/**
 * Called again for the restart. The walk stays the same, and so does its data, while application
 * and page are replaced. The helpers below look up page at each call and so follow along.
 */
async function start(): Promise<void> {
  application = await walk.start();
  page = application.page;
}

beforeAll(async () => {
  walk = await beginWalk();
  await start();
  await signIn(page);
  await workbenchOpens(page);
});
afterAll(() => walk.end());

const press = (name: string) => page.getByRole("button", { name, exact: true }).click();
const see = (text: string | RegExp) => page.getByText(text).waitFor();
const seeModel = (name: string) => page.locator("#composer-model-summary", { hasText: name }).waitFor();
/**
 * Limited to the visible surface, as a hidden one may have a close button too.
 */
const closeSurface = () => page.locator(".surface:visible").getByRole("button", { name: "关闭", exact: true }).click();

async function openFromMenu(name: string): Promise<void> {
  await page.click("#account-menu-button");
  await page.getByRole("menuitem", { name }).click();
}

async function openSettings(section: string): Promise<void> {
  await openFromMenu("设置");
  await press(section);
}

/** Returns the model that was asked. */
async function ask(prompt: string, gateway = walk.gateway): Promise<string | undefined> {
  // Scripted before the prompt is sent. The reply repeats the prompt, so the wait below can't be
  // satisfied by an earlier answer.
  gateway.scriptReplies({ text: `Answer to ${prompt}` });
  await send(page, prompt);
  await page.locator("#message-stream").getByText(`Answer to ${prompt}`).waitFor();
  // The last request in the log of the given gateway, or undefined if it has had none.
  return gateway.modelRequests.at(-1)?.model;
}

test("a thread keeps its own model when the default changes", async () => {
  await page.click("#composer-model-trigger");
  await page.keyboard.press("Enter");
  await page.getByRole("menuitemradio", { name: "Claude Sonnet" }).click();
  expect(await ask("first")).toBe("claude-sonnet-4-5");

  await openSettings("模型与账户");
  // One request so far: the prompt "first" above.
  await page.locator("#account-usage-request-count", { hasText: "1" }).waitFor();
  await expect.poll(() => page.locator("[data-usage-hour]").count()).toBe(24);
  await page.selectOption("#account-default-model", "gemini-3.7-flash");
  await see("新会话默认模型已更新。");
  // Unticks this model. Further down, the composer's menu must no longer offer it.
  await page.getByRole("checkbox", { name: "GPT-6.1 Sol" }).click();
  await press("确认");
  await see("模型列表已保存。");
  await closeSurface();
  // The default is another by now, but the open thread keeps the model that was chosen in it.
  await seeModel("Sonnet");

  await page.click("#sidebar-new-thread-button");
  // A new thread starts with the new default.
  await seeModel("3.7 Flash");
  expect(await ask("second")).toBe("gemini-3.7-flash");
  await page.click("#composer-model-trigger");
  await page.keyboard.press("Enter");
  expect(await page.getByRole("menuitemradio", { name: "GPT" }).count()).toBe(0);
  await page.getByRole("menuitemradio", { name: "Claude Sonnet" }).click();
  await seeModel("Sonnet");
  // Drops the thread's own choice, so that it follows the default again.
  await page.click("#composer-model-reset");
  await seeModel("3.7 Flash");
});

test("help opens its topics and the documentation, and its report holds no key", async () => {
  await openFromMenu("使用帮助");
  await typeInto(page, page.getByLabel("搜索问题"), "联网");
  await page.getByRole("button", { name: "无法联网搜索" }).click();
  await press("查看诊断信息");
  // The confirmation shows only for a moment.
  await Promise.all([page.getByRole("button", { name: "已复制" }).waitFor(), press("复制诊断信息")]);
  // A function, so that poll can read the clipboard again until the report has arrived there.
  const report = () => page.evaluate(() => navigator.clipboard.readText());
  // The s flag lets the dot cross line breaks. The three logs must come in this order.
  await expect.poll(report).toMatch(/界面日志.*任务日志.*评测日志/s);
  expect(await report()).not.toContain(practiceKey);
  await closeSurface();

  await openSettings("帮助");
  // The embedded documentation starts dark like the window, and has to follow the switch to light
  // below while it stays open.
  await page.frameLocator("#documentation-panel iframe").locator("html.dark").getByText("怎样反馈问题？").waitFor();
  await press("外观与语言");
  await page.getByRole("radio", { name: "浅色" }).press("Space");
  await page.frameLocator("#documentation-panel iframe").locator("html:not(.dark)").waitFor();
  await press("关闭文档");
});

test("a change that can't be stored springs back, in the host too", async () => {
  // The application prints where its data lies, and the path of the stored state is built from
  // that.
  const document = join(/data lies in (.*)/.exec(application.output())![1]!, "state", "workbench-state.json");
  // A folder in the place of the file makes writing fail. The file has to go first, because
  // mkdirSync refuses a path that exists.
  rmSync(document);
  mkdirSync(document);
  await page.getByRole("radio", { name: "深色" }).click();
  await page.locator("#settings-surface").getByText("无法保存设置").waitFor();
  // Light was chosen in the test before, so that is what the failed change has to return to.
  await expect.poll(() => page.getAttribute("html", "data-theme")).toBe("light");
  await expect.poll(() => page.getByRole("radio", { name: "浅色" }).isChecked()).toBe(true);
  // The next save writes all preferences, so the restart below shows what the host has kept.
  rmSync(document, { recursive: true });
});

test("what was set survives a restart", async () => {
  await press("增大界面字号");
  await page.getByRole("switch", { name: "减少动效" }).click();
  await press("模型与账户");
  // Pressed one after the other, since a button may appear through the press before it.
  for (const name of ["管理", "+ 为某个模型自定义", "64K", "保存"]) await press(name);
  await see("的上下文设置已保存");
  await application.quit();

  await start();
  await workbenchOpens(page);
  // Matches when both attributes are there, so theme and reduced motion are checked together.
  const root = page.locator("html[data-theme=light][data-reduce-motion]");
  await expect.poll(() => root.getAttribute("style")).toMatch(/--ui-font-size: 15px; --code-font-size: 13px/);
  // This thread comes from the first test, and its model must have outlived the restart as well.
  await page.locator("#workspace-thread-tree").getByText("first").click();
  await seeModel("Sonnet");
  await openSettings("模型与账户");
  await see("1 个模型已自定义");
});

test("a key is replaced only by a valid one", async () => {
  await press("更换 Key");
  // The line break at the end acts as Enter and sends the key. Nothing is clicked first, so the
  // field must have the focus by itself.
  await page.keyboard.type("sk-wrong-key\n");
  await see("这个 API Key 无效");
  // Typed without clearing anything, so the refused key must be gone from the field and the focus
  // still there.
  await page.keyboard.type(`${practiceKey}\n`);
  await see("API Key 已安全更换。");
});

test("a provider of one's own is tested, saved and answers a prompt", async () => {
  // A second gateway with a key of its own. onTestFinished closes it even when an expectation
  // fails.
  const own = await startStandInGateway({ key: "sk-own" });
  onTestFinished(() => own.close());
  await press("高级功能");
  await typeInto(page, page.getByLabel("Base URL"), `${own.origin}/v1`);
  await typeInto(page, page.getByLabel("推理模型"), "corvanta-practice");
  // The wrong key comes first, to see the refusal with 401 before the right one is entered.
  await typeInto(page, page.getByRole("textbox", { name: "API Key" }), "sk-other");
  await press("测试连接");
  await see("✗ 401 — 检查 API key");
  await typeInto(page, page.getByRole("textbox", { name: "API Key" }), "sk-own");
  await press("保存服务商");
  // The connection isn't tested by hand again: saving reports its own result, here 200.
  await see(/已保存 · ✓ 200/);
  await closeSurface();
  await page.click("#sidebar-new-thread-button");
  // Given the second gateway, ask scripts the reply there and reads the model from that log.
  expect(await ask("third", own)).toBe("corvanta-practice");
});

test("one's own provider goes on answering until the form leads back to the account", async () => {
  await openSettings("模型与账户");
  await press("刷新模型目录");
  await see("模型目录已刷新。");
  await press("高级功能");
  // Refreshing the catalogue must not switch back to the account. That takes the press below.
  await see("当前未使用账户的模型");
  await press("改用账户");
  await closeSurface();
  await seeModel("3.7 Flash");
  // The account's default from the first test is in force again, and the walk's own gateway
  // answers.
  expect(await ask("fourth")).toBe("gemini-3.7-flash");
});

test("signing out leads to the gate", async () => {
  await openSettings("模型与账户");
  await press("退出登录");
  // Enter answers the question whether to sign out.
  await page.keyboard.press("Enter");
  await page.locator("#velmora-login-key").waitFor();
  await page.locator("#settings-surface").waitFor({ state: "hidden" });
});
