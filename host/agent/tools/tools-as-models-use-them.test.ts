/*
 * Plays scripted model replies against a host, or runs single tools, and checks the text that the
 * model reads back. Command tests go through `told`, which asks, approves where that is needed and
 * takes the last result. File tests follow the notes in a result as a model would, or check that a
 * refused change leaves the disk as it was.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, test, vi } from "vitest";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { truncateToolOutputText } from "../../context/history/truncate-output.ts";
import { runProgram } from "../../core/programs/run-program.ts";
import { openTurn } from "../informational/tools.fixture.ts";
import { calling, startScriptedHost } from "../turn/scripted-host.fixture.ts";

vi.setConfig({ testTimeout: 60_000 });

/**
 * Each line ends with a break, so five lines of `x` make 20 characters, the size that the notes
 * below must report.
 */
const numbered = (count: number, text: string) =>
  Array.from({ length: count }, (_, index) => `${index + 1} ${text}\n`).join("");

describe("commands", () => {
  async function told(command: string) {
    const thread = await startScriptedHost();
    await thread.ask("Go on.", calling("run_command", { operation: "command", command }), { text: "Done." });
    if (thread.approval()) await thread.decide("approve");
    return { thread, result: thread.toolResults().at(-1) ?? "" };
  }

  // The exit code gives the verdict, not the words: a warning on stderr with code 0 still counts
  // as completed.
  test.each([
    ["cat missing.txt", /^Run command failed: .*exit code 1\./],
    [
      "sh -c 'echo \"error: 2 tests failed\" >&2; exit 3'",
      /^Run command failed: Run command finished with exit code 3\./,
    ],
    ["sh -c 'echo \"Warning: No module named ujson\" >&2'", /^Run command completed\./],
    ["tr a-z A-Z <<'END'\nfirst\nsecond\nEND", /^Run command completed\.\n\nOutput:\nFIRST\nSECOND/],
  ])("the model is told how %j ended", async (command, verdict) => {
    expect((await told(command)).result).toMatch(verdict);
  });

  // The first `sleep` inherits the output streams and holds them open after its shell has ended.
  // The second has both redirected, so no note about the background is expected.
  test.each([
    ["sleep 300 & echo started $!", true],
    ["sleep 300 >/dev/null 2>&1 & echo started $!", false],
  ])("%j lets the turn go on, and ends with the host", { tags: "posix" }, async (command, holdsOutput) => {
    const { thread, result } = await told(command);
    expect(result).toMatch(/^Run command completed\./);
    expect(result.includes("still running in the background")).toBe(holdsOutput);
    expect(thread.answer()).toBe("Done.");

    const [, pid = ""] = /started (\d+)/.exec(result) ?? [];
    const state = async () => (await runProgram("/bin/ps", ["-o", "stat=", "-p", pid], { timeoutMs: 10_000 })).stdout;
    expect(await state()).toMatch(/^[RS]/);
    await thread.host.dispose();
    // A killed process can linger as a zombie (`Z`) until its parent collects it, and an empty
    // state means that it is gone. Both count as ended.
    await eventually(async () => expect(await state()).toMatch(/^(Z|$)/));
  });
});

test("a write can cite what an approved command has printed", async () => {
  const thread = await startScriptedHost();
  const count = calling("run_command", { command: 'node -e "console.log(1 + 2)"' });
  await thread.ask("How many are there?", count, { text: "Three." });
  await thread.decide("approve");
  // The reference must close the result, after the printed 3, for a write to have something to
  // cite.
  expect(thread.toolResults()).toEqual([expect.stringMatching(/\n3\s+Evidence: evidence_ref=obs_\d+$/)]);
});

describe("long files", () => {
  // The Chinese text has under 19,000 characters, fewer than a page may hold, so it is its tokens
  // that must split it. The single line of 80,000 characters can only be continued by column.
  test.each([
    ["code", numbered(3_000, "const value = compute(input);")],
    ["Chinese", numbered(700, "这一行文字用来检查长文件是否能被完整地读完。")],
    ["one line", "abcdefghij".repeat(8_000)],
  ])("a model that follows the notes reads all of %s, once", async (_, content) => {
    const { run } = openTurn({ "long.txt": content });
    let read = "";
    let place: Record<string, unknown> | null = { offset: 0, limit: null };
    while (place) {
      const result = await run("read_file", { path: "long.txt", ...place });
      // A page must pass the history's limit uncut, or text would be lost in the middle of it.
      expect(truncateToolOutputText(result.content)).toBe(result.content);
      expect(result.content).toContain(`${content.length} characters`);
      // Without a match this appends "undefined", which fails the comparison at the end.
      read += /DocumentEvidence: .*?\n\n(.*)\n\n\[Only lines/s.exec(result.content)?.[1];
      const [, offset, column]: (string | undefined)[] =
        /offset=(\d+)(?: and column=(\d+))?/.exec(result.content) ?? [];
      // The last page names no offset, which ends the loop.
      place = offset ? { offset, column } : null;
    }
    expect(read).toBe(content);
  });

  test.each([
    [
      { offset: 2, limit: 2 },
      "\n\n2 x\n3 x\n\n\n[Only lines 2-3 are shown (the file has 5 lines, 20 characters). To read on, call read_file with offset=4.",
    ],
    [{ offset: 9 }, "[The file ends before that place (5 lines, 20 characters).]"],
    [{}, "5 x\n\n\nEvidence:"],
  ])("a read of %j says what it shows", async (place, text) => {
    const { run } = openTurn({ "a.txt": numbered(5, "x") });
    expect((await run("read_file", { path: "a.txt", ...place })).content).toContain(text);
  });

  test("a document is never written as text, and the model learns what changes it", async () => {
    const files = { "contract.docx": "PK\u0003\u0004\0", "data.bin": "\0" };
    const thread = await startScriptedHost({ files });
    const write = (path: string) => calling("write_file", { path, content: "The rent" });
    const edit = calling("edit_file", { path: "contract.docx", old_string: "recieve", new_string: "receive" });
    // `new.xlsx` doesn't exist yet, so its refusal can't rest on what the file holds.
    for (const [reply, way] of [
      [edit, "python-docx"],
      [write("new.xlsx"), "openpyxl"],
      [write("data.bin"), "a library for its format"],
    ] as const) {
      await thread.ask("Fix the typos.", reply, { text: "I can't." });
      expect(thread.toolResults().at(-1)).toContain(way);
      // The user isn't asked to approve a change that is refused anyway.
      expect(thread.approval()).toBe(null);
    }
    expect(readFileSync(join(thread.workspace, "contract.docx"), "utf8")).toBe(files["contract.docx"]);
  });

  test("the end of what can be read of a huge file is not called its end", async () => {
    const { run } = openTurn({ "huge.log": `${"x".repeat(1_023)}\n`.repeat(9_000) });
    for (const offset of [8_192, 9_000]) {
      expect((await run("read_file", { path: "huge.log", offset })).content).toContain("The file goes on");
    }
  });

  // The 1,500 lines take more than one page and the ten fit in one; the advice is expected only
  // where a single read can show the whole file.
  test.each([
    [1_500, false],
    [10, true],
  ])("after missed edits of a file of %d lines, rewriting it is advised: %s", async (lines, isAdvised) => {
    const content = numbered(lines, "const value = compute(input);");
    const thread = await startScriptedHost({ files: { "a.js": content } });
    const miss = (old_string: string) => calling("edit_file", { path: "a.js", old_string, new_string: "x" });
    await thread.ask("Go on.", miss("absent"), miss("missing"), { text: "I give up." });
    const results = thread.toolResults();
    expect(results[0]).toContain("old_string was not found");
    expect(results.map((text) => /(Call|Switch to) write_file/.test(text))).toEqual([isAdvised, isAdvised]);
    expect(readFileSync(join(thread.workspace, "a.js"), "utf8")).toBe(content);
  });
});
