import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { removeAbandonedWrites } from "./atomic-file.ts";
import { WorkbenchStateWriter } from "./workbench-state-writer.ts";

let folder: string;
let path: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "workbench-state-"));
  path = join(folder, "state.json");
});
afterEach(() => rmSync(folder, { recursive: true }));

const stored = () => JSON.parse(readFileSync(path, "utf8"));

test("the newest document wins, however the writes overlap", async () => {
  const writer = new WorkbenchStateWriter(path);
  const slow = writer.writeAsync({ sessions: Array.from({ length: 20_000 }, () => ({ title: "first" })) });
  const second = writer.writeAsync({ sessions: ["second"] });
  await Promise.all([slow, second]);
  expect(stored()).toEqual({ sessions: ["second"] });

  const outdated = writer.writeAsync({ sessions: ["third"] });
  writer.write({ sessions: ["fourth"] });
  await outdated;
  expect(stored()).toEqual({ sessions: ["fourth"] });
  expect(readdirSync(folder)).toEqual(["state.json"]);
});

test("a write in the background holds the document as it was when it began", async () => {
  const document = {
    sessions: [{ id: "a", title: undefined }, undefined, null],
    none: undefined,
    activeSessionId: "a",
    cursors: { a: 3, b: undefined },
    count: Number.NaN,
  };
  const expected = JSON.stringify(document);
  const writing = new WorkbenchStateWriter(path).writeAsync(document);
  document.sessions[0]!.id = "changed";
  await writing;
  expect(readFileSync(path, "utf8")).toBe(expected);
});

test("a text that is written in pieces keeps every character", () => {
  const title = `${"x".repeat(4 * 1024 * 1024 - '{\n  "title": "'.length - 1)}😀 and on`;
  new WorkbenchStateWriter(path).write({ title });
  expect(stored().title === title).toBe(true);
});

test("a document that may not be stored leaves the file as it was", async () => {
  const writer = new WorkbenchStateWriter(path);
  writer.write({ sessions: [] });
  const before = readFileSync(path, "utf8");
  const invalid = { velmoraMediaDraftOwners: undefined };
  const message = "Invalid Velmora media draft ownership state";
  expect(() => writer.write(invalid)).toThrow(message);
  await expect(writer.writeAsync(invalid)).rejects.toThrow(message);
  await expect(writer.writeAsync({ sessions: [() => "no data"] })).rejects.toThrow("A function is no data");
  expect(readFileSync(path, "utf8")).toBe(before);
  expect(readdirSync(folder)).toEqual(["state.json"]);
});

test("a write that can't take its place leaves nothing behind, and the next one goes where the state then lies", async () => {
  let target = path;
  const writer = new WorkbenchStateWriter(() => target);
  mkdirSync(path);
  expect(() => writer.write({})).toThrow();
  await expect(writer.writeAsync({})).rejects.toThrow();
  expect(writer.committedRevision).toBe(0);
  target = join(folder, "moved", "state.json");
  await writer.writeAsync({});
  expect(readdirSync(folder)).toEqual(["moved", "state.json"]);
});

test("a start removes what a killed process was writing, and nothing else", () => {
  const names = ["state.json", "state.json.corrupt-1", "notes.tmp"];
  for (const name of [...names, "state.json.0b54c46e-23d1-4bb8-9ca4-76ba5ad6d5a6.tmp"]) {
    writeFileSync(join(folder, name), "");
  }
  removeAbandonedWrites(folder);
  expect(readdirSync(folder).sort()).toEqual(names.sort());
});
