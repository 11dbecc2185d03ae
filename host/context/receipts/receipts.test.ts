/*
 * Checks the path from a finished run to what is kept of it: credentials are removed from text,
 * files are inferred from the command, and receipts and summaries are built from the record. The
 * runs come from the fixture, so a test states only the fields it depends on. Only the inference
 * test needs real files, as it reports nothing that isn't on disk.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join, relative } from "node:path";
import { expect, test } from "vitest";
import { isPersistedMemoryReceipt } from "../../core/records/persisted-records.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { inferArtifactsFromRecord } from "./artifacts.ts";
import { buildStructuredReceiptFromSettlement, buildStructuredReceiptFromSkillSettlement } from "./receipt-builders.ts";
import { buildTaskResultSummaryFromCommand } from "./result-summary.ts";
import { artifact, runOf } from "./run.fixture.ts";
import { sanitizeText } from "./sanitize-text.ts";

const owner = { sessionId: "session", workspacePath: "/app" };

// The bearer rule runs before the assignment rule, which then takes the word Bearer as the value;
// hence two marks in the second row. "tokens: 12" stays because an "s" stands between keyword and
// colon. In the last row the emoji takes two units, 240 and 241, and is left out whole rather than
// split at the limit of 240.
test.each([
  ["token: abc, and\tmore", "token=[redacted], and more"],
  ["Authorization: Bearer abc.def", "Authorization=[redacted] [redacted]"],
  ["Authorization: Basic dXNlcg==", "Authorization=[redacted]"],
  ["OPENAI_API_KEY=sk-1 ACCESS_TOKEN=2", "OPENAI_API_KEY=[redacted] ACCESS_TOKEN=[redacted]"],
  ["AWS_SECRET_ACCESS_KEY=abc;", "AWS_SECRET_ACCESS_KEY=[redacted];"],
  ['{"token":"abc","password": "two words"}', '{"token=[redacted],"password=[redacted]'],
  ["used tokens: 12", "used tokens: 12"],
  [`${"x".repeat(239)}😀`, "x".repeat(239)],
])("%j is kept as %j", (text, expected) => {
  expect(sanitizeText(text)).toBe(expected);
});

test("the receipt of a run with very many files can be restored, and still tells their number", () => {
  // These are 152 paths with "/app/0" twice, so 151 references. The first is longer than the 4096
  // characters a stored path may have.
  const paths = ["x".repeat(5000), ...Array.from({ length: 150 }, (_, index) => `/app/${index}`), "/app/0"];
  const record = runOf({ artifacts: paths.map((path) => artifact(path)), summary: "secret=1" });
  const receipt = buildStructuredReceiptFromSettlement({ ...owner, record });
  expect(isPersistedMemoryReceipt(receipt)).toBe(true);
  expect(receipt.facts).toContainEqual({ key: "artifact_count", value: "151", confidence: "observed" });
  expect(receipt.summary).toBe("secret=[redacted]");
  // This run has the same execution id but other files and another summary: the id depends on the
  // identity, not on the content.
  expect(buildStructuredReceiptFromSettlement({ ...owner, record: runOf() }).receiptId).toBe(receipt.receiptId);
});

test("a skill's receipt gathers the files of its own turns, each once", () => {
  const createdAt = "2026-01-01T00:00:00.000Z";
  const ids = { skillId: "deck", operationId: "operation", submissionId: "submission", turnMessageId: "turn-1" };
  const receipt = buildStructuredReceiptFromSkillSettlement({
    ...owner,
    invocation: { ...ids, title: "Deck", goal: "Slides", status: "succeeded", createdAt },
    records: [1, 2, 3].map((turn) =>
      runOf({ executionId: `run-${turn}`, turnMessageId: `turn-${turn}`, artifacts: [artifact(`/app/${turn > 2}`)] }),
    ),
    relatedTurnMessageIds: ["turn-2", "turn-1"],
    createdAt,
  });
  expect(receipt.summary).toBe("Skill succeeded with 1 artifact.");
  expect(receipt.evidenceRefs).toEqual(["turn-1", "turn-2", "run-1", "run-2"]);
});

test.each([
  ['Set-Content "$/a.txt"', "completed", ["created a.txt 3"]],
  ['Set-Content "$/a.txt"', "failed", []],
  ['Copy-Item "C:\\in\\a.txt" -> "$"', "completed", ["copied a.txt 3"]],
  ['Scan-Pdf-Directory "/in" "" "$/out.csv"', "completed", ["created out.csv 0"]],
  ['Scan-Pdf-Resume-School-Ranking "/in" "5" "$/out.csv"', "completed", ["created out.csv 0", "created out-raw.csv 0"]],
  ['Download-Paper-Resources "$"', "failed", ["created  null", "directory repo null"]],
] as const)("%s, %s, left %j", (command, status, expected) => {
  // The empty report files count 0 lines, and the evidence file is never written, so no row
  // expects it. The download row drops the missing manifest and the "gone" repository, and names
  // "repo" once although two lines mention it.
  const root = createTestFolder();
  mkdirSync(join(root, "repo"));
  writeFileSync(join(root, "a.txt"), "one\r\ntwo\r\n");
  for (const name of ["out.csv", "out-raw.csv"]) writeFileSync(join(root, name), "");
  const stdout = `Cloning x -> ${root}/repo\nSkip existing repository: ${root}/repo\nCloning y -> ${root}/gone`;
  const artifacts = inferArtifactsFromRecord({ command: command.replace("$", root), status, stdout });
  // The root relative to itself is an empty path, which explains the two spaces in "created
  // null".
  expect(artifacts.map(({ kind, path, added }) => `${kind} ${relative(root, path)} ${added}`)).toEqual(expected);
});

test("a summary names each page once, and takes no page for its main output", () => {
  const pages = [artifact("https://Example.com", "read"), artifact("https://example.com/", "read", " Home ")];
  const summary = buildTaskResultSummaryFromCommand(runOf({ status: "failed", exitCode: 2 }), "fetch", pages);
  expect(summary).toMatchObject({ kind: "web_research", status: "failed", primaryArtifactPath: null });
  expect(summary.sources).toEqual([{ url: "https://example.com/", title: "Home" }]);
  // Two artifacts but one source: the artifact count isn't reduced to distinct pages.
  expect(summary.metrics.map(({ value }) => value)).toEqual(["failed", "2", "2", "1"]);
});
