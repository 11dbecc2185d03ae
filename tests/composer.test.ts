/*
 * Walks through the composer of one running application: permission cards, waiting prompts,
 * stopping, steering, resuming and slash commands. A test scripts the gateway's replies in the
 * order in which the model calls will take them, then sends prompts and waits for the replies'
 * text. The tests share the application and one project folder, so files written earlier are still
 * there, but each test begins in a new thread. The crash test replaces the application and its
 * page; the helpers read the page variable at each call and so follow the new window.
 */
import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from "vitest";
import { refusal } from "../dev/gateway/answer.ts";
import type { ModelReply } from "../dev/gateway/model-call.ts";
import {
  beginWalk,
  holdNextToast,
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
let project: string;

beforeAll(async () => {
  walk = await beginWalk();
  project = join(walk.dataFolder, "季度 报告");
  mkdirSync(project);
  application = await walk.start();
  page = application.page;
  await signIn(page);
  await workbenchOpens(page);
  // The project is registered through the bridge instead of the folder dialog. After the reload
  // the picker finds it by name, which the hook before each test relies on.
  await page.evaluate(async (path) => {
    await corvantaApi.createSessionDraft(path);
    await corvantaApi.selectRecentProject(path);
  }, project);
  await page.reload();
  await workbenchOpens(page);
});
afterAll(() => walk.end());

// Part of the folder's name is enough for the picker, and Enter takes the match.
beforeEach(async () => {
  await page.click("#sidebar-new-thread-button");
  await page.click("#welcome-project-picker-trigger");
  await page.keyboard.type("季度");
  await page.keyboard.press("Enter");
});

/**
 * The match is by substring and ignores case, so the full stop in "Hello." is what tells that
 * reply from the prompt "hello". Text found in several elements makes the wait throw, so a reply
 * should be worded unlike anything else in the thread.
 */
const said = (text: string) => page.locator("#message-stream").getByText(text).waitFor();
const button = (name: string) => page.locator("#composer-place").getByRole("button", { name, exact: true });
/**
 * Reads the rows as they stand, without waiting for any to appear, so callers poll it where the
 * list is still changing.
 */
const waiting = () => page.locator(".queue-row > strong").allTextContents();
const row = (text: string) => page.locator(".queue-row", { hasText: text });

/**
 * A reply that asks for one command. Once the command has run, the model is called again, so a
 * script usually goes on with a text reply.
 */
const runs = (command: string): ModelReply => ({
  toolCalls: [{ name: "run_command", input: { operation: "command", command, description: command } }],
});

test("the card shows command and folder; Deny and Allow this session do what they say", async () => {
  const card = page.locator("#permission-approval");
  walk.gateway.scriptReplies(runs("touch denied.txt"));
  await send(page, "make a file");
  await card.getByText(project).first().waitFor();
  await expect.poll(() => card.locator(".permission-operation").textContent()).toBe("touch denied.txt");
  // Enter goes to whatever holds the focus while the card is up. It must not allow the command:
  // the Deny button has to be there still, and the file must be missing at the end.
  await page.keyboard.press("Enter");
  await button("拒绝").click();
  // The turn has to be over before the folder is looked at; until then a missing file would prove
  // nothing.
  await page.locator("#send-button:not(.stop-mode)").waitFor();
  expect(existsSync(join(project, "denied.txt"))).toBe(false);

  walk.gateway.scriptReplies(runs("touch allowed.txt"), { text: "Made it." });
  await send(page, "make another");
  await button("展开允许范围").click();
  await page.getByRole("menuitem", { name: "允许本次会话" }).click();
  await said("Made it.");
  expect(existsSync(join(project, "allowed.txt"))).toBe(true);

  // The same command again, with nobody pressing a button: a card would hold the turn, and the
  // reply below would not come.
  walk.gateway.scriptReplies(runs("touch allowed.txt"), { text: "No question asked." });
  await send(page, "once more");
  await said("No question asked.");
});

test("prompts that wait are edited, reordered, cancelled and brought back, and then run in that order", async () => {
  // The first prompt takes two replies, the command and the text after it. The two prompts that
  // wait take one each.
  walk.gateway.scriptReplies(
    runs("touch first.txt"),
    { text: "First done." },
    { text: "Next done." },
    { text: "Last done." },
  );
  await send(page, "first");
  // The unanswered card keeps the first turn running, so the next two prompts have to wait.
  await button("允许一次").waitFor();
  await send(page, "second");
  await send(page, "third");
  await row("third").dragTo(row("second"), { sourcePosition: { x: 14, y: 16 } });
  await expect.poll(waiting).toEqual(["third", "second"]);

  await row("second").getByRole("button", { name: "编辑" }).click();
  await page.keyboard.type(" thoughts");
  await page.keyboard.press("Enter");
  // The observer sees toasts added after it is set, so this comes before the cancel whose undo is
  // pressed below.
  await holdNextToast(page);
  await row("third").getByRole("button", { name: "取消" }).click();
  await expect.poll(waiting).toEqual(["second thoughts"]);
  await page.getByRole("button", { name: "撤销" }).click();
  await expect.poll(waiting).toEqual(["third", "second thoughts"]);

  await button("允许一次").click();
  await said("Last done.");
  // The s flag lets the dots run over line breaks, so one pattern checks that each prompt stands
  // before its own answer and that the moved one ran first.
  await expect
    .poll(() => page.locator("#message-stream").innerText())
    .toMatch(/third.*Next done.*second thoughts.*Last done/s);
});

/** True when a click in its middle would reach it, without scrolling. */
const isInReach = (selector: string) =>
  page.locator(selector).evaluate((control) => {
    // The topmost element at the middle may be an icon inside the control, which contains accepts
    // as well. A point outside the window gives null, and contains(null) is false.
    const { x, y, width, height } = control.getBoundingClientRect();
    return control.contains(document.elementFromPoint(x + width / 2, y + height / 2));
  });

test("in the smallest window nothing covers or squeezes out anything else", async () => {
  const size = await page.evaluate(() => ({ width: innerWidth, height: innerHeight }));
  // Runs after a failure too, so the tests that follow get the former window size back.
  onTestFinished(() => page.setViewportSize(size));
  await page.setViewportSize({ width: 1260, height: 760 });
  await page.keyboard.type("/");
  await expect.poll(() => isInReach(".mention-option[aria-selected=true]")).toBe(true);
  // Sending types into the composer without clearing it, so the slash would otherwise stand before
  // the next prompt.
  await page.keyboard.press("Backspace");

  // The command has 41 lines, the touch and 40 echoes, to make the card tall.
  walk.gateway.scriptReplies(runs(`touch long.txt${"\necho more".repeat(40)}`), { text: "Long done." });
  await send(page, "a long one");
  await button("允许一次").waitFor();
  await page.click("#topbar-terminal-toggle");
  await send(page, "unwanted");
  await holdNextToast(page);
  await row("unwanted").getByRole("button", { name: "取消" }).click();
  await page.locator(".toast").waitFor();
  const [conversation, composer, output] = await Promise.all(
    ["#conversation-body", "#composer-card", "#terminal-panel"].map((place) => page.locator(place).boundingBox()),
  );
  // Measured with the card, the terminal and a waiting prompt's toast all in play: the
  // conversation keeps more than 90 pixels, and the composer's lower edge stays above the
  // terminal.
  expect(conversation!.height).toBeGreaterThan(90);
  expect(composer!.y + composer!.height).toBeLessThan(output!.y);
  await page.click("#topbar-terminal-toggle");
  expect(await isInReach("#send-button")).toBe(true);
  // Undoes the pointerenter with which the toast was held.
  await page.locator(".toast").dispatchEvent("pointerleave");

  await button("允许一次").click();
  await said("Long done.");
  await button("发送").waitFor();
  await expect.poll(() => page.locator(".thread-tool-call").count()).toBe(1);
});

test("a prompt that waited is shown at work, and can be stopped, before the model's first byte", async () => {
  // The test itself decides when each reply goes out: the first once both prompts are in, the
  // second after everything has been checked.
  const [first, never] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
  walk.gateway.scriptReplies(
    { text: "One done.", heldUntil: first.promise },
    { text: "Late.", heldUntil: never.promise },
  );
  // The gateway's list grows over the whole file, so requests are counted from here: one for each
  // of the two prompts makes asked + 2.
  const asked = walk.gateway.modelRequests.length;
  await send(page, "one");
  await button("暂停任务").waitFor();
  await send(page, "two");
  await row("two").waitFor();
  first.resolve();
  await expect.poll(() => walk.gateway.modelRequests.length, { timeout: 30_000 }).toBe(asked + 2);
  await page.locator(".message.user", { hasText: "two" }).waitFor();
  // Read once, without polling: when the prompt shows as a message, its row must be gone already.
  expect(await waiting()).toEqual([]);
  // The second click lands on whatever stands there after the first has stopped the turn. It must
  // not set the turn going again, so the resume button has to be offered afterwards.
  await button("暂停任务").dblclick();
  await button("继续执行").waitFor();
  expect(await page.locator("#composer-input:focus").count()).toBe(1);
  never.resolve();
});

test("a prompt is shown as it was typed, and takes its thread to the top of the list", async () => {
  const threads = page.locator(".workspace-group:not(.recent) .thread-row");
  for (const prompt of ["older", "newer"]) {
    walk.gateway.scriptReplies({ text: `Noted: ${prompt}.` });
    await send(page, prompt);
    await said(`Noted: ${prompt}.`);
    // The next thread starts in the same project.
    await send(page, "/new ");
  }
  await expect.poll(() => threads.first().innerText()).toContain("newer");
  await threads.filter({ hasText: "older" }).click();
  await said("Noted: older.");
  walk.gateway.scriptReplies({ text: "Understood." });
  // Rendered as Markdown, these lines would lose the hash, underscores, asterisks, backticks or
  // indent. The comparison below wants every character back.
  const lines = ["# fix __init__ and a*b*c", "    return `x`"];
  // Key events go to the focused element, and opening a thread has to bring the focus to the
  // composer before typing starts.
  await page.locator("#composer-input:focus").waitFor();
  await page.keyboard.type(lines[0]!);
  await page.keyboard.press("Shift+Enter");
  await page.keyboard.type(lines[1]!);
  await page.keyboard.press("Enter");
  await said("Understood.");
  await expect.poll(() => page.locator(".message.user .message-content").last().innerText()).toBe(lines.join("\n"));
  await expect.poll(() => threads.first().innerText()).toContain("older");
});

test("a slash command that runs beside the queue leaves the thread at rest", async () => {
  walk.gateway.scriptReplies({ text: "Hello." });
  await send(page, "hello");
  await said("Hello.");
  await button("发送").waitFor();
  await send(page, "/status ");
  await page.locator("[data-conversation-turn]", { hasText: "/status" }).waitFor();
  await button("发送").waitFor();
});

/**
 * 2,000 pieces with 100 ms between them last about 200 seconds, long enough for a test to
 * interrupt the answer at its leisure.
 */
const slowly = (words: string): ModelReply => ({
  text: Array.from({ length: 2_000 }, () => `${words} `),
  pauseMs: 100,
});

/**
 * Needs a running turn, so that the prompt waits and gets its button, and no other waiting prompt,
 * since the click wants a single match.
 */
async function steer(prompt: string): Promise<void> {
  await send(page, prompt);
  await button("立即引导：模型会放弃正在写的回答，按这条提示继续").click();
}

test("a running answer is steered, and the turn goes on with it", async () => {
  walk.gateway.scriptReplies(slowly("still going"), { text: "好的。" });
  await send(page, "write a lot");
  await said("still going");
  await steer("in Chinese please");
  await said("好的。");
  await button("发送").waitFor();
  expect(JSON.stringify(walk.gateway.modelRequests.at(-1))).toContain("in Chinese please");
  // A list with exactly one turn shows that the steer joined the running turn and did not open
  // another.
  await expect
    .poll(() => page.locator("[data-conversation-turn]").allInnerTexts())
    .toEqual([expect.stringContaining("in Chinese please")]);
});

test("a turn is stopped and resumed; a steer that it had not answered goes with the resume, shown once", async () => {
  // The steer cuts off the first reply and the stop cuts off the second; the third answers the
  // resume.
  walk.gateway.scriptReplies(slowly("still going"), slowly("steered"), { text: "Resumed." });
  await send(page, "write a lot");
  await said("still going");
  await steer("and briefly");
  await said("steered");
  await button("暂停任务").click();
  await button("继续执行").click();
  await said("Resumed.");
  expect(JSON.stringify(walk.gateway.modelRequests.at(-1))).toContain("and briefly");
  await expect.poll(() => page.locator("#message-stream").getByText("and briefly").count()).toBe(1);
});

test("a turn that a crash cut off is offered for resuming after the restart", async () => {
  // The gateway belongs to the walk, not to the application, so the second reply is still scripted
  // after the kill.
  walk.gateway.scriptReplies(slowly("still going"), { text: "Back again." });
  await send(page, "write a lot");
  await said("still going");
  // This text is never sent. It has to come back after an end that gives the application no chance
  // to save on closing.
  await typeInto(page, "#composer-input", "and then");
  await application.kill();
  application = await walk.start();
  page = application.page;
  await workbenchOpens(page);
  await button("继续执行").click();
  await said("Back again.");
  expect(await page.locator("#composer-input").innerText()).toBe("and then");
  await button("发送").waitFor();
});

test("a turn that lost the gateway after a tool round is resumed", async () => {
  writeFileSync(join(project, "notes.md"), "notes");
  const reads = { toolCalls: [{ name: "read_file", input: { path: "notes.md" } }] };
  // The refusal meets the second model call, after the file has been read; the third reply is left
  // for the resume.
  walk.gateway.scriptReplies(reads, refusal(400, "invalid_request", "The gateway is away."), { text: "Read at last." });
  await send(page, "read the notes");
  await button("继续执行").click();
  await said("Read at last.");
});

test("nothing of a finished write stands above the composer while the answer streams", async () => {
  const writes = { toolCalls: [{ name: "write_file", input: { path: "plan.md", content: "# Plan\n" } }] };
  walk.gateway.scriptReplies(writes, slowly("written"));
  await send(page, "write the plan");
  await button("允许一次").click();
  // The doubled word takes two pieces of the answer, so the stream is under way when the page is
  // read.
  await said("written written");
  expect(await page.locator("main").innerText()).not.toMatch(/# Plan|Select command from runbook/);
  // Left alone, the slow answer would run on into the next test.
  await button("暂停任务").click();
});

test("after an answer by key, typing goes on in the half-written prompt", async () => {
  const writes = (path: string) => ({ toolCalls: [{ name: "write_file", input: { path, content: "x" } }] });
  walk.gateway.scriptReplies(writes("first.txt"), writes("second.txt"), { text: "Both are there." }, { text: "Sent." });
  await send(page, "write two files");
  // A trial click waits until the button could be pressed but doesn't press it, so the card stays
  // open while the prompt is typed.
  await button("允许一次").click({ trial: true });
  await page.click("#composer-input");
  await page.keyboard.type("Half a pro");
  await button("允许一次").focus();
  await page.keyboard.press("Enter");
  await page.locator("#permission-approval", { hasText: "second.txt" }).waitFor();
  // No click comes before this: the letters reach the prompt only if the focus went back there,
  // although a second card has opened.
  await page.keyboard.type("mpt");
  expect(await page.locator("#composer-input").innerText()).toBe("Half a prompt");
  await button("允许一次").click();
  await said("Both are there.");
  await page.locator("#composer-input").press("Enter");
  await said("Sent.");
});

test("a compaction that was asked for says when it is done", async () => {
  walk.gateway.scriptReplies({ text: "Hello." });
  await send(page, "hello");
  await said("Hello.");
  await send(page, "/compact ");
  await page.getByText("上下文已压缩").waitFor();
});
