import { existsSync, readdirSync, statSync } from "node:fs";
import { basename, extname, join } from "node:path";
import { AUDIO_MIME_TYPES } from "../../../../shared/meetings/audio-formats.ts";
import { type MeetingRecordingManifest, SEGMENT_ROLL_INTERVAL_MS } from "../../../../shared/meetings/records.ts";
import { manifestPath, startOfMeetingDirName } from "../meeting-folder.ts";

/** The manifest that a kill or a full disk has kept from a recording; null for any other folder. */
export function describeUnfinishedRecording(meetingDir: string): MeetingRecordingManifest | null {
  const start = startOfMeetingDirName(basename(meetingDir));
  return !start || existsSync(manifestPath(meetingDir)) ? null : describeSound(meetingDir, /^segment-\d+\.webm$/);
}

/** A manifest from what a meeting's folder and its files of sound tell; null without sound. */
export function describeSound(meetingDir: string, fileName = /^segment-\d+\.\w+$/): MeetingRecordingManifest | null {
  const names = readdirSync(meetingDir).filter((name) => fileName.test(name) && AUDIO_MIME_TYPES.has(extname(name)));
  const files = names.sort().map((file) => ({ file, stats: statSync(join(meetingDir, file)) }));
  const recorded = files.filter(({ stats }) => stats.size > 0);
  const last = recorded.at(-1);
  if (!last) return null;
  const start = startOfMeetingDirName(basename(meetingDir)) ?? recorded[0]!.stats.mtime;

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
  return {
    startedAt: start.toISOString(),
    durationMs,
    sizeBytes,
    mimeType: AUDIO_MIME_TYPES.get(extname(last.file))!,
    segments,
  };
}
