import { readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { edit, startThread, write } from "./approvals.fixture.ts";

const stamp = expect.any(String);

test("a write's approval shows what it changes in the files that exist, but nothing of a secret", async () => {
  const thread = await startThread();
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
])("nothing of %s is shown or stored", async (_, name) => {
  const thread = await startThread({ files: { ".env": "hunter2\n", "diary.md": "hunter2\n" } });
  symlinkSync(".env", join(thread.workspace, "notes.md"));
  thread.setRules("files", { ask: [join(thread.workspace, "diary.md")] });
  await thread.ask("rewrite it", { toolCalls: [write(name, "new\n")] });

  expect(thread.approval()?.overwrites).toEqual([{ path: join(thread.workspace, name), stamp }]);
  await thread.decide("reject");
  expect(readFileSync(thread.host.getSessionEventLog(thread.sessionId).path, "utf8")).not.toContain("hunter2");
});

test("a batch that writes a file twice announces its overwrite once", async () => {
  const thread = await startThread({ files: { "diary.md": "private\n", "notes.md": "old\n" } });
  thread.setRules("files", { ask: [join(thread.workspace, "diary.md")] });
  const toolCalls = [edit("diary.md", "private", "mine"), write("notes.md", "one\n"), write("notes.md", "two\n")];
  await thread.ask("rewrite them", { toolCalls });

  expect(thread.approval()?.kind).toBe("file_access");
  expect(thread.approval()?.overwrites).toEqual([{ path: join(thread.workspace, "notes.md"), stamp }]);
});

test("an edit isn't announced as an overwrite", async () => {
  const thread = await startThread();
  writeFileSync(join(thread.workspace, "notes.md"), "one\ntwo\n");
  await thread.ask("change it", { toolCalls: [edit("notes.md", "two", "three")] });
  expect(thread.approval()?.overwrites).toEqual([]);
});

test.each<{ what: string; files: Record<string, string>; ask: string[] }>([
  { what: "changed", files: { "notes.md": "old\n" }, ask: [] },
  { what: "appeared", files: {}, ask: [] },
  { what: "changed under a rule that asks", files: { "notes.md": "old\n" }, ask: ["notes.md"] },
])("a write asks again for a file that $what while it waited", async ({ files, ask }) => {
  const thread = await startThread({ files: { "other.md": "other\n", ...files } });
  const path = join(thread.workspace, "notes.md");
  thread.setRules("files", { ask: ask.map((name) => join(thread.workspace, name)) });
  const toolCalls = [write("notes.md", "new\n"), write("other.md", "new\n")];
  await thread.ask("rewrite them", { toolCalls }, { text: "Rewritten." });
  writeFileSync(path, "the user's own\n");
  await thread.approve();

  expect([thread.file("notes.md"), thread.file("other.md")]).toEqual(["the user's own\n", "other\n"]);
  const changed = thread.approval()?.overwrites?.filter(({ changedMeanwhile }) => changedMeanwhile);
  expect(changed?.map(({ path, diff }) => [path, diff])).toEqual([
    [path, ask.length > 0 ? undefined : expect.stringContaining("-the user's own")],
  ]);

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
