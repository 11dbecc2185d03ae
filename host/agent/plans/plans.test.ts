/*
 * Drives the planning code from tool calls to what is made of a plan: approvals, pending intents,
 * failure results, summaries, memory articles and deck folders. Small helpers build the calls and
 * plan them against real files in a test folder, so a test that edits `a.txt` must first put it
 * there with `existing`, unless an earlier call of the same reply writes it. Plans then go
 * straight into the next function, which checks that content and file hashes survive the handover.
 * Partial matches leave out fields that a case isn't about.
 */
import { hash } from "node:crypto";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, describe, expect, test } from "vitest";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { PendingIntent } from "../../../shared/agent/pending-intent.ts";
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { generatedFileText } from "../../actions/generated-content.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { filesystemActionPlanFromSuggestion } from "../side-effects/filesystem-action-plan.ts";
import { buildSideEffectCompletionSummary } from "./completion-summary.ts";
import { buildEditFileFailureToolResult } from "./edit-failure.ts";
import { buildToolCallHandlingPlan } from "./handling-plan.ts";
import { buildKnowledgeBaseWritePlan, normalizeKnowledgeBaseWritePlan } from "./knowledge-plan.ts";
import { buildSideEffectPlanFromPendingIntent } from "./pending-intent.ts";
import type { EditFileFailurePlan, WriteFilePlan } from "./plan-records.ts";
import { pptCorvantaDeliveryRoot, rewritePptCorvantaHtmlDeliveryPlan } from "./ppt-delivery.ts";
import { recoverToolCallsFromStreamedToolArgs } from "./streamed-calls.ts";
import { buildGeneratedContentBatchWriteApproval, buildGeneratedContentWriteApproval } from "./write-approvals.ts";
import { planFileChanges } from "./write-plans.ts";

/**
 * Set before each test, and read by the helpers only when they run. The `test.each` rows are built
 * earlier, while tests are collected, so they can't use it and name their files by relative path.
 */
let folder: string;
beforeEach(() => {
  folder = createTestFolder();
});

const call = (name: string, input: ToolCallUse["input"]): ToolCallUse => ({ id: crypto.randomUUID(), name, input });
/**
 * `more` is spread last, so it can add `replace_all` as well as override the path or put a value
 * of the wrong type in `new_string`.
 */
const edit = (old_string: string, new_string: string, more = {}) =>
  call("edit_file", { path: "a.txt", old_string, new_string, ...more });
const write = (path: string, content: string) => call("write_file", { path, content });
const plan = (...calls: ToolCallUse[]) => buildToolCallHandlingPlan(calls, folder);
const existing = (content: string | Buffer) => writeFileSync(join(folder, "a.txt"), content);

describe("edits", () => {
  test("two edits of one file both arrive, bound to the file that they were made from", async () => {
    existing("one two");
    // "1 two" exists only after the first edit, so the second must start from the planned text and
    // not from the disk. The absolute path also has to lead to the same entry as the relative one.
    const calls = [edit("one", "1"), edit("1 two", "1 2", { path: join(folder, "a.txt") })];
    // Two calls give one file. Its hash is that of "one two" on disk, not of the intermediate "1
    // two", because each later edit hands on the `editedFrom` that it started with.
    expect(await plan(...calls)).toMatchObject({
      type: "write_files",
      toolCalls: calls,
      files: [{ filename: "a.txt", content: "1 2", editedFrom: hash("sha256", "one two") }],
    });
  });

  test("an edit applies to the file that the same reply writes, and one that no longer applies fails", async () => {
    // The second call turns the planned "draft" into "final", so the third finds nothing, although
    // the same edit would have matched one step earlier.
    const calls = [write("a.txt", "draft"), edit("draft", "final"), edit("draft", "other")];
    const { files, failures } = await planFileChanges(calls, folder);
    // The exact match shows that no `editedFrom` is set: this text began as a write, so there is
    // no version on disk to bind it to.
    expect(files).toEqual([{ destinationDirectory: folder, filename: "a.txt", content: "final", contentKind: "text" }]);
    expect(failures).toMatchObject([{ toolCall: calls[2], matchCount: 0 }]);
  });

  test("the rest of the file and the replacement stay literally as they are, up to the approved write", async () => {
    // Each part could be lost on the way: the byte order mark in decoding, the fence in clean-up
    // of generated content, and "$&" in a regular replace, which would expand it.
    existing("\uFEFF```\r\nprice price\r\n```");
    const edited = (await plan(edit("price", "$& $1", { replace_all: true }))) as WriteFilePlan;
    const { suggestion } = buildGeneratedContentWriteApproval("session", "turn", edited);
    expect(filesystemActionPlanFromSuggestion(suggestion)).toMatchObject({
      content: "\uFEFF```\r\n$& $1 $& $1\r\n```",
      replaces: edited.editedFrom,
    });
    // The hash must also survive being held as a pending intent, or a later write would no longer
    // be bound to the file that was edited.
    const intent = { ...edited, id: "intent", kind: "save_generated_file" } as unknown as PendingIntent;
    expect(buildSideEffectPlanFromPendingIntent(intent)).toMatchObject({ editedFrom: edited.editedFrom });
  });

  // Columns are file, old text, new text and result. In the third row "\nb" is searched as
  // "\r\nb", so no lone "\r" stays behind. The fourth file has two CRLF among three line ends and
  // counts as mostly CRLF, yet "c\nd" is found on the second, literal try, and its replacement
  // keeps "\n".
  test.each([
    ["a\r\nb\r\nc\r\n", "a\nb", "1\n2\n3", "1\r\n2\r\n3\r\nc\r\n"],
    ["a\r\nb\r\n", "a", "a\nnew", "a\r\nnew\r\nb\r\n"],
    ["a\r\nb\r\n", "\nb", "", "a\r\n"],
    ["a\r\nb\r\nc\nd", "c\nd", "1\n2", "a\r\nb\r\n1\n2"],
    ["a\r\nb", "\r\n", "\n", "a\nb"],
    ["a\nb", "a", "1\n2", "1\n2\nb"],
  ])("in %j, %j is found and replaced in the file's line ending", async (before, oldText, newText, content) => {
    existing(before);
    expect(await plan(edit(oldText, newText))).toMatchObject({ content });
  });

  test("a file in another encoding is edited as what read_file shows", async () => {
    // These bytes aren't UTF-8, so the edit goes through the detected encoding and is planned only
    // because encoding the text again gives the same bytes.
    existing(Buffer.from("b1e0bac52cc3fbb3c60a312c41b9c9", "hex"));
    expect(await plan(edit("名称", "简称"))).toMatchObject({ content: "编号,简称\n1,A股" });
  });

  test("a file that is replaced whole keeps its line ending", async () => {
    existing("a\r\nb\r\n");
    const replaced = (await plan(write("a.txt", "1\n2"))) as WriteFilePlan;
    // The plan already holds "1\r\n2"; the final line break is added here and has to follow the
    // same ending.
    expect(generatedFileText(replaced)).toBe("1\r\n2\r\n");
  });

  // Matches are counted without overlaps, so "aa" occurs twice in "aaaa". Only the boolean true
  // allows several matches, not the string "true". A count of 0 means that the text was searched
  // in vain, null that no search took place.
  test.each([
    ["aaaa", edit("aa", "b"), "old_string matched 2 times", 2],
    ["aaaa", edit("aa", "b", { replace_all: "true" }), "old_string matched 2 times", 2],
    ["text", edit("", "b", { replace_all: true }), "old_string was not found", 0],
    ["text", edit("text", "b", { path: "missing.txt" }), "file not found or unreadable", null],
    ["text", edit("text", "b", { path: "." }), "file not found or unreadable", null],
    [Buffer.from([0x61, 0x00, 0xe3]), edit("a", "b"), "file not found or unreadable", null],
    ["text", edit("text", "b", { new_string: 1 }), "missing required edit_file arguments", null],
  ])("failure %#: %s", async (content, toolCall, reason, matchCount) => {
    existing(content);
    expect(await plan(toolCall)).toMatchObject({ type: "edit_file_failed", reason, matchCount });
  });
});

test("a file that would hold the host is not edited, and the model is told another way", async () => {
  // 5 MiB is over the 4 MiB limit for edits. The size comes from the file's stats, so the file is
  // turned down before it is read.
  existing("x".repeat(5 * 1024 * 1024));
  const failure = (await plan(edit("x", "y"))) as EditFileFailurePlan;
  expect(failure).toMatchObject({ type: "edit_file_failed", reason: "the file is too large" });
  expect(buildEditFileFailureToolResult(failure, true).content).toContain("run_command");
});

describe("the one plan of a reply", () => {
  const build = call("run_command", { command: " npm run build " });
  const list = call("run_command", { command: "ls" });

  test("a write wins over a command before it", async () => {
    // The folder `site` need not exist yet. The fence around the content is removed, and the kind
    // follows from the `.html` extension.
    expect(await plan(build, write("site/index.html", "```html\n<p>\n```"))).toMatchObject({
      type: "write_file",
      destinationDirectory: join(folder, "site"),
      content: "<p>",
      contentKind: "html",
    });
  });

  test("calls that form no plan are passed over", async () => {
    // The first two lack their content and `ls` only reads, so planning has to go on to the last
    // call. Its command comes out trimmed.
    const calls = [call("kb_propose_write", { article_id: "a" }), call("write_file", { path: "a" }), list, build];
    expect(await plan(...calls)).toMatchObject({ toolCall: build, suggestion: { command: "npm run build" } });
  });

  test("a command that only reads is planned only when it needs approval", async () => {
    expect(await plan(list)).toBeNull();
    // The third argument decides whether a command needs approval; here it says yes to everything.
    expect((await buildToolCallHandlingPlan([list], folder, () => true))?.type).toBe("run_command");
  });

  test("a transfer becomes the host's own action", async () => {
    // The structured plan counts, and the command text beside it is disregarded.
    const action_plan = { kind: "move_directory", sourcePath: "/a", destinationPath: "/b" };
    const planned = await plan(call("run_command", { operation: "move_directory", command: "ignored", action_plan }));
    // The type check narrows the union and still fails the test for another plan or null, since
    // false doesn't equal the action.
    expect(planned?.type === "run_command" && filesystemActionPlanFromSuggestion(planned.suggestion)).toEqual(
      action_plan,
    );
  });
});

test("a batch approval binds every file, and refuses a relative path", () => {
  // Three files in two folders, the last two with the same path. The folders are counted once
  // each, hence "1 more", while each file keeps an operation of its own.
  const files = ["a", "b", "b"].map((name) => ({
    destinationDirectory: join(folder, name),
    filename: "f",
    content: "",
    contentKind: "text",
  }));
  const { approvalRequest } = buildGeneratedContentBatchWriteApproval("session", "turn", files);
  expect(approvalRequest.detail).toContain(`${join(folder, "a")} and 1 more directories`);
  expect(approvalRequest.filePermission?.operations[1]?.targets[0]?.canonicalPath).toBe(join(folder, "b", "f"));
  const relative = [{ ...files[0]!, destinationDirectory: "out" }];
  // The path check doesn't depend on the file permission, which is turned off here.
  expect(() => buildGeneratedContentBatchWriteApproval("session", "turn", relative, false)).toThrow("Unsafe file path");
});

test("a failed run is never summed up as done", async () => {
  const record = {
    label: "Run command",
    status: "failed",
    stdout: "",
    stderr: " disk full ",
    exitCode: 1,
  } as ExecutionRecord;
  // A prepared success text is set on purpose: the failed record must override it, and only the
  // completed one may show it.
  const written = { ...((await plan(write("a.txt", ""))) as WriteFilePlan), completionSummary: "Done." };
  expect(buildSideEffectCompletionSummary(written, record)).toBe(`❌ 失败：a.txt 未能写入 ${folder}。 disk full`);
  expect(buildSideEffectCompletionSummary(written, { ...record, status: "completed" })).toBe("Done.");
  expect(buildSideEffectCompletionSummary((await plan(call("run_command", { command: "make" })))!, record)).toMatch(
    /^❌.*exit 1/,
  );
});

test("a memory goes to its canonical article without front matter and headings", () => {
  const content = "---\ntags: [a]\n---\n# Title\n\n Use tabs. \n";
  // The tag that isn't a string is dropped.
  const asked = buildKnowledgeBaseWritePlan(call("kb_propose_write", { articleId: "mine", content, tags: ["a", 1] }))!;
  // Without a canonical article the content stays whole, front matter included, and the mode is
  // "replace" though the call names none.
  expect(normalizeKnowledgeBaseWritePlan(asked, () => null)).toMatchObject({ mode: "replace", tags: ["a"], content });
  // Article, title, mode and heading now come from the intent, and just the body text of the
  // memory is kept.
  const intent = { articleId: "decisions", title: "Tabs", mode: "append", heading: null } as const;
  expect(normalizeKnowledgeBaseWritePlan(asked, () => intent)).toMatchObject({ ...intent, content: "Use tabs." });
});

test("each turn has its own folder for a deck", async () => {
  // The deck lies at the top of the workspace, so it lands directly in the delivery root and not
  // in a folder below it.
  const moved = rewritePptCorvantaHtmlDeliveryPlan(await plan(write("deck.html", "")), folder, "session", "turn");
  expect(moved).toMatchObject({ destinationDirectory: pptCorvantaDeliveryRoot(folder, "session", "turn") });
  expect(moved).not.toMatchObject({ destinationDirectory: pptCorvantaDeliveryRoot(folder, "session", "next") });
});

test("streamed arguments become calls in order; nameless ones only where one tool fits best", () => {
  // Index 1 has no name and its lone `pattern` fits no single tool best, so it is dropped. Index 3
  // has a name, but its JSON is cut off. The ids keep the streamed index, which is why they jump
  // from 0 to 2.
  const calls = recoverToolCallsFromStreamedToolArgs([
    { index: 2, argumentsText: '{"path":"a","content":"b"}' },
    { index: 0, name: "grep_search", argumentsText: '{"pattern":"a"}' },
    { index: 1, argumentsText: '{"pattern":"a"}' },
    { index: 3, name: "read_file", argumentsText: '{"path":' },
  ]);
  expect(calls.map(({ id, name }) => `${id} ${name}`)).toEqual([
    "streamed-tool-0 grep_search",
    "streamed-tool-2 write_file",
  ]);
});
