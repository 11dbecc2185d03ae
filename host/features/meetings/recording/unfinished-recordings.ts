import { existsSync } from "node:fs";
import { readdir, stat } from "node:fs/promises";
import { basename, join } from "node:path";
import { type MeetingRecordingManifest, SEGMENT_ROLL_INTERVAL_MS } from "../../../../shared/meetings/records.ts";
import { manifestPath, startOfMeetingDirName } from "../meeting-folder.ts";

/** The manifest that a kill or a full disk has kept from a recording; null for any other folder. */
export async function describeUnfinishedRecording(meetingDir: string): Promise<MeetingRecordingManifest | null> {
  const start = startOfMeetingDirName(basename(meetingDir));
  if (!start || existsSync(manifestPath(meetingDir))) return null;
  const names = (await readdir(meetingDir)).filter((name) => /^segment-\d+\.webm$/.test(name)).sort();
  const files = await Promise.all(names.map(async (file) => ({ file, stats: await stat(join(meetingDir, file)) })));
  const recorded = files.filter(({ stats }) => stats.size > 0);
  const last = recorded.at(-1);
  if (!last) return null;

  // The last write tells when the recording ended, unless the folder has been copied since.
  const untilLastWrite = Math.round(last.stats.mtimeMs - start.getTime());
  const isPlausible = untilLastWrite > 0 && untilLastWrite <= (recorded.length + 0.1) * SEGMENT_ROLL_INTERVAL_MS;
  const durationMs = isPlausible ? untilLastWrite : 0;
  const segments = recorded.map(({ file, stats }, index) => {
    const startOffsetMs = index * SEGMENT_ROLL_INTERVAL_MS;
    const lengthMs = file === last.file ? Math.max(0, durationMs - startOffsetMs) : SEGMENT_ROLL_INTERVAL_MS;
    return { file, startOffsetMs, durationMs: lengthMs, sizeBytes: stats.size };
  });
  const sizeBytes = segments.reduce((sum, segment) => sum + segment.sizeBytes, 0);
  return { startedAt: start.toISOString(), durationMs, sizeBytes, mimeType: "audio/webm", segments };
}
