/*
 * Checks three decisions about what a message shows in the feed: whether the whole message is
 * hidden, whether a single block survives sanitizing, and how neighbouring file reads are grouped.
 * Each test hands plain records to one function and draws no page. The first two run from tables
 * whose last column is the expected outcome.
 */
import { expect, test } from "vitest";
import type { SessionMessage } from "../../../shared/session/session.ts";
import { approvalBlock, message } from "../../runtime/turn/turn-records.fixture.ts";
import { sanitizeWorkbenchMessageBlocks } from "./block-sanitizer.ts";
import { shouldSuppressMessageInFeed } from "./feed-filter.ts";
import { groupReadEvidenceBlocks } from "./read-evidence.ts";

/**
 * Has no label, so by itself it is no verified read; the cases below spread it and add one.
 */
const file = { kind: "file", path: "/a", added: null, removed: null } as const;

// Two title rows differ only in their blocks: with a file block the message stays. The last row
// shows that a user may write the very words that hide other messages.
test.each<[Partial<SessionMessage>, boolean]>([
  [{ title: "Thread ready" }, true],
  [{ content: " execution mode: PLANNING " }, true],
  [{ content: "Execution mode: Planning is one of three." }, false],
  [{ role: "system", blocks: [approvalBlock("pending")] }, true],
  [{ role: "system", blocks: [{ kind: "markdown", text: " " }] }, true],
  [{ role: "system", blocks: [] }, false],
  [{ role: "system", title: "企微操作已提交" }, true],
  [{ role: "system", title: "企微操作已提交", blocks: [file] }, false],
  [{ role: "system", content: "Command: ls" }, true],
  [{ role: "user", content: "Command: ls", title: "Thread ready" }, false],
])("the feed hides %j: %s", (changes, hidden) => {
  expect(shouldSuppressMessageInFeed(message("id", 0, changes))).toBe(hidden);
});

// A null exit code passes and a missing one doesn't, so the two aren't interchangeable. Plain
// objects inherit a "constructor" member, so a lookup by kind must not take that for a known kind.
test.each([
  [{ kind: "shell", command: "ls", output: "", status: "completed", exitCode: null }, true],
  [{ kind: "shell", command: "ls", output: "", status: "completed" }, false],
  [{ ...file, label: null }, false],
  [{ kind: "image_gallery", galleryId: "g", items: [{ id: "1", path: "", status: "generating" }] }, true],
  [{ kind: "runtime", phase: "", next: "", status: "paused", blockingReason: null }, false],
  [{ kind: "constructor" }, false],
  ["markdown", false],
])("the block %j can be drawn: %s", (block, kept) => {
  expect(sanitizeWorkbenchMessageBlocks([block])).toEqual(kept ? [block] : []);
});

test("verified reads fold only where they follow each other", () => {
  const read = { ...file, label: "Actually read" };
  const groups = groupReadEvidenceBlocks([read, read, file, read]);
  // The unlabelled file ends the run, so the read after it opens a group of its own.
  expect(groups.map((group) => (group.kind === "block" ? "block" : group.blocks.length))).toEqual([2, "block", 1]);
});
