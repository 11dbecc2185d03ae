/*
 * Checks when a model under full access may replace a file: only if it knows the whole current
 * text or there is none to lose. Each test plays scripted replies through a thread, ending in the
 * same write of "new\n", and then looks at the file and the tool results.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { ModelReply } from "../../../dev/gateway/model-call.ts";
import { calling } from "../../agent/turn/scripted-host.fixture.ts";
import { edit, running, startThread, write } from "../../permissions/approvals/approvals.fixture.ts";

const long = Array.from({ length: 3_000 }, (_, index) => `line ${index + 1}`).join("\n");
const reading = (more = {}) => calling("read_file", { path: "a.txt", ...more });
const writing: ModelReply = { toolCalls: [write("a.txt", "new\n")] };
const editing: ModelReply = { toolCalls: [edit("a.txt", "one", "1")] };
const refused = expect.stringMatching(/was not replaced: it holds text that you have not read/);
const written = expect.stringMatching(/updated|created/);

async function fullAccess(text: string | null) {
  const thread = await startThread(text === null ? {} : { files: { "a.txt": text } });
  thread.setMode("auto");
  return thread;
}

// The replies give the model its knowledge before the write. An edit after a read and a write of
// its own must keep that knowledge current.
test.each<[string, string | null, ModelReply[]]>([
  ["it has read whole", "one\ntwo\n", [reading()]],
  ["it has read in pages", long, [reading({ limit: 2_000 }), reading({ offset: 2_001 })]],
  ["it has read, then edited", "one\ntwo\n", [reading(), editing]],
  ["it wrote itself", null, [{ toolCalls: [write("a.txt", "old\n")] }]],
  ["is new", null, []],
  ["is empty", "", []],
])("under full access the model replaces a file that %s", async (_, text, replies) => {
  const thread = await fullAccess(text);
  await thread.ask("Rewrite it", ...replies, writing, { text: "Done." });
  expect([thread.file("a.txt"), thread.answer(), thread.statuses()]).toEqual(["new\n", "Done.", ["completed"]]);
});

// A refusal must not be final: after the file has been read whole, the same write goes through in
// the next turn.
test.each<[string, string, ModelReply[]]>([
  ["it never read", "one\ntwo\n", []],
  ["it read a part of", long, [reading({ limit: 5 })]],
  ["it edited without reading it", "one\ntwo\n", [editing]],
  ["a command has changed since", "one\ntwo\n", [reading(), running("sh -c 'echo three >> a.txt'")]],
])("under full access the model doesn't replace a file that %s, and may after reading it", async (_, text, replies) => {
  const thread = await fullAccess(text);
  await thread.ask("Rewrite it", ...replies, writing, { text: "Refused." });
  expect(thread.toolResults().at(-1)).toEqual(refused);
  expect(thread.file("a.txt")).not.toBe("new\n");
  const pages = text === long ? [reading({ limit: 2_000 }), reading({ offset: 2_001 })] : [reading()];
  await thread.ask("Go on", ...pages, writing, { text: "Done." });
  expect([thread.file("a.txt"), thread.toolResults().at(-1)]).toEqual(["new\n", written]);
});

test("what the user typed after the model's last read or write stays", async () => {
  const thread = await fullAccess("one\ntwo\n");
  await thread.ask("Read it", reading(), { text: "Read." });
  // Written straight to disk, past the thread, so only a look at the file itself can reveal the
  // change.
  writeFileSync(join(thread.workspace, "a.txt"), "one\ntwo\nmy paragraph\n");
  await thread.ask("Rewrite it", writing, { text: "Refused." });
  expect([thread.file("a.txt"), thread.toolResults().at(-1)]).toEqual(["one\ntwo\nmy paragraph\n", refused]);
});

test("a reply that reads a file and replaces it has not seen what it read", async () => {
  const thread = await fullAccess("one\ntwo\n");
  // The first reply reads and writes at once, so its write was composed without the text and is
  // refused. The same write in the next reply follows the read's result and succeeds.
  await thread.ask("Rewrite it", { toolCalls: [...reading().toolCalls!, ...writing.toolCalls!] }, writing, {
    text: "Done.",
  });
  expect(thread.toolResults()).toEqual([expect.stringContaining("two"), refused, written]);
});
