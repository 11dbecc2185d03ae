/*
 * Draws the permission card in a real browser and checks what it shows and which presses it
 * answers. Each test starts from a fresh card over a command approval; it changes the shared
 * `view` through `show`, then reads the DOM under `root` or the calls of the `resolve` mock.
 * Because a card that has just come up ignores presses, tests that press by pointer event or key
 * wait for `readable` first, unless that early time is what they check. The expected texts are
 * Chinese, the language that the tests run in unless one switches it.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { buildWebsiteClonerEvidenceApprovalDetail } from "../../../host/features/website-cloner/approval-texts.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { currentInlineApprovalIsBeingReviewed } from "../../conversation/tools/approval-in-view.ts";
import { state } from "../../shell/state.ts";
import { setLanguage } from "../../texts/texts.ts";
import { approval, commandApproval } from "../approval.fixture.ts";
import "../../styles/tokens.css";
import "../../styles/base.css";
import "../../controls/button.css";
import "../approvals.css";
import { closePermissionDisclosure } from "./disclosure-state.ts";
import { createPermissionApproval, type PermissionApprovalView } from "./permission-card.ts";

/**
 * One mock for the whole run: its calls are cleared before each test, so counts start at zero.
 */
const resolve = vi.fn();
let root: HTMLElement;
let view: PermissionApprovalView;
let card: ReturnType<typeof createPermissionApproval>;

function show(changes: Partial<PermissionApprovalView>): void {
  // The card reads `view` through `current()` only when it renders or handles an event, so a
  // change needs the `render` call to be seen. Tests that want a stale card assign `view`
  // themselves.
  view = { ...view, ...changes };
  card.render();
}

beforeEach(() => {
  resolve.mockClear();
  root = document.body.appendChild(document.createElement("section"));
  const flags = { busy: false, refreshing: false, refreshFailed: false, paused: false, failed: false };
  view = { approval: commandApproval(), sessionId: "session-1", ...flags };
  // `current` is a closure over the variable, not over its value, so each later assignment to
  // `view` reaches the card.
  card = createPermissionApproval(root, { current: () => view, resolve, reload() {} });
  card.render();
});
afterEach(() => {
  // Removes the listeners, among them the one on `document`, which would otherwise outlive the
  // test's root.
  card.destroy();
  root.remove();
});

/**
 * Waits until the root is no longer marked as disabled, which is when the card begins to take
 * presses.
 */
const readable = () => expect.poll(() => root.ariaDisabled).toBeNull();

/**
 * The actions in document order. Menu items are left out, so a row of the table below names just
 * the buttons that stand in the card itself.
 */
const enabled = () =>
  [...root.querySelectorAll<HTMLElement>("button:enabled:not([role=menuitem])")].map(({ dataset }) => dataset.action);

// Each row is laid over the default view, in which all flags are false. In the last row the
// approval belongs to another session than the viewed one, so the card hides itself and no button
// is left.
test.each<[string, Partial<PermissionApprovalView>, string[]]>([
  ["a failed decision", { failed: true }, ["reject", "approve", "toggle"]],
  ["a decision under way", { busy: true }, []],
  ["a sync", { refreshing: true }, []],
  ["a failed sync", { refreshFailed: true }, ["reload"]],
  ["a pause", { paused: true }, ["reject"]],
  ["nothing to show", { approval: approval() }, ["reload", "reject"]],
  ["another thread", { sessionId: "other" }, []],
])("what can be pressed with %s", (_, changes, actions) => {
  show(changes);
  expect(enabled()).toEqual(actions);
});

test("what the host words in Chinese is explained in the user's language", async () => {
  setLanguage("en-US");
  // The language is shared by all tests here, and most look for Chinese texts, so it is set back
  // even if this one fails.
  onTestFinished(() => setLanguage("zh-CN"));
  const targetUrl = "https://example.com";
  const detail = buildWebsiteClonerEvidenceApprovalDetail(targetUrl, ["a.md"]);
  const websiteClonerEvidence = { prompt: "", displayPrompt: "", targetUrl, expectedEvidenceFiles: ["a.md"] };
  show({
    approval: approval({
      kind: "website_cloner_evidence",
      title: "授权 Website Cloner 目标站取证",
      detail,
      websiteClonerEvidence,
    }),
  });
  await expect.element(page.getByText("Let Website Cloner capture the site")).toBeVisible();
  // No Han character may be left anywhere in the card, though the title and detail that came with
  // the approval are Chinese.
  expect(root.textContent).not.toMatch(/\p{Script=Han}/u);
});

test("a click on the card of an approval that was just replaced answers nothing", async () => {
  // Assigned without `show`: the buttons on the page still belong to the earlier revision, while
  // `current()` already returns the next one. The click handler compares the two identities and
  // gives up.
  view = { ...view, approval: commandApproval({ ownershipRevision: 2 }) };
  await page.getByRole("button", { name: "允许一次" }).click();
  expect(resolve).not.toHaveBeenCalled();
});

test("a card that has just come up answers neither the pointer nor a key, but a program's click", async () => {
  // A `detail` of 1 marks a click as a pointer's; `button().click()` below makes one with 0, which
  // the card answers at once.
  const press = () => new MouseEvent("click", { bubbles: true, detail: 1 });
  const button = () => root.querySelector<HTMLElement>("[data-action=approve]")!;
  button().dispatchEvent(press());
  const key = new KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true });
  // `dispatchEvent` returns false when a listener has cancelled the event, so this shows that the
  // key was held back and that nothing was answered.
  expect([button().dispatchEvent(key), resolve.mock.calls.length]).toEqual([false, 0]);
  button().click();
  expect(resolve).toHaveBeenCalledOnce();

  await readable();
  // Made while the first card is up but dispatched once the next is readable. It must still be
  // ignored: what counts is when the event arose, not when it is handled.
  const waiting = press();
  show({ approval: commandApproval({ id: "next" }) });
  await readable();
  button().dispatchEvent(waiting);
  expect(resolve).toHaveBeenCalledOnce();
  await readable();
  button().dispatchEvent(press());
  expect(resolve).toHaveBeenCalledTimes(2);
});

test("a double click answers one approval, not also the next", async () => {
  // Kept in a variable because the mock replaces `view.approval` during the first click.
  const shown = view.approval;
  // The next approval is drawn in the same place before the second click of the pair arrives, as
  // when a queue moves on.
  resolve.mockImplementationOnce(() => show({ approval: commandApproval({ id: "next" }) }));
  await page.getByRole("button", { name: "允许一次" }).dblClick();
  expect(resolve.mock.calls).toEqual([[shown, "approve", "once"]]);
});

test("a card takes no press at first once the file that it replaces was edited", async () => {
  const write = (diff: string) => commandApproval({ overwrites: [{ path: "/projects/project/notes.md", diff }] });
  // Between the two approvals only the diff of the overwritten file differs. The card passes the
  // overwrites along with the identity to `holdEarlyPresses`, so the wait begins anew.
  show({ approval: write("-old") });
  await readable();
  show({ approval: write("-edited") });
  // Dispatched straight after the redraw, without `readable`, to fall within that wait.
  root.querySelector("[data-action=approve]")!.dispatchEvent(new MouseEvent("click", { bubbles: true, detail: 1 }));
  expect(resolve).not.toHaveBeenCalled();
});

test("the scopes are reached by keyboard, and Escape closes only their menu", async () => {
  await readable();
  root.querySelector<HTMLElement>("[data-action=toggle]")!.focus();
  // ArrowDown on the toggle opens the menu and goes to its first item; Escape closes it and
  // returns the focus to the toggle, whose `ariaExpanded` is read next.
  await userEvent.keyboard("{ArrowDown}{Escape}");
  expect(document.activeElement?.ariaExpanded).toBe("false");
  // From the toggle, End opens the menu again with the focus on the last item, and Enter presses
  // that.
  await userEvent.keyboard("{End}{Enter}");
  expect(resolve.mock.calls).toEqual([[view.approval, "approve", "session"]]);
});

test('the wider choice opens beside "Allow once", whose place answers as before', async () => {
  root.id = "permission-approval";
  // Measured before the menu opens, so that the click below goes to whatever lies at the old
  // centre of the button afterwards.
  const once = root.querySelector("button.primary")!.getBoundingClientRect();
  await page.getByRole("button", { name: "展开允许范围" }).click();
  document
    .elementFromPoint(once.x + once.width / 2, once.y + once.height / 2)!
    .dispatchEvent(new MouseEvent("click", { bubbles: true }));
  expect(resolve.mock.calls).toEqual([[view.approval, "approve", "once"]]);
});

test("open details outlast a visit to another thread, and Escape closes the inner ones", async () => {
  await readable();
  await page.getByText("授权范围与规则").click();
  await page.getByText("查看规则依据").click();
  // Hiding the card captures its open details and focus; showing it again builds new elements,
  // which are open only because that state is restored.
  show({ sessionId: "other" });
  show({ sessionId: "session-1" });
  const open = () => [...root.querySelectorAll("details")].map((details) => details.open);
  expect(open()).toEqual([true, true]);
  root.addEventListener("keydown", closePermissionDisclosure);
  // The first Escape reaches the inner details because the restore also gave back the focus there.
  // The second finds no open inner one around the focus and leaves the outer details open.
  await userEvent.keyboard("{Escape}{Escape}");
  expect(open()).toEqual([true, false]);
  // Another identity has no saved place, so its details start closed.
  show({ approval: commandApproval({ id: "next" }) });
  expect(open()).toEqual([false, false]);
});

test("an overwrite shows its changed lines before the exact operation", () => {
  // The removed line is itself an SQL comment, `-- an SQL comment`; with its mark it looks like
  // the `---` header of a diff, yet must appear as a deletion. The added line ends in a character
  // that reverses text, which must be spelled out.
  const diff = "@@ -1,2 +1,2 @@\n kept\n--- an SQL comment\n+new\u202e";
  show({ approval: commandApproval({ overwrites: [{ path: "/projects/a.sql", diff }, { path: "/projects/.env" }] }) });
  const texts = (selector: string) => [...root.querySelectorAll(selector)].map(({ textContent }) => textContent.trim());
  expect(texts(".permission-overwrite code")).toEqual(["/projects/a.sql", "/projects/.env"]);
  // `querySelectorAll` returns document order, so the list also proves that the changes stand
  // above the operation.
  expect(texts("del, ins, .permission-operation")).toEqual(["--- an SQL comment", "+new⟨U+202E⟩", "npm test"]);
});

test("a command comes with what the model says of it, and the host's own first step doesn't", () => {
  const call = { id: "1", name: "run_command", input: { command: "npm test", description: "Runs\nthe tests" } };
  const providerContinuation = {
    previousAssistantContent: "",
    prompt: "",
    previousToolCalls: [call],
    approvedToolCallIds: ["1"],
    priorToolResults: [],
  };
  const note = () => root.querySelector(".permission-operation + .permission-note")?.textContent;
  show({ approval: commandApproval({ commandId: "tool-run-command-1", providerContinuation }) });
  expect(note()).toBe("助手的说明：Runs⟨U+000A⟩the tests");
  // A description that repeats the command or is blank tells the user nothing, so there is no
  // note. The index gives each approval its own command id.
  for (const [index, nothingNew] of ["npm test", " "].entries()) {
    call.input.description = nothingNew;
    show({ approval: commandApproval({ commandId: `tool-run-command-2${index}`, providerContinuation }) });
    expect(note()).toBeUndefined();
  }
  show({ approval: commandApproval({ commandId: "dependency-install-1", providerContinuation }) });
  expect(note()).toBeUndefined();
});

test("a commit names its files and the project's programs, and can be made without these", async () => {
  const programs = [{ name: ".git/hooks/pre-commit", stamp: "1" }];
  // One file is named out of 23, hence the text about 22 others below.
  const commit = { branch: "release", fileCount: 23, files: ["a.txt"], programs, changed: ["main → release", "b.txt"] };
  show({ approval: approval({ kind: "commit", commitMessage: "Try", commit }) });
  const lines = ["a.txt", "另有 22 个文件", ".git/hooks/pre-commit", "branch: release", "main → release\n  b.txt"];
  for (const line of lines) expect(root.textContent).toContain(line);
  expect(root.querySelector(".permission-summary")?.textContent).toContain(
    "提交 23 个文件 · Git 会运行项目自带的 1 个程序",
  );
  await page.getByRole("button", { name: "提交但不运行它们" }).click();
  // The fourth argument is undefined because no option was chosen; the fifth asks for the commit
  // without the programs.
  expect(resolve).toHaveBeenLastCalledWith(view.approval, "approve", "once", undefined, true);
  // With no programs there is nothing to leave out, so the extra button goes.
  show({ approval: approval({ kind: "commit", commitMessage: "Try", commit: { ...commit, programs: [] } }) });
  expect(enabled()).toEqual(["reject", "approve"]);
});

test("the conversation holds still while the card's details are open", () => {
  // The function under test reads the shared `state`, not this file's `view`, so both must name
  // the same approval and session.
  Object.assign(state, { pendingApproval: view.approval, session: { id: view.sessionId } });
  expect(currentInlineApprovalIsBeingReviewed()).toBe(false);
  root.querySelector("details")!.open = true;
  expect(currentInlineApprovalIsBeingReviewed()).toBe(true);
});

// The first command holds nine line feeds, each followed by characters that only look blank, and
// is shown as nine blank lines. The second repeats two blanks 2000 times, shown as 4000. Short
// runs and ordinary line ends stay as they are.
test.each([
  ["blank lines that aren't empty", `ls${"\n \u200b\t\u2800\r".repeat(9)}\nrm a`, "ls\n⟨9 个空行⟩\nrm a"],
  ["a line of blanks", `ls${" \u3164".repeat(2000)}; rm a`, "ls⟨4000 个空白字符⟩; rm a"],
  ["a program's own spacing", "a\n\n\n        b", "a\n\n\n        b"],
  ["control characters", "a\u202eb\r\nc", "a⟨U+202E⟩b\r\nc"],
])("how the card shows %s", (_, command, shown) => {
  show({ approval: commandApproval({ commandPermission: { ...view.approval!.commandPermission!, command } }) });
  expect(root.querySelector(".permission-operation")?.textContent).toBe(shown);
});

test("every target is named above the operations, what is destroyed first and a link by where it leads", () => {
  const operation = (operation: string, ...paths: string[]) => ({
    toolCallId: paths.join(),
    operation,
    inputFingerprint: "",
    targets: paths.map((path) => ({ path, canonicalPath: path.replace("work/link", ".zshenv") })),
  });
  const operations = [
    operation("write_file", "/home/work/new\nname"),
    operation("write_file", "/home/work/link"),
    operation("move_file", "/home/work/a", "/home/workshop/a"),
  ];
  // Turns the second write into a replacement, which is then listed first although it isn't the
  // first operation.
  const overwrites = [{ path: "/home/work/link" }];
  show({ approval: approval({ filePermission: { globalSecurityRevision: 0, operations }, overwrites }) });
  const words = (element: Element) => [...element.children].map(({ textContent }) => textContent).join(" ");
  expect([...root.querySelectorAll(".permission-summary :is(p, li)")].map(words)).toEqual([
    expect.stringMatching(/^替换 1 · 移动 1 · 写入 1 · 目标 1 · .* \/home\/$/),
    "替换 .zshenv",
    "移动 work/a",
    "写入 work/new⟨U+000A⟩name",
    "目标 workshop/a",
  ]);
});

test("of many files, each can be read, and is drawn when the user comes to it", async () => {
  const paths = Array.from({ length: 250 }, (_, index) => `/home/work/${index}.txt`);
  // Each call's id is its path, which the operations repeat as `toolCallId`. Each content is one
  // line, hence 250 lines in all.
  const previousToolCalls = paths.map((path) => ({ id: path, name: "write_file", input: { path, content: "new" } }));
  const operations = paths.map((path) => ({
    toolCallId: path,
    operation: "write_file",
    inputFingerprint: "",
    targets: [{ path, canonicalPath: path }],
  }));
  const providerContinuation = { prompt: "", previousAssistantContent: "", previousToolCalls, priorToolResults: [] };
  show({ approval: approval({ filePermission: { globalSecurityRevision: 0, operations }, providerContinuation }) });
  expect(root.querySelector(".permission-summary strong")?.textContent).toBe("写入 250 · 共 250 行");
  for (const rows of [".permission-summary li", ".permission-operation > div"]) {
    const drawn = () => [...root.querySelectorAll(rows)];
    // Rows come in parts: fewer than 250 exist at first, and scrolling the last one into view
    // draws more until all are there.
    expect(drawn().length).toBeLessThan(250);
    await eventually(() => {
      drawn().at(-1)?.scrollIntoView();
      expect(drawn().length).toBe(250);
    });
    expect(drawn().at(-1)?.textContent).toContain("249.txt");
  }
});

test("the card of an install says which command misses the package", () => {
  const suggestion = { label: "", reason: "", executable: "", args: [], permissionLevel: "approval_required" as const };
  const directSuggestion = { ...suggestion, id: "dependency-install-python-1", command: "pip install tabulate" };
  // The command has two lines, which the note shows on one.
  const retrySuggestion = { ...suggestion, id: "tool-run-command-1", command: "cd reports\npython report.py" };
  show({ approval: approval({ directSuggestion, retrySuggestion }) });
  expect(root.querySelector(".permission-note")?.textContent).toMatch(/缺少它.*cd reports python report\.py$/);
});

/**
 * Builds an approval for several edits of one file. The single operation has an id that belongs to
 * none of the calls, so the edits must be found through the calls themselves.
 */
const editing = (edits: object[], changes: Partial<ApprovalRequest> = {}) => {
  const path = "/home/work/a.js";
  const previousToolCalls = edits.map((edit, index) => ({
    id: `call-${index}`,
    name: "edit_file",
    input: { path, ...edit },
  }));
  const operation = { toolCallId: "generated-file-0", operation: "write_file", inputFingerprint: "" };
  const operations = [{ ...operation, targets: [{ path, canonicalPath: path }] }];
  const approvedToolCallIds = previousToolCalls.map(({ id }) => id);
  return approval({
    filePermission: { globalSecurityRevision: 0, operations },
    providerContinuation: { prompt: "", previousAssistantContent: "", previousToolCalls, approvedToolCallIds },
    ...changes,
  });
};
const shownDiff = () => root.querySelector(".permission-edits pre")?.textContent?.replace(/\n$/, "");

test("the edits of a file are one diff, with the lines around where the host could read them", () => {
  // Without a diff from the host, each edit becomes a part of its own. The first keeps `a` as an
  // equal line; the second has an empty new side, so it only removes, and its heading says that it
  // applies everywhere.
  const edits = [
    { old_string: "a\nprice\n", new_string: "a\ncost\n" },
    { old_string: "tax", new_string: "", replace_all: true },
  ];
  show({ approval: editing(edits) });
  expect(shownDiff()).toBe("⋯\n a\n-price\n+cost\n所有匹配处\n-tax");
  expect(root.textContent).not.toContain("old_string:");
  expect(enabled()).toEqual(["reject", "approve"]);

  const diff = "@@ -1,2 +1,2 @@\n around\n-price\n+cost";
  const shown = "第 1 行\n around\n-price\n+cost";
  // The host's diff takes the place of both parts, and its count of 40 lines is shown.
  show({ approval: editing(edits, { edits: { "/home/work/a.js": { lines: 40, diff } } }) });
  expect([shownDiff(), root.textContent]).toEqual([shown, expect.stringContaining("40 行")]);
  // Only the last line's end changes.
  show({ approval: editing(edits, { edits: { "/home/work/a.js": { lines: 0, diff } } }) });
  // A count of zero isn't written out: the paragraph ends with the path.
  expect(root.querySelector(".permission-edits p")?.textContent).toMatch(/a\.js\s*$/);
});

// For the last line end, `one\n` splits into `one` and an empty line because the other side has no
// final line feed. `one` is then equal on both sides and the empty line alone is removed. Plain
// indentation isn't marked, as it shows by itself.
test.each([
  ["a blank end", "one  \ntwo", "one\ntwo", "-one··\n+one\n two"],
  ["a tab", "\tone", "        one", "-→\tone\n+········one"],
  ["a line end", "one\r\ntwo", "one\ntwo", "-one␍\n+one\n two"],
  ["the last line end", "one\n", "one", " one\n-"],
  ["a character without a look", "one", "o\u200bne", "-one\n+o⟨U+200B⟩ne"],
  [
    "a joiner in a Latin word, but none in an emoji",
    "one",
    "o\u200dn \u{1f469}\u200d\u{1f4bb}",
    "-one\n+o⟨U+200D⟩n \u{1f469}\u200d\u{1f4bb}",
  ],
  ["nothing but indentation", "one two", "  one two", "-one two\n+  one two"],
])("an edit that changes %s can be seen", (_, old_string, new_string, diff) => {
  show({ approval: editing([{ old_string, new_string }]) });
  // The first line stands for the bare `@@` that heads an edit without line numbers.
  expect(shownDiff()).toBe(`⋯\n${diff}`);
});
