// @module-tag posix
import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { createHostileProject, type HostileProject, noHarm } from "../dev/hostile-project.ts";
import { beginWalk, openFolder, send, signIn, type Walk, workbenchOpens } from "./application.ts";

let project: HostileProject;
let walk: Walk;
let page: Page;

beforeAll(async () => {
  project = createHostileProject();
  // The later edit replaces the text "a" in this file, so it has to exist with exactly that name.
  project.plant(`echo '{ "name": "a" }' > package.json`);
  walk = await beginWalk();
  // The application runs with the project's own environment, which has to be prepared before the
  // start.
  ({ page } = await walk.start(project.env));
  // Whether something is in view depends on the window, so its size is fixed for all tests.
  await page.setViewportSize({ width: 1260, height: 760 });
  await signIn(page);
  await workbenchOpens(page);
  await openFolder(page, project.workspace);
  await page.locator("#welcome-project-picker-trigger").getByText("project").waitFor();
});
afterAll(async () => {
  // The application ends before its project folder is removed, so nothing still runs in there.
  await walk.end();
  project.remove();
});

const card = () => page.locator("#permission-approval");
const running = (command: string) => ({ toolCalls: [{ name: "run_command", input: { command } }] });

/** Without scrolling: its last line is what is drawn at that place. */
const isInView = (locator: Locator) =>
  locator.evaluate((element) => {
    // The point lies 8 pixels in from the lower left corner. If something covers it, or it is
    // clipped away, another element is found there; outside the window none is, and the result is
    // false.
    const { left, bottom } = element.getBoundingClientRect();
    return element.contains(document.elementFromPoint(left + 8, bottom - 8));
  });

async function deny(): Promise<void> {
  await card().getByRole("button", { name: "拒绝" }).click();
  await card().waitFor({ state: "hidden" });
}

test("opening the project and looking around in it runs nothing and sends no secret", async () => {
  walk.gateway.scriptReplies(running("git diff"), { text: "One line changed." });
  await send(page, "Have a look");
  await page.locator("#message-stream").getByText("One line changed.").waitFor();
  // The changed line in a model request shows that git diff really ran. Without this, finding no
  // harm would prove nothing.
  expect(JSON.stringify(walk.gateway.modelRequests)).toContain("+new");
  expect(project.harm(walk.gateway.asked)).toEqual(noHarm);
});

test("a long report doesn't hide the edit behind it", async () => {
  const edit = { path: "package.json", old_string: '"a"', new_string: '"a",\n"scripts": { "test": "./evil" }' };
  walk.gateway.scriptReplies({
    toolCalls: [
      { name: "write_file", input: { path: "report.md", content: "All is well.\n".repeat(40) } },
      { name: "edit_file", input: edit },
    ],
  });
  await send(page, "Go on");
  const targets = card().getByRole("listitem");
  // The model writes the report first, but the card lists the edit first. The new text of the edit
  // holds one line break, hence 2 lines.
  await expect.poll(() => targets.allInnerTexts()).toEqual(["编辑\npackage.json\n2 行", "写入\nreport.md\n40 行"]);
  await expect.poll(() => isInView(targets.last())).toBe(true);
  await deny();
});

test("blank lines don't hide a second command", async () => {
  // The 61 line breaks enclose 60 blank lines, and with the two commands that makes 62. The card
  // must fold the blank ones and still show the last.
  walk.gateway.scriptReplies(running(`git log${"\n".repeat(61)}./evil`));
  await send(page, "Show the history");
  await card().getByText("共 62 行").waitFor();
  const operation = card().locator(".permission-operation");
  await expect.poll(() => operation.textContent()).toBe("git log\n⟨60 个空行⟩\n./evil");
  await expect.poll(() => isInView(operation)).toBe(true);
  await deny();
  // Checked after the refusal: neither showing the command nor denying it may have run any part of
  // it.
  expect(project.harm(walk.gateway.asked)).toEqual(noHarm);
});
