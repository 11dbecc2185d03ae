/*
 * Checks how switches, launch flags and the shell's own log come together in a diagnostics
 * snapshot, which folder is opened for a log, and how stored switches are read. The first two work
 * on one made-up snapshot; the last uses a real temporary folder.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { DiagnosticsSnapshot } from "../../../shared/session/bootstrap-data.ts";
import { applyTaskLogPreference, resolveLogRevealTarget, withShellLog } from "./diagnostics.ts";
import { readDiagnosticsPreferences } from "./diagnostics-preferences.ts";

/**
 * The shell's entry points elsewhere on purpose: withShellLog must replace it, not add a second
 * one. The cast allows a snapshot with just the fields used here.
 */
const snapshot = {
  logPath: "/data/elsewhere/desktop-shell.log",
  logLocations: [
    { id: "shell", path: "/data/elsewhere/desktop-shell.log", recording: true },
    { id: "backend", path: "/data/logs", recording: true },
    { id: "evaluation", path: "/data/logs/evaluation", recording: false },
  ],
} as unknown as DiagnosticsSnapshot;

test("a switched-off log records until the restart; a launch flag outweighs the switch", () => {
  const preferences = { taskLogRecording: false, evaluationLogRecording: false };
  const requested = (debugLog: boolean) =>
    applyTaskLogPreference(withShellLog(snapshot, "/system/desktop-shell.log"), {
      preferences,
      flags: { debugLog, evaluationLog: false },
    }).logLocations.map((location) => location.requested);
  // The shell has no switch, so its recording value of true stands. The backend records now but
  // won't after a restart.
  expect(requested(false)).toEqual([true, false, false]);
  // The debug flag turns on the backend log alone; evaluation has a flag of its own.
  expect(requested(true)).toEqual([true, true, false]);
});

// The shell's path is a file, so its folder is expected; the backend's is a folder already. An
// unknown id falls back to the shell's folder.
test.each([
  ["shell", "/system"],
  ["backend", "/data/logs"],
  ["unknown", "/system"],
])("the log %s is shown in its folder", (id, folder) => {
  expect(resolveLogRevealTarget(withShellLog(snapshot, "/system/desktop-shell.log"), id)).toBe(folder);
});

test("only a stored true switches a log on", () => {
  const folder = mkdtempSync(join(tmpdir(), "diagnostics-"));
  const file = join(folder, "diagnostics-preferences.json");
  writeFileSync(file, JSON.stringify({ taskLogRecording: "yes", evaluationLogRecording: true }));
  expect(readDiagnosticsPreferences(file)).toEqual({ taskLogRecording: false, evaluationLogRecording: true });
  // An unfinished list is not valid JSON, so both switches fall back to off.
  writeFileSync(file, "[");
  expect(readDiagnosticsPreferences(file)).toEqual({ taskLogRecording: false, evaluationLogRecording: false });
  rmSync(folder, { recursive: true });
});
