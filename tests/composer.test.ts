import { existsSync, mkdirSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import type { ModelReply } from "../dev/gateway/model-call.ts";
import { beginWalk, send, signIn, type Walk, workbenchOpens } from "./application.ts";

let walk: Walk;
let page: Page;
let project: string;

beforeAll(async () => {
  walk = await beginWalk();
  project = join(walk.dataFolder, "季度 报告");
  mkdirSync(project);
  ({ page } = await walk.start());
  await signIn(page);
  await workbenchOpens(page);
  await page.evaluate(async (path) => {
    await corvantaApi.createSessionDraft(path);
    await corvantaApi.selectRecentProject(path);
  }, project);
  await page.reload();
  await workbenchOpens(page);
}, 60_000);
afterAll(() => walk.end());

beforeEach(async () => {
  await page.click("#sidebar-new-thread-button");
  await page.click("#welcome-project-picker-trigger");
  await page.keyboard.type("季度");
  await page.keyboard.press("Enter");
});

const said = (text: string) => page.locator("#message-stream").getByText(text).waitFor();
const button = (name: string) => page.locator("#composer-place").getByRole("button", { name, exact: true });
const waiting = () => page.locator(".queue-row > strong").allTextContents();
const row = (text: string) => page.locator(".queue-row", { hasText: text });

const runs = (command: string): ModelReply => ({
  toolCalls: [{ name: "run_command", input: { operation: "command", command, description: command } }],
});

test("the card shows command and folder; Deny and Allow this session do what they say", async () => {
  const card = page.locator("#permission-approval");
  walk.gateway.scriptReplies(runs("touch denied.txt"));
  await send(page, "make a file");
  await card.getByText(project).first().waitFor();
  expect(await card.locator(".permission-operation").textContent()).toBe("touch denied.txt");
  await page.keyboard.press("Enter");
  await button("拒绝").click();
  await page.locator("#send-button:not(.stop-mode)").waitFor();
  expect(existsSync(join(project, "denied.txt"))).toBe(false);

  walk.gateway.scriptReplies(runs("touch allowed.txt"), { text: "Made it." });
  await send(page, "make another");
  await button("展开允许范围").click();
  await page.getByRole("menuitem", { name: "允许本次会话" }).click();
  await said("Made it.");
  expect(existsSync(join(project, "allowed.txt"))).toBe(true);

  walk.gateway.scriptReplies(runs("touch allowed.txt"), { text: "No question asked." });
  await send(page, "once more");
  await said("No question asked.");
});

test("prompts that wait are edited, reordered, cancelled and brought back, and then run in that order", async () => {
  walk.gateway.scriptReplies(
    runs("touch first.txt"),
    { text: "First done." },
    { text: "Next done." },
    { text: "Last done." },
  );
  await send(page, "first");
  await button("允许一次").waitFor();
  await send(page, "second");
  await send(page, "third");
  await row("third").dragTo(row("second"), { sourcePosition: { x: 14, y: 16 } });
  await expect.poll(waiting).toEqual(["third", "second"]);

  await row("second").getByRole("button", { name: "编辑" }).click();
  await page.keyboard.type(" thoughts");
  await page.keyboard.press("Enter");
  await row("third").getByRole("button", { name: "取消" }).click();
  await expect.poll(waiting).toEqual(["second thoughts"]);
  await page.getByRole("button", { name: "撤销" }).click();
  await expect.poll(waiting).toEqual(["third", "second thoughts"]);

  await button("允许一次").click();
  await said("Last done.");
  expect(await page.locator("#message-stream").innerText()).toMatch(/third.*Next done.*second thoughts.*Last done/s);
});

test("a slash command that runs beside the queue leaves the thread at rest", async () => {
  walk.gateway.scriptReplies({ text: "Hello." }, { text: "All is well." });
  await send(page, "hello");
  await said("Hello.");
  await button("发送").waitFor();
  await send(page, "/status ");
  await said("All is well.");
  await button("发送").waitFor();
});

test("a running answer is steered, stopped and resumed", async () => {
  const slow = { text: Array.from({ length: 200 }, () => "still going "), pauseMs: 100 };
  walk.gateway.scriptReplies({ ...slow, text: slow.text.slice(0, 30) }, slow, { text: "Resumed and done." });
  const earlierRequests = walk.gateway.modelRequests.length;
  await send(page, "write a lot");
  await said("still going");
  await send(page, "in Chinese please");
  await button("提交，但不中断模型运行").click();
  await said("in Chinese please");
  await expect.poll(() => walk.gateway.modelRequests.length, { timeout: 15_000 }).toBe(earlierRequests + 2);
  expect(JSON.stringify(walk.gateway.modelRequests.at(-1))).toContain("in Chinese please");

  await button("暂停任务").click();
  await button("继续执行").click();
  await said("Resumed and done.");
  expect(await page.locator("[data-conversation-turn]").count()).toBe(1);
});
