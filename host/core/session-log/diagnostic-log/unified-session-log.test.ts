/*
 * Checks the diagnostic session logs and their file names against real files. Each test gets a
 * temporary folder of its own, in which `open` sets up a light log under "tasks" and a full one
 * under "evaluation". The tests write through the log and then read the folders back with
 * `filesIn` and `recordsIn`, so they judge what reached the disk. Calling `open` twice in one test
 * stands for a later run, since only the files are shared.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { SessionEvent } from "../session-event.ts";
import { sessionLogFileName } from "../session-log-names.ts";
import { UnifiedSessionLog, type UnifiedSessionLogOptions } from "./unified-session-log.ts";

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "session-logs-"));
});
afterEach(() => {
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
});

/**
 * The given options come last, so a test can switch off either log.
 */
const open = (options: UnifiedSessionLogOptions = {}) =>
  new UnifiedSessionLog(join(folder, "tasks"), {
    projection: "light",
    mirrorRoot: join(folder, "evaluation"),
    mirrorEnabled: true,
    ...options,
  });
/**
 * Sorted, because the order in which a folder lists its names is not to be relied on.
 */
const filesIn = (name: string) => readdirSync(join(folder, name)).sort();
const recordsIn = (name: string) =>
  filesIn(name).flatMap((file) =>
    readFileSync(join(folder, name, file), "utf8")
      .split("\n")
      .filter(Boolean)
      .map((line) => JSON.parse(line) as SessionEvent),
  );

test.each([
  ["Plan a trip: Rome / Paris?", "session-a-Plan-a-trip-Rome-Paris.jsonl"],
  ["  部署 📦 网站.. ", "session-a-部署-网站.jsonl"],
  ["x".repeat(60), `session-a-${"x".repeat(40)}.jsonl`],
  ["???", "session-a.jsonl"],
  [" ", "session-a.jsonl"],
])("names a log after the title %j, and after its own result alike", (title, name) => {
  expect(sessionLogFileName("a", title)).toBe(name);
  // A label cut from a file name must yield that name again. For "session-a.jsonl" the slice runs
  // from 10 to 9 and is empty, which gives the name without a title.
  expect(sessionLogFileName("a", name.slice("session-a-".length, -".jsonl".length))).toBe(name);
});

test.each(["", "-a", "a.b", "a/b"])("has no file for the id %j", (id) => {
  expect(() => sessionLogFileName(id)).toThrow("Invalid log identifier");
});

test("the task log leaves out what the evaluation log keeps in full", () => {
  const log = open();
  const payload = { title: "Read file", status: "active" };
  // The active step leaves nothing in the task log, so the single record expected there comes from
  // the failed one.
  log.appendDebug({ ts: "soon", kind: "runtime_step", sessionId: "a", payload }, "Trip");
  log.appendDebug(
    { ts: "soon", kind: "runtime_step", sessionId: "a", payload: { ...payload, status: "failed" } },
    "Trip",
  );
  expect(recordsIn("tasks")).toEqual([
    expect.objectContaining({
      type: "debug.runtime_step",
      payload: { level: "warn", msg: "step failed", title: "Read file" },
    }),
  ]);
  const [kept] = recordsIn("evaluation");
  expect(kept).toMatchObject({ type: "debug.runtime_step", ts: "soon", source: "host", payload });
  // "soon" is no timestamp, so `at` comes from the clock while `ts` keeps the text as given.
  expect(Date.parse(kept!.at)).toBeGreaterThan(0);
});

test("an event of the durable log enters once, with a number of this log", () => {
  const log = open({ enabled: false });
  const event: SessionEvent = {
    schemaVersion: 1,
    eventId: "e",
    mutationId: "m",
    sessionId: "a",
    type: "approval.requested",
    at: "2026-01-01T00:00:00.000Z",
    payload: {},
    sequence: 9,
  };
  log.appendEvent(event);
  // The same mutation a second time adds no line, and the 9 of the durable log gives way to 1, the
  // first number here.
  log.appendEvent(event);
  expect(recordsIn("evaluation")).toEqual([{ ...event, sequence: 1 }]);
  // A log that is switched off doesn't even get its folder.
  expect(readdirSync(folder)).toEqual(["evaluation"]);
});

test("a session keeps its file when its title changes, also in a later run", () => {
  const first = open();
  const path = first.ensureSession("a", "Trip");
  // The first title is remembered in memory, so the new one has no effect on the path.
  expect(first.getSessionLogPath("a", "Journey")).toBe(path);
  // This instance remembers no titles and has to find the file on disk by its prefix.
  const later = open();
  expect(later.ensureSession("a", "Journey")).toBe(path);
  later.appendRecord(
    { eventId: "e", mutationId: "m", sessionId: "a", type: "x", at: "2026-01-01", payload: {} },
    "Tour",
  );
  expect(filesIn("tasks")).toEqual(["session-a-Trip.jsonl"]);
});

test("a session that has a path for an id is logged like any other", () => {
  open().ensureSession("/home/ada/project");
  expect(filesIn("tasks")).toEqual([expect.stringMatching(/^session-[0-9a-f]{64}\.jsonl$/)]);
});

test("clearing a session removes all its files and no others", () => {
  const log = open();
  log.ensureSession("a", "Trip");
  // The id "ab" begins with "a", so a bare prefix match would remove its files too.
  log.ensureSession("ab", "Trip");
  for (const name of ["session-a.jsonl", "session-a-Old.jsonl.2", "session-a.txt"]) {
    writeFileSync(join(folder, "tasks", name), "");
  }
  log.clearSession("a", "Trip");
  expect(filesIn("tasks")).toEqual(["session-a.txt", "session-ab-Trip.jsonl"]);
  expect(filesIn("evaluation")).toEqual(["session-ab-Trip.jsonl"]);
  // Clearing also forgets the title; otherwise the path would still end in "Trip".
  expect(log.getSessionLogPath("a", "New")).toBe(join(folder, "tasks", "session-a-New.jsonl"));
});

test("a debug record that can't be written warns once and never fails", () => {
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  // A plain file where the folder should be makes each write fail, while the constructor passes
  // over the failed `mkdirSync`.
  writeFileSync(join(folder, "tasks"), "no folder");
  const log = open({ mirrorEnabled: false });
  const record = { ts: "2026-01-01", kind: "note", sessionId: "a", payload: {} };
  log.appendDebug(record);
  log.appendDebug(record);
  expect(warn.mock.calls).toEqual([["[session-log] write failed"]]);
  // The path depends on `mirrorRoot` alone, so it can be asked for while the mirror is off.
  expect(() => log.getEvaluationSessionLogPath("a")).not.toThrow();
  expect(() => new UnifiedSessionLog(folder).getEvaluationSessionLogPath("a")).toThrow(
    "Evaluation log is not configured",
  );
});
