/*
 * Holds the state of the log switches while the application runs. The stored preferences are read
 * once at creation; a change is written to the file, then kept in memory, and shows in the next
 * snapshot. Each snapshot is built afresh from the host's, with the shell's log and the current
 * switches applied. The end of the shell's log is read from disk on request.
 */
import { closeSync, fstatSync, openSync, readSync } from "node:fs";
import type { DiagnosticsSnapshot } from "../../../shared/session/bootstrap-data.ts";
import { applyTaskLogPreference, type LogFlags, resolveLogRevealTarget, withShellLog } from "./diagnostics.ts";
import {
  type DiagnosticsPreferences,
  readDiagnosticsPreferences,
  writeDiagnosticsPreferences,
} from "./diagnostics-preferences.ts";

const recentLogBytes = 16 * 1024;
const recentLogLines = 80;

export interface ShellDiagnosticsOptions {
  preferencesFile: string;
  shellLogFile: string;
  flags: LogFlags;
  /** The host's own snapshot. */
  snapshot(): DiagnosticsSnapshot;
}

export interface ShellDiagnostics {
  /** As they were stored when the application started: what this run records. */
  readonly startPreferences: DiagnosticsPreferences;
  getDiagnostics(): DiagnosticsSnapshot;
  setRecording(log: keyof DiagnosticsPreferences, enabled: boolean): DiagnosticsSnapshot;
  resolveLogRevealTarget(id?: string): string;
  getRecentLogs(): string;
}

export function createShellDiagnostics(options: ShellDiagnosticsOptions): ShellDiagnostics {
  const startPreferences = readDiagnosticsPreferences(options.preferencesFile);
  // Changes replace this object and never alter it, so startPreferences keeps the values of the
  // start.
  let preferences = startPreferences;
  const getDiagnostics = () =>
    applyTaskLogPreference(withShellLog(options.snapshot(), options.shellLogFile), {
      preferences,
      flags: options.flags,
    });
  return {
    startPreferences,
    getDiagnostics,
    setRecording(log, enabled) {
      const changed = { ...preferences, [log]: enabled === true };
      // Written first: if this throws, the switches in memory stay as they were and still agree
      // with the last successful write.
      writeDiagnosticsPreferences(options.preferencesFile, changed);
      preferences = changed;
      return getDiagnostics();
    },
    resolveLogRevealTarget: (id) => resolveLogRevealTarget(getDiagnostics(), id),
    getRecentLogs: () => readLastLines(options.shellLogFile),
  };
}

function readLastLines(file: string): string {
  let log: number;
  try {
    log = openSync(file, "r");
  } catch {
    // Nothing has been logged yet.
    return "";
  }
  try {
    const { size } = fstatSync(log);
    // At most the last 16 KiB are read: a log of 20000 bytes starts at 3616.
    const start = Math.max(0, size - recentLogBytes);
    const bytes = Buffer.alloc(size - start);
    readSync(log, bytes, 0, bytes.length, start);
    const lines = bytes.toString("utf8").trimEnd().split("\n");
    // A start past zero may fall inside a line, or even inside a character, so the first piece is
    // dropped.
    return (start > 0 ? lines.slice(1) : lines).slice(-recentLogLines).join("\n");
  } finally {
    closeSync(log);
  }
}
