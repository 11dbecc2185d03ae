import type {
  AudioImport,
  CaptureEvent,
  InMeeting,
  LiveChunk,
  MeetingAudioCapture,
  MeetingLibraryEntry,
  MeetingPermissionSnapshot,
  MeetingResult,
  MeetingSummary,
  MeetingTranscribeProgress,
  NewMeetingSummary,
  RecordingRequest,
  SavedTranscript,
  TranscribedRecording,
  TranscribeRequest,
} from "../../shared/meetings/records.ts";
import { push, request } from "../members.ts";

const asking = <Request, Data = object>(name: string) => request<[Request], MeetingResult<Data>>(`meeting:${name}`);

type OfRecording = { recordingId: string };
type Named = InMeeting & { name: string };

export const meetingMembers = {
  getMeetingMediaPermissions: request<[], MeetingPermissionSnapshot>("meeting:media-permissions"),
  meetingRecorderOpen: asking<RecordingRequest, OfRecording & InMeeting & { filePath: string }>("recorder-open"),
  meetingRecorderAppendChunk: asking<OfRecording & { chunk: Uint8Array }, { bytesWritten: number }>("recorder-append"),
  meetingRecorderRollSegment: asking<
    OfRecording & { elapsedMs: number },
    { segmentIndex: number; segmentFile: string }
  >("recorder-roll"),
  meetingRecorderFinalize: asking<
    OfRecording & { durationMs: number },
    InMeeting & { filePath: string; sizeBytes: number; audioCapture?: MeetingAudioCapture | undefined }
  >("recorder-finalize"),
  meetingRecorderDiscard: asking<OfRecording>("recorder-discard"),
  meetingRecorderReportCaptureEvent: asking<CaptureEvent>("recorder-report"),
  /** The user quits: the application waits until the recording is finalized. */
  onMeetingSaveAndStop: push<null>("meeting:save-and-stop"),

  meetingLibraryList: request<[], MeetingResult<{ entries: MeetingLibraryEntry[] }>>("meeting:library-list"),
  meetingLibraryRename: asking<InMeeting & { newName: string }, Named>("library-rename"),
  meetingLibraryDelete: asking<InMeeting>("library-delete"),
  meetingLibraryImport: asking<AudioImport, Named>("library-import"),
  /** Where the page plays the file or reads it part by part: an hour of sound is too long for an answer. */
  meetingLibraryReadAudio: asking<
    InMeeting & { file: string },
    { address: string; sizeBytes: number; mimeType: string }
  >("library-read-audio"),

  meetingLiveTranscribe: asking<LiveChunk, { text: string }>("live-transcribe"),
  /** Before and after a transcription of the page's own, so that the next start can tell of one that a kill has ended. */
  meetingNoteTranscription: asking<InMeeting & { isRunning: boolean }>("note-transcription"),
  meetingTranscribe: asking<TranscribeRequest, TranscribedRecording>("transcribe"),
  onMeetingTranscribeProgress: push<MeetingTranscribeProgress>("meeting:transcribe-progress"),
  meetingTranscriptRead: asking<InMeeting, { exists: boolean; content: string }>("transcript-read"),
  meetingTranscriptSave: asking<SavedTranscript, { path: string }>("transcript-save"),

  /** Waits for what the host still makes of a meeting, as when the window was reloaded meanwhile. */
  meetingWorkOutcome: asking<InMeeting>("work-outcome"),
  meetingSummarize: asking<InMeeting, NewMeetingSummary>("summarize"),
  meetingSummaryRead: asking<{ sourceId: string }, MeetingSummary>("summary-read"),
  meetingSummarySave: asking<MeetingSummary, { sourceId: string }>("summary-save"),
};
