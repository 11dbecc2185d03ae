import { z } from "zod";
import type { MediaAccessStatus } from "../system/media-access.ts";

/** `error` is a sentence for the user. */
export type MeetingResult<Data = object> = ({ ok: true } & Data) | { ok: false; error: string };

export interface MeetingPermissionSnapshot {
  platform: "darwin" | "win32" | "other";
  microphone: MediaAccessStatus;
  screen: MediaAccessStatus;
}

export const CAPTURE_EVENT_KINDS = [
  "system_audio_unavailable",
  "microphone_permission_denied",
  "microphone_unavailable",
] as const;
export type CaptureEventKind = (typeof CAPTURE_EVENT_KINDS)[number];

export type TrackSource = "microphone" | "system-audio";

/** What a recording really contains, which may be less than the user asked for. */
export interface MeetingAudioCapture {
  trackSources: TrackSource[];
  systemAudioRequested: boolean;
  degraded: boolean;
  degradationReason: CaptureEventKind | null;
  permissions: MeetingPermissionSnapshot;
}

export interface CaptureEvent {
  kind: CaptureEventKind;
  reason: string;
  trackSources: TrackSource[];
  permissions: MeetingPermissionSnapshot;
}

export const SEGMENT_ROLL_INTERVAL_MS = 10 * 60_000;

const MeetingSegmentRecord = z.looseObject({
  file: z.string(),
  startOffsetMs: z.number().catch(0),
  durationMs: z.number().catch(0),
  sizeBytes: z.number().catch(0),
});
export type MeetingSegmentRecord = z.infer<typeof MeetingSegmentRecord>;

const optionalText = z.string().optional().catch(undefined);

/** The "recording.json" of a meeting's folder. A damaged optional member doesn't hide the meeting. */
export const MeetingRecordingManifest = z.looseObject({
  startedAt: z.string(),
  /** 0 when it is unknown, as for an import. */
  durationMs: z.number(),
  sizeBytes: z.number(),
  mimeType: z.string(),
  segments: z.array(MeetingSegmentRecord),
  audioCapture: z
    .custom<MeetingAudioCapture>((capture) => Array.isArray((capture as MeetingAudioCapture | null)?.trackSources))
    .optional()
    .catch(undefined),
  importedFrom: optionalText,
  sourceId: optionalText,
  summarizedAt: optionalText,
  // Earlier releases wrote these three.
  kbImportedAt: optionalText,
  kbArticleId: optionalText,
  language: optionalText,
});
export type MeetingRecordingManifest = z.infer<typeof MeetingRecordingManifest>;

export const meetingWorks = ["transcribing", "summarizing"] as const;
export type MeetingWork = (typeof meetingWorks)[number];

export interface MeetingLibraryEntry {
  meetingDir: string;
  name: string;
  startedAt: string;
  durationMs: number;
  sizeBytes: number;
  mimeType: string;
  segmentFiles: string[];
  hasTranscript: boolean;
  /** What is kept of a transcription that didn't get to its end. */
  transcribedPieces: number;
  /** The newest transcription has not heard all of the sound, as when it was cut off. */
  isPartlyTranscribed: boolean;
  /** What the host makes of it now. */
  underWay?: MeetingWork | undefined;
  /** What was under way when the application was killed, or the window that did it was reloaded. */
  cutOff?: MeetingWork | undefined;
  kbImported: boolean;
  sourceId?: string | undefined;
  summarized?: boolean;
  promotedArticleId?: string | null;
  /** Its article still has the meeting's earlier name or summary. */
  needsReimport?: boolean;
}

export interface MeetingTranscribeProgress {
  meetingDir: string;
  segmentIndex: number;
  segmentCount: number;
  phase: "transcribing" | "merging" | "done" | "error";
  error?: string;
}

export interface InMeeting {
  meetingDir: string;
}

export interface RecordingRequest {
  mimeType: string;
  audioCapture?: MeetingAudioCapture;
}

export interface AudioImport {
  fileName: string;
  bytes: Uint8Array;
  lastModified?: number;
}

export interface TranscribeRequest extends InMeeting {
  /** Detected when absent. */
  language?: string | undefined;
}

export interface LiveChunk {
  chunk: Uint8Array;
  mimeType: string;
  language?: string | undefined;
  initialPrompt?: string | undefined;
  /** The place of the chunk in a meeting that is there already. What is heard of it outlives the window. */
  ofFile?: (InMeeting & { offsetMs: number }) | undefined;
}

export interface SavedTranscript extends InMeeting {
  content: string;
  /** Not all of the sound could be transcribed. */
  hasGaps?: boolean | undefined;
}

export interface TranscribedRecording {
  transcriptPath: string;
  vttPath: string;
  partial: boolean;
}

/** What a summary lacks: some of the recording was never transcribed, or was only after the summary was written. */
export type SummaryLack = "untranscribed" | "newer_transcript";

export interface MeetingSummary {
  sourceId: string;
  content: string;
  lack?: SummaryLack | undefined;
  /** The user has changed what the model wrote. */
  isEdited?: boolean;
}

export type NewMeetingSummary = MeetingSummary & { suggestedArticleId: string };
