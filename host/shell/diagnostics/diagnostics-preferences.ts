/*
 * Keeps the two log switches in a JSON file. Reading falls back to both switches off when the file
 * can't be used, while writing has no such guard.
 */
import { readFileSync } from "node:fs";
import { isRecord } from "../../../shared/rules.ts";
import { writeFileAtomicSync } from "../../core/storage/atomic-file.ts";

/** Which logs the next start records. */
export interface DiagnosticsPreferences {
  taskLogRecording: boolean;
  evaluationLogRecording: boolean;
}

export const DEFAULT_DIAGNOSTICS_PREFERENCES: Readonly<DiagnosticsPreferences> = {
  taskLogRecording: false,
  evaluationLogRecording: false,
};

export function readDiagnosticsPreferences(file: string): DiagnosticsPreferences {
  try {
    const stored: unknown = JSON.parse(readFileSync(file, "utf8"));
    // Valid JSON may still be a list or null. The defaults are copied so that a caller can't
    // change the shared object.
    if (!isRecord(stored)) return { ...DEFAULT_DIAGNOSTICS_PREFERENCES };
    // Only a literal true counts, so "yes" or 1 leaves a log off.
    return {
      taskLogRecording: stored.taskLogRecording === true,
      evaluationLogRecording: stored.evaluationLogRecording === true,
    };
  } catch {
    // Missing or damaged: the switches stand as on a first start.
    return { ...DEFAULT_DIAGNOSTICS_PREFERENCES };
  }
}

export function writeDiagnosticsPreferences(file: string, preferences: DiagnosticsPreferences): void {
  writeFileAtomicSync(file, `${JSON.stringify(preferences, null, 2)}\n`);
}
