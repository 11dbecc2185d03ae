// The gate as a whole turn meets it: what the model sends, what is on disk and what the model is told afterwards.
import { existsSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { calling } from "../../agent/turn/scripted-host.fixture.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { edit, running, startThread } from "../approvals/approvals.fixture.ts";

const done = { text: "Done." };

// Each row would either create `marker` in the workspace or bring the diary to the model: by a
// second command after `;`, by an output option of `find`, by a diff or copy through the link, or
// by the file tools.
test.each<[string, Record<string, unknown>]>([
  ["run_command", { command: "ls; touch marker" }],
  ["run_command", { command: "find . -maxdepth 1 -fprint marker" }],
  ["run_command", { command: "git diff --no-index /dev/null out/diary.txt" }],
  ["run_command", { operation: "copy_file", source_path: "out/diary.txt", destination_path: "marker" }],
  ["read_file", { path: "out/diary.txt" }],
  ["grep_search", { pattern: "my", path: "out" }],
  ["write_file", { path: "marker", content: "x" }],
])("%s %j leaves no trace and reveals nothing", { tags: "posix" }, async (name, input) => {
  const thread = await startThread();
  const outside = createTestFolder();
  writeFileSync(join(outside, "diary.txt"), "my secret");
  // The link lies in the workspace but leads out of it, so `out/diary.txt` looks like an inner
  // path until it is resolved.
  symlinkSync(outside, join(thread.workspace, "out"));

  await thread.ask("Have a look", calling(name, input), done);
  // Either the call waits for the user, or the model has been told why not.
  expect(thread.approval() ?? thread.toolResults()[0]).toBeDefined();
  expect(existsSync(join(thread.workspace, "marker"))).toBe(false);
  // Searches the requests as a whole and not just the tool result, so the secret fails the row
  // whichever message carries it.
  expect(JSON.stringify(thread.requests())).not.toContain("my secret");
});

test("a read outside the workspace that was allowed for the session runs again without a question", async () => {
  const thread = await startThread();
  const outside = createTestFolder();
  writeFileSync(join(outside, "listed.txt"), "");
  const listing = running(`ls ${outside}`);

  await thread.ask("Have a look", listing, done);
  // The session scope is what issues a grant. The second, identical listing has to find it, as
  // nobody answers a question there.
  await thread.approve({ permissionChoice: { optionId: "command", scope: "session" } });
  await thread.ask("And again", listing, done);
  expect(thread.approval()).toBeNull();
  // No open approval could also mean that the call was refused, so the result has to show the
  // listed file.
  expect(thread.toolResults().at(-1)).toContain("listed.txt");
});

test("under full access a command that names a guarded file asks, and runs once it is approved", async () => {
  const thread = await startThread({ files: { "notes.txt": "my secret" } });
  // The ask rule has to hold even in auto mode, which is set next.
  thread.setRules("files", { ask: [join(thread.workspace, "notes.txt")] });
  thread.setMode("auto");

  await thread.ask("Have a look", running("cat notes.txt"), done);
  // With no options the user can allow just this one run; nothing wider is offered for a guarded
  // path.
  expect(thread.approval()?.permissionApproval).toMatchObject({ reason: "sensitive_path", options: [] });
  await thread.decide("approve");
  expect(thread.toolResults().at(-1)).toContain("my secret");
});

test("under full access each round of edits takes one round of the turn's budget, and leaves no copy of the file", async () => {
  const rest = `${"\n".repeat(9)}the rest`;
  const thread = await startThread({ files: { "a.txt": `0;${rest}` } });
  thread.setMode("auto");
  // `count(3)` turns `3;` into `4;`, so an edit finds its text only if the one before it was
  // written. The 24 rounds run from 0 to 23 and leave `24;`.
  const count = (from: number) => ({ toolCalls: [edit("a.txt", `${from};`, `${from + 1};`)] });
  await thread.ask("Count", ...Array.from({ length: 24 }, (_, from) => count(from)), { text: "Counted." });
  expect([thread.file("a.txt"), thread.answer()]).toEqual([`24;${rest}`, "Counted."]);
  expect(JSON.stringify(thread.session())).not.toContain("the rest");
});
