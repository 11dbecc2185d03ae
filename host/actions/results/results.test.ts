/*
 * Exercises the result modules on small invented records, from raw command output to the blocks
 * and reports built from it. Most cases are tables whose rows pin a boundary between two
 * neighbouring outcomes, such as a missing package against a missing local file. Suggestions come
 * from the shellCommand fixture or from the real local action builder, and recordOf turns an
 * outcome into a full record.
 */
import { describe, expect, test } from "vitest";
import type { ExecutionArtifact } from "../../../shared/agent/execution-record.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { recordOf, shellCommand } from "../commands.fixture.ts";
import { buildLocalActionCommand } from "../local/local-action-command.ts";
import { inferToolActionAdapterId } from "./action-adapters.ts";
import { buildApprovalBlocks } from "./approval-block.ts";
import { classifyCommandExecutionRecord, classifyCommandExecutionResult } from "./classify-outcome.ts";
import { buildExecutionBlocks, buildExecutionSummary } from "./execution-message.ts";
import { extractFailureExcerpt } from "./failure-excerpt.ts";
import { redactSensitiveText } from "./redact.ts";
import type { RunOutcome } from "./run-record.ts";
import { buildToolActionResultFromCommandRecord } from "./tool-action-result.ts";
import { classifyNativeWebFailure } from "./web-failure.ts";

/**
 * Built by the real builder, because a handwritten `Fetch-Url "x"` is not recognised as a web
 * command; the adapter table below pins that.
 */
const fetching = buildLocalActionCommand({ type: "read-web", sourceUrl: "https://example.org" });
/**
 * recordOf makes a failed record unless told otherwise, so the successful cases spread this in.
 */
const done = { status: "completed", exitCode: 0 } as const;

describe("classifying", () => {
  // Rows without a status are failures. Several come in pairs that differ in one respect: the same
  // kind of message is a missing dependency in a failure, but unknown after a timeout and a
  // success when the command completed. A row that leaves out the name expects the result to have
  // none.
  test.each<[string, Partial<RunOutcome>, string, string?]>([
    ["python a.py", { stderr: "ModuleNotFoundError: No module named 'docx'" }, "dependency_missing", "python-docx"],
    ["python a.py", { stderr: "ImportError: DLL load failed" }, "python_runtime_error"],
    ["python3 a.py", { stderr: "No module named '--index-url'" }, "unknown_error"],
    ["node a.js", { stderr: "Error: Cannot find module '@scope/name/deep'" }, "dependency_missing", "@scope/name"],
    ["node a.js", { stderr: "Error: Cannot find module './local'" }, "unknown_error"],
    ["grep --binary-files=x a", { stderr: "grep: unknown binary-files type" }, "unknown_error"],
    ["python a.py", { status: "timeout", exitCode: null, stderr: "No module named 'ujson'" }, "unknown_error"],
    ["rg x", { stderr: "zsh:1: command not found: rg", exitCode: 127 }, "cli_missing", "rg"],
    ["npm run build", { stderr: "ENOENT: no such file, open 'data.json'" }, "unknown_error"],
    ["x", { summary: "Failed to start Run: spawn /bin/zsh ENOENT", exitCode: null }, "cli_missing", "zsh"],
    ["cat build.log", { ...done, stdout: "error: No module named 'x'" }, "success"],
    ["python a.py", { ...done, stderr: "Warning: No module named 'ujson', using json" }, "success"],
  ])("%s with %j is %s", (command, outcome, kind, dependencyName?) => {
    const suggestion = shellCommand(command);
    const result = classifyCommandExecutionResult(recordOf(suggestion, outcome), suggestion);
    expect([result.kind, result.dependencyName]).toEqual([kind, dependencyName]);
  });

  test("a rewritten record keeps its exit code and explains itself when stderr is empty", () => {
    const suggestion = shellCommand("python a.py");
    // The message sits in stdout on purpose: stderr stays empty, so the excerpt has to fill it,
    // and 7 differs from the fallback code 1.
    const record = recordOf(suggestion, { stdout: "No module named pandas", exitCode: 7 });
    expect(classifyCommandExecutionRecord(record, suggestion)).toMatchObject({
      summary: "Missing Python dependency: pandas.",
      stderr: expect.stringContaining("No module named pandas"),
      exitCode: 7,
    });
  });

  test("the excerpt stands around the first marker", () => {
    // The marker is at index 10 of 30, far enough from both ends that neither limit of the excerpt
    // is clipped.
    const lines = Array.from({ length: 30 }, (_, index) => (index === 10 ? "Error: here" : `${index}`));
    // The input is joined with CRLF and the expectation with LF, which also pins that line ends
    // are normalized.
    expect(extractFailureExcerpt(lines.join("\r\n"))).toBe(lines.slice(8, 18).join("\n"));
  });

  test.each([
    ["fetch", "The operation was aborted", "Fetch stage timed out"],
    ["search", "HTTP 429", "Search stage hit rate limits"],
    ["fetch", "Domain is blocked", "Fetch stage failed"],
    ["write", "timeout", "Write stage failed"],
  ] as const)("a %s that fails with %j", (stage, message, prefix) => {
    // The wording depends on stage and message together: an abort counts as a timeout while
    // fetching, but "timeout" in the write stage remains a plain failure.
    expect(classifyNativeWebFailure(stage, new Error(message)).stderrPrefix).toBe(prefix);
  });
});

// Several rows would suit more than one adapter or test the tolerance of a pattern. The clone has
// two spaces and a dependency label, and `move-item` is in lower case behind a leading space. The
// two moves differ in their label, which alone decides between edit and write.
test.each([
  [buildLocalActionCommand({ type: "write-file", destinationDirectory: "/w" }), "filesystem.node"],
  [fetching, "command.fetch"],
  [shellCommand('Fetch-Url "x"', { label: "Fetch URL contents" }), "command.shell"],
  [shellCommand("git  clone x", { label: "Install dependency" }), "command.download"],
  [shellCommand(" move-item a b", { label: "重命名" }), "command.edit"],
  [shellCommand("Move-Item a b"), "command.write"],
  [shellCommand("git diff", { id: "verify-git-diff" }), "command.verification"],
])("the first matching adapter takes $command", (suggestion, adapterId) => {
  expect(inferToolActionAdapterId(suggestion)).toBe(adapterId);
});

test("a web result names each link once, eight at most; a timeout is a failure without an error", () => {
  // Ten links to nine different pages, with page 0 given twice. The link text is nothing but an
  // entity, which is stripped, so each label falls back to its address.
  const stdout = [0, 0, 1, 2, 3, 4, 5, 6, 7, 8].map((page) => `[&amp;](https://e.org/${page})`).join(" ");
  const { artifacts } = buildToolActionResultFromCommandRecord(recordOf(fetching, { ...done, stdout }), fetching);
  // The last character of each address is its page number. The string shows at once that page 0
  // appears once, that order is kept and that page 8 falls beyond the limit.
  expect(artifacts.map(({ label }) => label?.slice(-1)).join("")).toBe("01234567");
  const late = buildToolActionResultFromCommandRecord(recordOf(fetching, { status: "timeout" }), fetching);
  // The report folds a timeout into "failed", whereas the error is derived from the record's own
  // status and stays null.
  expect(late).toMatchObject({ status: "failed", error: null });
});

describe("messages", () => {
  test("a command shows its cut streams and six changed files; a web result shows no stdout", () => {
    // Index 0 is the read and 1 to 8 are the created files, so the index in the path tells which
    // of them were shown.
    const artifacts = ["read", ...Array(8).fill("created")].map(
      (kind, index): ExecutionArtifact => ({ path: `/w/${index}`, kind, added: null, removed: null }),
    );
    // 801 characters are one more than the summary allows, the blank stderr must not open a
    // section, and the null exit code must print as n/a.
    const record = recordOf(shellCommand("x"), { stdout: "y".repeat(801), stderr: " ", exitCode: null, artifacts });
    expect(buildExecutionSummary(record)).toBe(
      `Command: x\nStatus: failed\nExit code: n/a\n\nStdout:\n${"y".repeat(800)}\n...[truncated]`,
    );
    const labels = buildExecutionBlocks(record).flatMap((block) => (block.kind === "file" ? block.label : []));
    // The read at 0 is skipped without costing a place, and 7 and 8 fall to the limit of six.
    expect(labels.join("")).toBe("123456");

    const page = recordOf(fetching, { ...done, stdout: "# Page" });
    expect(buildExecutionSummary(page)).not.toContain("# Page");
    // Index 1, because the runtime block comes first.
    expect(buildExecutionBlocks(page)[1]).toEqual({ kind: "markdown", text: "# Page" });
  });

  test.each([
    [{ kind: "ppt_stage" }, "pending", true],
    [{ kind: "ppt_stage" }, "approved", false],
    [{ kind: "command" }, "pending", false],
    [{ kind: "kb_write", knowledgeBase: {} }, "pending", true],
    [{ kind: "kb_write", knowledgeBase: { batch: [{}] } }, "pending", false],
  ] as const)("%j, %s, is a document to review: %s", (approval, decision, isReview) => {
    // Editable text is added to each row, so that only kind, decision and knowledge base details
    // decide. The cast admits requests that lack the remaining fields.
    const [block] = buildApprovalBlocks({ ...approval, editableText: "Text" } as unknown as ApprovalRequest, decision);
    // Tests for the key itself: the builder leaves contentReview out instead of setting it to
    // false.
    expect("contentReview" in block!).toBe(isReview);
  });

  test("secrets are masked, and what only resembles one is not", () => {
    // The first key has exactly 12 characters after its prefix, and the match must end at a word
    // boundary, so the trailing hyphen is left over. In `task-` no boundary precedes `sk`. The
    // first bearer value has 13 characters and is masked; the second has 11, one too few.
    expect(redactSensitiveText("sk-abcdefghijkl- task-abcdefghijkl bearer a.b.c.d.e.f.g Bearer 12345678901")).toBe(
      "[redacted-api-key]- task-abcdefghijkl bearer [redacted-token] Bearer 12345678901",
    );
  });
});
