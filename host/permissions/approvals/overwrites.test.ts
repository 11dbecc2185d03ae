/*
 * Checks what an approval tells of the files that writes, edits and scans would change, and that a
 * file which changed in the meantime is not replaced unseen. A test puts files into a thread's
 * workspace, asks with scripted tool calls, and reads the overwrites or edits of the approval that
 * waits. Where the answer matters too, the disk is changed after the question and before or during
 * the approval, then files and tool results are compared. That order is the point of those tests:
 * a change made before the question would simply be part of what is shown.
 */
import { existsSync, readFileSync, renameSync, rmSync, symlinkSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { edit, startThread, write } from "./approvals.fixture.ts";

/**
 * Accepts any string: the tests require that an overwrite carries a stamp, not how one is made.
 */
const stamp = expect.any(String);

test("a write's approval shows what it changes in the files that exist, but nothing of a secret", async () => {
  const thread = await startThread();
  // The long file has 60,000 lines of five characters, 300,000 in all, and is expected without a
  // diff although it is no secret. The file new.md is written too, but doesn't exist yet, so it
  // isn't among the overwrites.
  const existing = { "notes.md": "one\ntwo\n", "secrets.txt": "hunter2\n", "long.txt": "line\n".repeat(60_000) };
  for (const [name, text] of Object.entries(existing)) writeFileSync(join(thread.workspace, name), text);
  const toolCalls = [...Object.keys(existing), "new.md"].map((name) => write(name, "one\nthree\n"));
  await thread.ask("rewrite them", { toolCalls });

  expect(thread.approval()?.overwrites).toEqual([
    { path: join(thread.workspace, "notes.md"), diff: "@@ -1,2 +1,2 @@\n one\n-two\n+three", stamp },
    { path: join(thread.workspace, "secrets.txt"), stamp },
    { path: join(thread.workspace, "long.txt"), stamp },
  ]);
});

test.each([
  ["a link to a secret", "notes.md"],
  ["a file that a rule guards", "diary.md"],
])("nothing of %s is shown or stored", { tags: "posix" }, async (_, name) => {
  const thread = await startThread({ files: { ".env": "hunter2\n", "diary.md": "hunter2\n" } });
  // The name of the link gives nothing away, so a diff can only be held back by looking at its
  // target. The approval still names the link's path, not that of the target.
  symlinkSync(".env", join(thread.workspace, "notes.md"));
  thread.setRules("files", { ask: [join(thread.workspace, "diary.md")] });
  await thread.ask("rewrite it", { toolCalls: [write(name, "new\n")] });

  expect(thread.approval()?.overwrites).toEqual([{ path: join(thread.workspace, name), stamp }]);
  await thread.decide("reject");
  // The log is read as raw text after the refusal, so it covers the events of both the question
  // and the decision.
  expect(readFileSync(thread.host.getSessionEventLog(thread.sessionId).path, "utf8")).not.toContain("hunter2");
});

test("a batch that writes a file twice announces its overwrite once", async () => {
  const thread = await startThread({ files: { "diary.md": "private\n", "notes.md": "old\n" } });
  thread.setRules("files", { ask: [join(thread.workspace, "diary.md")] });
  // The guarded diary.md makes this a file access approval for the whole batch. Its edit is no
  // overwrite, and the two writes to notes.md become one entry.
  const toolCalls = [edit("diary.md", "private", "mine"), write("notes.md", "one\n"), write("notes.md", "two\n")];
  await thread.ask("rewrite them", { toolCalls });

  expect(thread.approval()?.kind).toBe("file_access");
  expect(thread.approval()?.overwrites).toEqual([{ path: join(thread.workspace, "notes.md"), stamp }]);
});

test("a scan's approval names the reports of an earlier scan, which it replaces", async () => {
  const thread = await startThread({ files: { "java-candidates.csv": "with my notes\n", "cv.pdf": "" } });
  // No tool call is scripted here: the report's path has to follow from the words of the prompt.
  await thread.ask(`scan the PDF resumes in ${thread.workspace}/ for Java, as CSV`);
  expect(thread.approval()?.overwrites).toEqual([{ path: join(thread.workspace, "java-candidates.csv"), stamp }]);
});

test("an edit's approval shows its changed lines whole with those around them, but nothing of a secret", async () => {
  const files = { "notes.md": `1\r\n2\r\n${"long ".repeat(100)}\r\n4\r\n`, "secrets.txt": "hunter2\nname\n" };
  const thread = await startThread({ files });
  await thread.ask("edit them", {
    toolCalls: [edit("notes.md", "long \n", "\n"), edit("secrets.txt", "name", "title")],
  });
  // The third line holds the word 100 times and the edit takes one away, which leaves 99. The edit
  // is written with \n and the file has \r\n, yet it must match, and the diff keeps the \r of each
  // line.
  const long = "long ".repeat(99);
  expect(thread.approval()?.edits).toEqual({
    [join(thread.workspace, "notes.md")]: {
      lines: 1,
      diff: `@@ -1,4 +1,4 @@\n 1\r\n 2\r\n-${long}long \r\n+${long}\r\n 4\r`,
    },
    [join(thread.workspace, "secrets.txt")]: { lines: 1 },
  });
});

test("an edit isn't announced as an overwrite, but by the lines that it changes", async () => {
  // The pair of lines is repeated 20 times, so replacing every "two" changes 20 lines. The file
  // also begins with a byte order mark.
  const thread = await startThread({ files: { "notes.md": `\ufeff${"one\ntwo\n".repeat(20)}` } });
  const { name, input } = edit("notes.md", "two", "three");
  await thread.ask("change it", { toolCalls: [{ name, input: { ...input, replace_all: true } }] });
  expect(thread.approval()).toMatchObject({
    overwrites: [],
    edits: { [join(thread.workspace, "notes.md")]: { lines: 20 } },
  });
});

test.each<{ what: string; files: Record<string, string>; ask: string[] }>([
  { what: "changed", files: { "notes.md": "old\n" }, ask: [] },
  { what: "appeared", files: {}, ask: [] },
  { what: "changed under a rule that asks", files: { "notes.md": "old\n" }, ask: ["notes.md"] },
])("a write asks again for a file that $what while it waited", async ({ files, ask }) => {
  // Nobody touches other.md. It is there to show that one changed file holds back the whole batch,
  // not just its own write.
  const thread = await startThread({ files: { "other.md": "other\n", ...files } });
  const path = join(thread.workspace, "notes.md");
  thread.setRules("files", { ask: ask.map((name) => join(thread.workspace, name)) });
  const toolCalls = [write("notes.md", "new\n"), write("other.md", "new\n")];
  await thread.ask("rewrite them", { toolCalls }, { text: "Rewritten." });
  writeFileSync(path, "the user's own\n");
  await thread.approve();

  expect([thread.file("notes.md"), thread.file("other.md")]).toEqual(["the user's own\n", "other\n"]);
  // The new question compares with the text that is on disk now, so the user's own line appears as
  // removed. Under a rule that asks, the file is marked as changed but its text stays hidden.
  const changed = thread.approval()?.overwrites?.filter(({ changedMeanwhile }) => changedMeanwhile);
  expect(changed?.map(({ path, diff }) => [path, diff])).toEqual([
    [path, ask.length > 0 ? undefined : expect.stringContaining("-the user's own")],
  ]);

  // The renewed question has to be on disk before the restart, or there would be nothing to
  // approve after it. The second approval then goes through, as the file has not changed again.
  await thread.host.saved();
  await thread.restart();
  await thread.approve();
  expect([thread.file("notes.md"), thread.answer(), ...thread.statuses()]).toEqual([
    "new\n",
    "Rewritten.",
    "completed",
  ]);
  expect(thread.takenSlots()).toBe(0);
});

test("a change that keeps a file's size and time is seen", async () => {
  const thread = await startThread({ files: { "notes.md": "old\n" } });
  const path = join(thread.workspace, "notes.md");
  utimesSync(path, 1000, 1000);
  await thread.ask("rewrite it", { toolCalls: [write("notes.md", "new\n")] });
  writeFileSync(path, "own\n");
  // Both texts are four bytes long and the time is set back to the same second, so neither size
  // nor time tells them apart.
  utimesSync(path, 1000, 1000);
  await thread.approve();
  expect([thread.file("notes.md"), thread.approval()?.overwrites]).toMatchObject([
    "own\n",
    [{ changedMeanwhile: true }],
  ]);
});

test.each([[[]], [["other.md"]]])("a file that changed after the click is not replaced (rules: %j)", async (ask) => {
  const thread = await startThread({ files: { "notes.md": "old\n", "other.md": "other\n" } });
  const { host, workspace } = thread;
  thread.setRules("files", { ask: ask.map((name) => join(workspace, name)) });
  const toolCalls = [write("notes.md", "new\n"), edit("other.md", "other", "edited")];
  await thread.ask("rewrite them", { toolCalls }, { text: "It had changed." });
  const { claimSideEffect } = host;
  // The file changes inside the first claim, when the approval is already being carried out. That
  // is too late for a new question, so the write itself has to fail and tell the model why.
  vi.spyOn(host, "claimSideEffect").mockImplementationOnce((...claim) => {
    writeFileSync(join(workspace, "notes.md"), "own\n");
    return claimSideEffect(...claim);
  });
  await thread.approve();
  expect(thread.file("notes.md")).toBe("own\n");
  expect(thread.toolResults()[0]).toContain("has changed since the write was approved");
});

test.each([
  ["changed", (path: string) => writeFileSync(path, "own line\nold\n"), "has changed since"],
  ["deleted", rmSync, "is gone since"],
])("an edit whose file was %s while its card waited says so", async (_what, change, reason) => {
  const thread = await startThread({ files: { "notes.md": "old\n" } });
  await thread.ask("edit it", { toolCalls: [edit("notes.md", "old", "new")] }, { text: "It had changed." });
  change(join(thread.workspace, "notes.md"));
  await thread.approve();
  expect(thread.toolResults()).toEqual([expect.stringContaining(reason)]);
  expect(thread.toolResults()[0]).not.toContain("differs from the original");
  // The user's timeline has to give the same reason as the model's tool result, in a single failed
  // row.
  const rows = thread.session().taskTimeline?.filter(({ toolRef }) => toolRef?.actionKind === "write");
  expect(rows?.map(({ status, detail }) => [status, detail])).toEqual([["failed", expect.stringContaining(reason)]]);
});

test("an approval may write over what it has just written itself", async () => {
  const thread = await startThread({ files: { "diary.md": "private\n" } });
  thread.setRules("files", { ask: [join(thread.workspace, "diary.md")] });
  // After the first call the file no longer is what the user was shown. Changes made by the batch
  // itself must not count as someone else's, or the second and third call would fail.
  const toolCalls = [edit("diary.md", "private", "mine"), write("diary.md", "one\n"), write("diary.md", "two\n")];
  await thread.ask("rewrite it", { toolCalls }, { text: "Rewritten." });
  await thread.approve();
  expect(thread.file("diary.md")).toBe("two\n");
});

test.each<{
  what: string;
  files: Record<string, string>;
  change(text: string): ReturnType<typeof write | typeof edit>;
}>([
  { what: "overwrite", files: { "notes.md": "old" }, change: (text) => write("notes.md", text) },
  { what: "create", files: {}, change: (text) => write("notes.md", text) },
  { what: "edit", files: { "notes.md": "old" }, change: (text) => edit("notes.md", "old", text) },
])(
  "of two threads that are approved at once to $what a file, one is told that it failed",
  async ({ files, change }) => {
    const thread = await startThread({ files });
    const { host, gateway } = thread;
    // Under another name of the folder, the two don't even wait for each other's lease.
    const alias = join(createTestFolder(), "alias");
    symlinkSync(thread.workspace, alias);
    await thread.ask("change it", { toolCalls: [change("first")] });
    const other = host.createSessionDraft(alias).id;
    // The first reply is the other thread's tool call, the two after it are the closing answers of
    // both threads. With the first question that makes the four requests awaited below.
    gateway.scriptReplies({ toolCalls: [change("second")] }, { text: "Done." }, { text: "Done." });
    await host.enqueuePrompt({ sessionId: other, mutationId: "other", prompt: "change it", attachments: [] });
    await eventually(() => expect(host.pendingApprovalBySession.size).toBe(2));
    await thread.rested();

    const approvals = [...host.pendingApprovalBySession.values()];
    await Promise.all(
      approvals.map(({ sessionId, id }) => host.resolveApproval({ sessionId, approvalId: id, decision: "approve" })),
    );
    await eventually(() => expect(thread.requests()).toHaveLength(4));
    // Keeps the requests whose tool result doesn't report a change and takes from each the text
    // that its call wanted to write. Exactly one may remain, and its text must be what the file
    // holds: if "second" won, the list is ["second"].
    const toldAsWritten = thread
      .requests()
      .filter(({ turns }) => turns.some((turn) => turn.kind === "result" && !turn.text.includes("has changed since")))
      .map(({ turns }) => JSON.stringify(turns.find(({ kind }) => kind === "call")).match(/first|second/)?.[0]);
    expect(toldAsWritten).toEqual([thread.file("notes.md")?.trim()]);
  },
);

test("a write doesn't build a workspace anew that was renamed while its card waited", async () => {
  const thread = await startThread();
  // The folder docs doesn't exist, so the write has to create it. Creating missing parents without
  // a check would bring back the workspace at its old path too.
  await thread.ask("write it", { toolCalls: [write("docs/notes.md", "new\n")] }, { text: "The folder is gone." });
  renameSync(thread.workspace, join(createTestFolder(), "renamed"));
  await thread.approve();
  expect(existsSync(thread.workspace)).toBe(false);
  expect(thread.toolResults()).toEqual([expect.stringMatching(/failed.*workspace folder is gone/)]);
});
