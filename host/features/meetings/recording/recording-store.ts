// Every call is synchronous: chunks can't overtake each other, and what was acknowledged survives a kill.
import { randomUUID } from "node:crypto";
import { closeSync, openSync, rmSync, writeSync } from "node:fs";
import { join } from "node:path";
import {
  CAPTURE_EVENT_KINDS,
  type CaptureEvent,
  type MeetingResult,
  type MeetingSegmentRecord,
  type RecordingRequest,
} from "../../../../shared/meetings/records.ts";
import { createSignal } from "../../../../shared/signal.ts";
import type { MeetingLog } from "../diagnostics.ts";
import { buildMeetingDirName, resolveMeetingDir, segmentFileName, writeManifest } from "../meeting-folder.ts";
import { failure } from "../results.ts";

interface ActiveMeetingRecording extends RecordingRequest {
  meetingDir: string;
  startedAt: Date;
  /** The finished ones. */
  segments: MeetingSegmentRecord[];
  /**
   * Takes the chunks until finishSegment copies it into `segments`. Its sizeBytes covers this file
   * alone, while bytesWritten covers all of them.
   */
  current: { file: string; handle: number; startOffsetMs: number; sizeBytes: number };
  bytesWritten: number;
}

const notOpen = { ok: false, error: "录音会话不存在或已结束" } as const;

/**
 * An id lives in #open from open until finalize or discard, with appendChunk and rollSegment
 * called in between as often as needed. An id that is unknown or has ended gets notOpen instead of
 * an exception. A disk error inside #attempt comes back as a failed result and is logged, so a
 * failed append or roll leaves the entry open to be finalized.
 */
export class MeetingRecordingStore {
  /** Emits true when a recording begins, and false when the last one has ended. */
  readonly changed = createSignal<boolean>();
  readonly #open = new Map<string, ActiveMeetingRecording>();
  readonly #root: string;
  readonly #log: MeetingLog;

  constructor(root: string, log: MeetingLog) {
    this.#root = root;
    this.#log = log;
  }

  hasActiveRecording(): boolean {
    return this.#open.size > 0;
  }

  /**
   * The comparison is by exact string, so the folder has to be spelled the way resolveMeetingDir
   * returned it.
   */
  isRecordingInto(meetingDir: string): boolean {
    return [...this.#open.values()].some((recording) => recording.meetingDir === meetingDir);
  }

  open(request: RecordingRequest, now = new Date()) {
    return this.#attempt("无法创建会议录音目录：", "recorder_open_error", undefined, () => {
      const meetingDir = resolveMeetingDir(this.#root, buildMeetingDirName(now));
      // The file comes before the map entry: when it can't be created, no recording is registered
      // and no change is emitted.
      const current = openSegment(meetingDir, 1, 0);
      const recordingId = randomUUID();
      this.#open.set(recordingId, { ...request, meetingDir, startedAt: now, segments: [], current, bytesWritten: 0 });
      if (this.#open.size === 1) this.changed.emit(true);
      this.#log("recorder_open", { meetingDir, mimeType: request.mimeType, audioCapture: request.audioCapture });
      return { recordingId, meetingDir, filePath: join(meetingDir, current.file) };
    });
  }

  appendChunk({ recordingId, chunk }: { recordingId: string; chunk: Uint8Array }) {
    const recording = this.#open.get(recordingId);
    if (!recording) return notOpen;
    return this.#attempt("写入录音数据失败：", "recorder_append_error", recording.meetingDir, () => {
      // If this throws halfway, the bytes already written stay counted, and the next append
      // continues after them.
      writeAllSync(recording, chunk);
      return { bytesWritten: recording.bytesWritten };
    });
  }

  rollSegment({ recordingId, elapsedMs }: { recordingId: string; elapsedMs: number }) {
    const recording = this.#open.get(recordingId);
    if (!recording) {
      this.#log("recorder_roll_error", { error: notOpen.error });
      return notOpen;
    }
    const { meetingDir } = recording;
    return this.#attempt("切换录音分段失败：", "recorder_roll_error", meetingDir, () => {
      // Files count from 1, and the open one isn't in `segments` yet: with none finished, file 1
      // is open and the next is 0 + 2 = 2.
      const segmentIndex = recording.segments.length + 2;
      // First, so that a failure leaves the recording as it was, ready to be finalized.
      const next = openSegment(meetingDir, segmentIndex, elapsedMs);
      // Must run before `current` is replaced, because it records and closes whatever `current`
      // holds. The same elapsedMs ends this file and starts the next, so the offsets leave no gap.
      finishSegment(recording, elapsedMs);
      recording.current = next;
      this.#log("recorder_roll", { meetingDir, segmentIndex });
      return { segmentIndex, segmentFile: join(meetingDir, next.file) };
    });
  }

  finalize({ recordingId, durationMs }: { recordingId: string; durationMs: number }) {
    const recording = this.#open.get(recordingId);
    if (!recording) return notOpen;
    // Taken out first, so that no later call can reach the closed handle: a second one for the
    // same id gets notOpen, even when the manifest couldn't be saved.
    this.#open.delete(recordingId);
    const result = this.#finalize(recording, durationMs);
    if (this.#open.size === 0) this.changed.emit(false);
    return result;
  }

  #finalize(recording: ActiveMeetingRecording, durationMs: number) {
    finishSegment(recording, durationMs);
    const { meetingDir, mimeType, audioCapture, bytesWritten: sizeBytes } = recording;
    // A recording that ends just after a roll has an empty last file, which nothing can play or transcribe.
    const segments = recording.segments.filter((segment) => segment.sizeBytes > 0);
    return this.#attempt("保存录音失败：", "recorder_finalize_error", meetingDir, () => {
      const startedAt = recording.startedAt.toISOString();
      writeManifest(meetingDir, { startedAt, durationMs, sizeBytes, mimeType, segments, audioCapture });
      this.#log("recorder_finalize", {
        meetingDir,
        durationMs,
        sizeBytes,
        segmentCount: segments.length,
        audioCapture,
      });
      return { filePath: join(meetingDir, recording.current.file), meetingDir, sizeBytes, audioCapture };
    });
  }

  /** For a start that failed. A recording that contains sound is finalized instead, whatever the page believes. */
  discard({ recordingId }: { recordingId: string }, now = new Date()): MeetingResult {
    const recording = this.#open.get(recordingId);
    if (!recording) return notOpen;
    if (recording.bytesWritten > 0) {
      // No duration is passed in here, so the clock supplies it. A clock that was set back would
      // make it negative, hence the floor of 0.
      return this.finalize({ recordingId, durationMs: Math.max(0, now.getTime() - recording.startedAt.getTime()) });
    }
    this.#open.delete(recordingId);
    if (this.#open.size === 0) this.changed.emit(false);
    // Closes the handle before the folder goes, since Windows can refuse to remove a folder that
    // holds an open file. The end of 0 doesn't matter, as the record is dropped.
    finishSegment(recording, 0);
    try {
      rmSync(recording.meetingDir, { recursive: true, force: true });
    } catch (error) {
      return failure("删除录音失败：", error);
    }
    this.#log("recorder_discard", { meetingDir: recording.meetingDir });
    return { ok: true };
  }

  reportCaptureEvent(event?: CaptureEvent): MeetingResult {
    if (!event || !CAPTURE_EVENT_KINDS.includes(event.kind)) return { ok: false, error: "不支持的会议录音诊断事件" };
    const { kind, reason, trackSources, permissions } = event;
    this.#log(kind, { reason, trackSources, permissions });
    return { ok: true };
  }

  /** For when the page that records is gone, or the application ends. */
  closeAll(now = new Date()): { finalized: number; aborted: number } {
    const results = [...this.#open.keys()].map((recordingId) => this.discard({ recordingId }, now));
    // An empty recording that was removed counts here as well as a saved one; `aborted` is what
    // failed to be saved or removed.
    const finalized = results.filter(({ ok }) => ok).length;
    return { finalized, aborted: results.length - finalized };
  }

  quiesceActiveRecordingsForUpdateRestart(now = new Date()) {
    const counts = this.closeAll(now);
    this.#log("recorder_update_restart_quiesce", counts);
    return counts;
  }

  #attempt<Data extends object>(
    lead: string,
    errorKind: string,
    meetingDir: string | undefined,
    work: () => Data,
  ): MeetingResult<Data> {
    try {
      return { ok: true, ...work() };
    } catch (thrown) {
      return failure(lead, thrown, (error) => this.#log(errorKind, { meetingDir, error }));
    }
  }
}

/**
 * The flag "w" empties a file that exists already, so an index must not be used twice in a folder.
 * The handle stays open until finishSegment closes it.
 */
function openSegment(meetingDir: string, index: number, startOffsetMs: number): ActiveMeetingRecording["current"] {
  const file = segmentFileName(index);
  return { file, handle: openSync(join(meetingDir, file), "w"), startOffsetMs, sizeBytes: 0 };
}

/** Counts as it goes, so that the sizes are true also when the disk fills up in the middle. */
function writeAllSync(recording: ActiveMeetingRecording, chunk: Uint8Array): void {
  for (let offset = 0; offset < chunk.length; ) {
    // writeSync may take fewer bytes than offered: if 6 of 10 are written, the next pass starts at
    // offset 6 for the other 4.
    const written = writeSync(recording.current.handle, chunk, offset);
    // Without this, a write of 0 bytes would repeat forever.
    if (written <= 0) throw new Error("写入返回长度为 0，可能磁盘已满");
    offset += written;
    recording.current.sizeBytes += written;
    recording.bytesWritten += written;
  }
}

/**
 * Call it once for each handle. A file that starts at 60000 and ends at 90000 lasts 30000 ms; an
 * end before the start, like the 0 that discard passes after a roll, gives 0.
 */
function finishSegment({ current, segments }: ActiveMeetingRecording, endMs: number): void {
  const { file, handle, startOffsetMs, sizeBytes } = current;
  segments.push({ file, startOffsetMs, durationMs: Math.max(0, endMs - startOffsetMs), sizeBytes });
  try {
    closeSync(handle);
  } catch {
    // What was written is in the file either way.
  }
}
