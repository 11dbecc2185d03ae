import { dirname } from "node:path";
import type { DiagnosticsSnapshot, LogLocation } from "../../../shared/session/bootstrap-data.ts";
import type { DiagnosticsPreferences } from "./diagnostics-preferences.ts";

/** The launch arguments and environment variables that force a log, whatever the user's switch says. */
export function resolveDebugLogFlag(args: readonly string[], env: NodeJS.ProcessEnv): boolean {
  return args.includes("--corvanta-debug-log") || env.CORVANTA_DEBUG_LOG === "1";
}

export function resolveEvaluationLogFlag(args: readonly string[], env: NodeJS.ProcessEnv): boolean {
  return args.includes("--corvanta-evaluation-log") || env.CORVANTA_EVALUATION_LOG === "1";
}

export interface LogFlags {
  debugLog: boolean;
  evaluationLog: boolean;
}

/** Whether a run that starts with these records the task log. */
export function resolveEffectiveDebugLogEnabled(preferences: DiagnosticsPreferences, flags: LogFlags): boolean {
  return preferences.taskLogRecording || flags.debugLog;
}

export function resolveEffectiveEvaluationLogEnabled(preferences: DiagnosticsPreferences, flags: LogFlags): boolean {
  return preferences.evaluationLogRecording || flags.evaluationLog;
}

/** Says of every log location whether the next start will record it. */
export function applyTaskLogPreference(
  diagnostics: DiagnosticsSnapshot,
  { preferences, flags }: { preferences: DiagnosticsPreferences; flags: LogFlags },
): DiagnosticsSnapshot {
  const requested: Record<string, boolean> = {
    backend: resolveEffectiveDebugLogEnabled(preferences, flags),
    evaluation: resolveEffectiveEvaluationLogEnabled(preferences, flags),
  };
  return {
    ...diagnostics,
    logLocations: diagnostics.logLocations.map((location) => ({
      ...location,
      requested: requested[location.id] ?? location.recording,
    })),
  };
}

/** The host's snapshot with the shell's own log in front. */
export function withShellLog(snapshot: DiagnosticsSnapshot, shellLog: string): DiagnosticsSnapshot {
  const shell: LogLocation = { id: "shell", path: shellLog, recording: true };
  const others = snapshot.logLocations.filter((location) => location.id !== "shell");
  return { ...snapshot, logPath: shellLog, logLocations: [shell, ...others] };
}

/** The folder to open for a log: the shell's holds a file, the others are folders; an unknown one gives the shell's. */
export function resolveLogRevealTarget(diagnostics: DiagnosticsSnapshot, id = "shell"): string {
  const location = diagnostics.logLocations.find((entry) => entry.id === id);
  if (!location) return dirname(diagnostics.logPath);
  return id === "shell" ? dirname(location.path) : location.path;
}
