import { join } from "node:path";
import { nowIso } from "../../core/clock.ts";
import { type BoundedJsonlLog, createBoundedJsonlLog } from "../../core/storage/bounded-jsonl-log.ts";

/** A payload holds sizes, names and reasons, never what was said. */
export type MeetingLog = (kind: string, payload: object) => void;

export function createMeetingDiagnostics(logRoot: string): MeetingLog {
  let log: BoundedJsonlLog | undefined;
  let hasWarned = false;
  return (kind, payload) => {
    try {
      log ??= createBoundedJsonlLog(join(logRoot, "meeting-diagnostics.jsonl"));
      log.append(JSON.stringify({ ts: nowIso(), kind, payload }));
    } catch {
      // A recording must not fail because of its log.
      if (!hasWarned) console.warn("[meeting-diagnostics] failed to write log");
      hasWarned = true;
    }
  };
}
