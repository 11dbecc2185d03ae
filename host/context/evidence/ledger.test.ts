/*
 * Runs the ledger of a turn against real files in a test folder and checks its resolutions,
 * replies and snapshots. Many expectations name ids, which follow from the order of the calls: a
 * new ledger registers its workspace as dir_1 and obs_1, so the first file is file_2 and the first
 * search obs_2. An extra registration or a changed order therefore shifts the numbers that the
 * tests expect.
 */
import { mkdirSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { isEvidenceSnapshot } from "../../../shared/agent/evidence-snapshot.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { TurnEvidenceLedger } from "./ledger.ts";
import { upsertEvidenceSnapshot } from "./snapshot.ts";

/**
 * Writes each file with its own relative path as content and then opens the ledger. The folder
 * must exist by then, or the workspace would not become dir_1.
 */
function turnIn(...files: string[]) {
  const root = join(createTestFolder(), "my app");
  const at = (path: string) => join(root, path);
  for (const file of files) {
    mkdirSync(dirname(at(file)), { recursive: true });
    writeFileSync(at(file), file);
  }
  const ledger = new TurnEvidenceLedger("session", "turn", root);
  const search = (lines: string[], toolName: "glob_search" | "grep_search" = "glob_search") =>
    ledger.recordSearch({ toolActionId: "search", toolName, pattern: "*", stdout: lines.join("\n"), round: 1 });
  function read(requestedPath: string) {
    const resolution = ledger.resolveReadTarget({ requestedPath });
    // Ends the test on a refusal, and narrows the type so that the resource can be taken below.
    if (resolution.kind !== "resolved") throw new Error(resolution.kind);
    const { resource } = resolution;
    ledger.recordRead({ toolActionId: "read", toolName: "read_file", resource, round: 1, content: "text" });
    return resource;
  }
  return { root, at, ledger, search, read };
}

test("a missing file is answered with the files of its name, and none is read in its place", () => {
  const { at, ledger, search } = turnIn("docs/report.md", "a/notes.md", "b/notes.md", "c/plan.md");
  const resolve = (requestedPath: string) => ledger.resolveReadTarget({ requestedPath });
  // The file exists in docs, but nothing has registered it yet and there has been no search, so
  // there is nothing to offer.
  expect(resolve("report.md").kind).toBe("not_found");

  // These become file_2, file_3 and file_4. The last two lines lead to no file and use up no
  // number, so plan.md from the next search is file_5.
  search([at("docs/report.md"), at("a/notes.md"), at("b/notes.md"), at("gone.md"), "relative.md"]);
  search([JSON.stringify({ items: [{ path: at("c/plan.md") }], truncated: true })]);
  expect(resolve("wrong/REPORT.md")).toMatchObject({
    kind: "selection_required",
    candidates: [{ displayValue: at("docs/report.md") }],
  });
  expect(resolve("plan.md")).toMatchObject({ kind: "selection_required", candidates: [{ id: "file_5" }] });
  expect(resolve("notes.md")).toMatchObject({ selection: { candidateRefs: ["file_3", "file_4"] } });

  expect(ledger.resolveReadTarget({ resourceRef: "file_4", requestedPath: "a/notes.md" }).kind).toBe("path_mismatch");
  expect(ledger.resolveReadTarget({ resourceRef: "file_4", requestedPath: "b/notes.md" }).kind).toBe("resolved");
  // The id is known, but it belongs to the workspace folder, and only files can be read.
  expect(ledger.resolveReadTarget({ resourceRef: "dir_1" }).kind).toBe("unknown_resource");
  // The selections were opened for report.md, plan.md and notes.md, in this order. Only the last
  // has file_4 among its candidates, so only that one is closed.
  expect(ledger.snapshot().selections.map(({ status }) => status)).toEqual(["required", "required", "resolved"]);
});

test("an invented path is refused with the first twenty files of the last search", () => {
  const files = Array.from({ length: 25 }, (_, index) => `${index}.md`);
  const { at, ledger, search } = turnIn(...files);
  search(files.map(at));
  // None of the 25 files has this name, so the refusal falls back on the list of the last search:
  // 20 are shown and 5 are counted as omitted.
  const refusal = ledger.resolveReadTarget({ requestedPath: "invented.md" });
  const reply = JSON.parse(refusal.kind === "resolved" ? "{}" : ledger.formatReadRefusal(refusal));
  expect(reply).toMatchObject({ error: "resource_not_in_search_results", candidates_omitted: 5 });
  expect(reply.candidates).toHaveLength(20);
});

test("a known file that now leads elsewhere is not read", { tags: "posix" }, () => {
  const { at, ledger, read } = turnIn("a.md", "secret.md");
  const { id } = read("a.md");
  rmSync(at("a.md"));
  // The path exists again, but its real path now has another key than the one stored with the id.
  symlinkSync(at("secret.md"), at("a.md"));
  expect(ledger.resolveReadTarget({ resourceRef: id }).kind).toBe("not_found");
});

test("only what showed content is evidence, also after the turn goes on from its snapshot", () => {
  const { root, at, ledger, search } = turnIn("a.md");
  // This search only lists the name, as obs_2. The next one is obs_3 and names the same file for
  // two lines, which must still give one reference.
  const listed = search([at("a.md")]);
  const matched = search(
    [JSON.stringify({ items: [1, 2].map((line) => ({ path: at("a.md"), line })) })],
    "grep_search",
  );
  // Command output is a usable kind, but a failed command does not count.
  ledger.recordCommandOutput({ toolActionId: "run", round: 1, content: "no", succeeded: false });
  expect(matched.resourceRefs).toEqual(listed.resourceRefs);
  expect(ledger.formatSearchResult(matched)).toContain(`- resource_ref=file_2 | ${at("a.md")}\n- evidence_ref=obs_3`);

  const snapshot = ledger.snapshot();
  expect(isEvidenceSnapshot(snapshot, "session")).toBe(true);
  expect(TurnEvidenceLedger.hydrate(snapshot, root).getUsableEvidenceRefs()).toEqual([matched.observationId]);
});

test("each attachment gets one line that says how to open it", () => {
  const { at, ledger } = turnIn("a.pdf", "b.png");
  // Four entries give three lines: the repeated file is dropped, while the missing one is
  // reported.
  const attached = ["a.pdf", "a.pdf", "b.png", "gone.txt"].map((name) => ({
    kind: "file" as const,
    name,
    path: at(name),
  }));
  expect(ledger.registerAttachments(attached)).toEqual([
    expect.stringMatching(/^Attachment filename="a.pdf".*read_file\(\{ resource_ref: "attachment_[0-9a-f]{16}" \}\)/),
    expect.stringContaining("View with view_image"),
    expect.stringMatching(/^Attachment unavailable: filename="gone.txt"/),
  ]);
});

test("an answer names its sources by their paths, and every path that it writes stays as written", () => {
  const { at, ledger, read } = turnIn("prod/config.json");
  const answer = `Create \`${at("staging/config.json")}\` like [RESOURCE:FILE_2], not like [resource:file_9].`;
  // Nothing has been read yet, so even the markers stay as they are.
  expect(ledger.groundFinalContent(answer)).toEqual({ content: answer, blocks: [] });

  // The file is now file_2. Its marker is matched in capitals too, while file_9 belongs to no file
  // that was read.
  read("prod/config.json");
  const { content, blocks } = ledger.groundFinalContent(answer);
  expect(content).toBe(
    `Create \`${at("staging/config.json")}\` like ${at("prod/config.json")}, not like [unverified resource removed].`,
  );
  expect(blocks.map(({ kind }) => kind)).toEqual(["markdown", "file"]);
});

test("a session keeps the evidence of its last five turns, each once", () => {
  // Turn 1 drops out as the oldest of six. Turn 3 comes a second time and must move to the front
  // instead of being listed twice.
  const kept = ["1", "2", "3", "4", "5", "6", "3"].reduce(
    (list, turn) => upsertEvidenceSnapshot(list, new TurnEvidenceLedger("session", turn, "").snapshot()),
    [] as ReturnType<typeof upsertEvidenceSnapshot>,
  );
  expect(kept.map(({ turnMessageId }) => turnMessageId)).toEqual(["3", "6", "5", "4", "2"]);
});
