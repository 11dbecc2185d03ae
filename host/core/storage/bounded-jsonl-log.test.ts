/*
 * Runs the bounded log against real files in a fresh temporary folder for each test. Appending is
 * judged by the names and contents of all files left in the log folder, reading by the text that
 * `readTail` returns.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { createBoundedJsonlLog } from "./bounded-jsonl-log.ts";

let folder: string;
let path: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "bounded-log-"));
  // The `logs` folder doesn't exist yet; creating the log makes it.
  path = join(folder, "logs", "events.jsonl");
});
afterEach(() => rmSync(folder, { recursive: true }));

const files = () =>
  Object.fromEntries(
    readdirSync(join(folder, "logs")).map((name) => [name, readFileSync(join(folder, "logs", name), "utf8")]),
  );

test("sets full files aside and drops the oldest", () => {
  const log = createBoundedJsonlLog(path, { maxFileBytes: 4, maxRotatedFiles: 2 });
  // With its line feed each short line takes 4 bytes and fills a file. "too long" takes 9, so it
  // is dropped without setting a file aside.
  for (const line of ["aaa", "bbb", "ccc", "ddd", "too long"]) log.append(line);
  expect(files()).toEqual({ "events.jsonl": "ddd\n", "events.jsonl.1": "ccc\n", "events.jsonl.2": "bbb\n" });
});

test("starts the file anew when it keeps no older ones", () => {
  const log = createBoundedJsonlLog(path, { maxFileBytes: 8, maxRotatedFiles: 0 });
  for (const line of ["aaa", "bbb", "ccc"]) log.append(line);
  expect(files()).toEqual({ "events.jsonl": "ccc\n" });
});

// In the fourth row the text without its last line feed has 10 bytes, so 2 must go for a budget of
// 9. That offset falls inside the first character, which goes whole.
test.each([
  ["whole lines", "one\n\ntwo\nthree\n", { maxLines: 2 }, "two\nthree\n"],
  ["no lines", "one\n", { maxLines: 0 }, ""],
  ["no bytes", "one\n", { maxBytes: 0 }, ""],
  ["what fits, cut between characters", "日本\n語\n", { maxBytes: 9 }, "本\n語\n"],
  ["nothing of a newest line longer than the window", `one\n${"x".repeat(40)}\n`, { maxBytes: 10 }, ""],
  ["whole lines of a window that begins inside a character", `${"日".repeat(9)}\nend\n`, { maxBytes: 6 }, "end\n"],
])("reads %s from the end", (_, content, budget, tail) => {
  const log = createBoundedJsonlLog(path);
  expect(log.readTail(budget)).toBe("");
  writeFileSync(path, content);
  expect(log.readTail(budget)).toBe(tail);
});
