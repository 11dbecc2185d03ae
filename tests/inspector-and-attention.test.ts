/*
 * Tests the file tree, the notices about waiting approvals and the repository view against a real
 * Git repository, which `beforeAll` creates with one commit on the branch `drafts`. Scripted model
 * replies ask for commands, the tests approve them, and their effects show up in the window and in
 * the repository. The tests run in order on one application: the last one starts by waiting for
 * the commit command that the one before it approved.
 */
import { execFileSync } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { ModelReply } from "../dev/gateway/model-call.ts";
import { beginWalk, send, signIn, typeInto, type Walk, workbenchOpens } from "./application.ts";

let walk: Walk;
let page: Page;
let project: string;

/**
 * Runs in `project` and outside the application, so it can check a commit independently of what
 * the window shows. A failing command throws.
 */
const git = (...args: string[]) => execFileSync("git", args, { cwd: project, encoding: "utf8" }).trim();
const said = (text: string) => page.locator("#message-stream").getByText(text).waitFor();
const button = (name: string) => page.getByRole("button", { name, exact: true });
/**
 * Builds a reply that asks for one shell command. The command is also its own description, so the
 * tests can find it by its text in the approval.
 */
const runs = (command: string): ModelReply => ({
  toolCalls: [{ name: "run_command", input: { operation: "command", command, description: command } }],
});

async function showRepository(): Promise<void> {
  await page.keyboard.press("ControlOrMeta+k");
  await page.keyboard.type("/repository");
  await page.keyboard.press("Enter");
}

beforeAll(async () => {
  walk = await beginWalk();
  project = join(walk.dataFolder, "季度 报告");
  mkdirSync(join(project, "文档"), { recursive: true });
  writeFileSync(join(project, "文档", "说明.md"), "第一版\n");
  git("init", "--quiet", "--initial-branch=drafts");
  git("config", "user.name", "Ann");
  git("config", "user.email", "ann@example.org");
  git("add", ".");
  git("commit", "--quiet", "--message=Begin");
  ({ page } = await walk.start());
  await signIn(page);
  await workbenchOpens(page);
  // The project is registered through the bridge and not by clicking. The reload lets the window
  // start again with it, and the picker then finds it by the beginning of its name.
  await page.evaluate(async (path) => {
    await corvantaApi.createSessionDraft(path);
    await corvantaApi.selectRecentProject(path);
  }, project);
  await page.reload();
  await workbenchOpens(page);
  await page.click("#sidebar-new-thread-button");
  await page.click("#welcome-project-picker-trigger");
  await page.keyboard.type("季度");
  await page.keyboard.press("Enter");
});
afterAll(() => walk.end());

test("a file of the tree goes with the prompt", async () => {
  await page.click("#topbar-file-tree-toggle");
  await page.getByRole("treeitem", { name: "说明.md" }).click({ button: "right" });
  await page.getByRole("menuitem", { name: "添加到对话" }).click();
  await page.locator("#composer-attachment-list").getByText("说明.md").waitFor();
  walk.gateway.scriptReplies({ text: "Seen." });
  await send(page, "hello");
  await said("Seen.");
  // The size is that of the file's first content: three Chinese characters of 3 bytes each in
  // UTF-8 and a line break make 10 bytes.
  expect(JSON.stringify(walk.gateway.modelRequests.at(-1))).toContain("文档/说明.md (text/markdown, 10B)");
});

test("an approval in another thread raises toast and bell, also after a reload, and a click leads to it", async () => {
  const [toast, dot] = [page.locator("#task-attention-toast"), page.locator("#task-attention-popover-count")];
  // Holds back the second reply until another thread is open. Without it the second approval could
  // arrive while its own thread is still in view, and that case raises no toast, as the check
  // below shows for the first one.
  const left = Promise.withResolvers<void>();
  const second = { ...runs("touch b.txt"), heldUntil: left.promise };
  walk.gateway.scriptReplies(runs("touch a.txt"), second, { text: "Both made." });
  await send(page, "make two files");
  await dot.waitFor();
  expect(await toast.isVisible()).toBe(false);
  await page.reload();
  await workbenchOpens(page);
  await page.click("#sidebar-new-thread-button");
  await page.click("#task-attention-toggle");
  await page.locator(".attention-entry").click();
  await button("允许一次").click();
  await page.click("#sidebar-new-thread-button");
  await page.locator("#thread-starter-guide").waitFor();
  left.resolve();

  await toast.getByRole("button", { name: "去确认" }).click();
  // The approval must be the second one and must have the focus, so the click on the toast has led
  // to the right thread and place.
  await page.locator("#permission-approval:focus").getByText("touch b.txt").first().waitFor();
  await button("允许一次").click();
  await said("Both made.");
  await dot.waitFor({ state: "hidden" });
});

test("the repository view shows branch, changes and audit, and a typed message outlasts a running turn", async () => {
  writeFileSync(join(project, "文档", "说明.md"), "第二版\n");
  // The two seconds of sleep keep the turn running while the commit message is typed.
  walk.gateway.scriptReplies(runs("sleep 2 && touch c.txt"), { text: "Made." });
  await send(page, "one more");
  await button("允许一次").click();
  await showRepository();

  const view = page.locator("#view-repository");
  await view.getByRole("heading", { name: "drafts" }).waitFor();
  await view.locator(".inspector-diff").getByText("文档/说明.md").waitFor();
  await typeInto(page, "#commit-message", "改写说明");
  await view.getByText("Made.", { exact: true }).waitFor();
  await view.getByRole("button", { name: /已完成.*touch c\.txt/ }).waitFor();
  // By now the finished turn has changed the view, and the typed text must still be in its field.
  // The Enter that follows relies on the field having kept the focus too.
  await expect.poll(() => page.inputValue("#commit-message")).toBe("改写说明");

  await page.keyboard.press("Enter");
  await button("允许一次").click();
  await expect.poll(() => git("log", "-1", "--format=%s")).toBe("改写说明");
});

test("a suggested command runs, and the thread comes to rest after its verification", async () => {
  await showRepository();
  const view = page.locator("#view-repository");
  // The commit exists before its command has ended, and until then the thread runs no other.
  await view.getByRole("button", { name: /已完成.*git commit/ }).waitFor();
  await view.getByRole("button", { name: /查看仓库状态.*安全操作/ }).click();
  await view.getByRole("button", { name: /核对仓库状态.*安全操作/ }).click();
  // A look at the repository is not a passed verification.
  await view
    .locator(".inspector-figures")
    .getByText(/已核对改动/)
    .waitFor();
});
