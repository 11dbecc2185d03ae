/*
 * Assembles the meetings part of the host: its state, operations and request handlers, and its
 * hooks for serving audio, starting, reporting work in progress and shutting down. One log, one
 * recording store and one RunningWork are created with the state and shared, so the library store
 * sees the same recordings and runs as the request handlers. On disposal, closeAll finalizes the
 * recordings that contain sound and discards the empty ones.
 */
import { join } from "node:path";
import { MEETING_AUDIO_PREFIX } from "../../../shared/meetings/audio-formats.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { Subject } from "../../subject.ts";
import { createMeetingDiagnostics, type MeetingLog } from "./diagnostics.ts";
import { createMeetingLibraryStore, type MeetingLibraryStore } from "./library/library-store.ts";
import { askBeforeEndingRecording } from "./recording/ask-before-quit.ts";
import { MeetingRecordingStore } from "./recording/recording-store.ts";
import { answerMeetingRequests } from "./requests.ts";
import { RunningWork } from "./running-work.ts";
import { summarizeMeetingSource } from "./summary/operations.ts";
import { lackOfMeetingSummary } from "./summary/summary-file.ts";
import { transcribeMeetingLiveChunk, transcribeMeetingRecording } from "./transcription/operations.ts";

export interface MeetingsState {
  readonly meetingRecordings: MeetingRecordingStore;
  readonly meetingLibrary: MeetingLibraryStore;
  readonly appendMeetingDiagnostic: MeetingLog;
  readonly meetingWork: RunningWork;
}

const operations = {
  transcribeMeetingRecording,
  transcribeMeetingLiveChunk,
  summarizeMeetingSource,
  lackOfMeetingSummary,
};

function createMeetingsState({ storageRoot, options: { storageLayout } }: CorvantaBackendHost): MeetingsState {
  // Both roots fall back to folders under storageRoot when there is no storage layout.
  const meetingsRoot = storageLayout?.userMeetingRoot() ?? join(storageRoot, "meetings");
  const log = createMeetingDiagnostics(storageLayout?.userLogRoot() ?? join(storageRoot, "logs"));
  const meetingWork = new RunningWork();
  // Built before the library store, whose callback asks it whether a folder is being recorded
  // into.
  const recordings = new MeetingRecordingStore(meetingsRoot, log);
  return {
    meetingRecordings: recordings,
    meetingLibrary: createMeetingLibraryStore(
      meetingsRoot,
      log,
      (meetingDir) => recordings.isRecordingInto(meetingDir),
      meetingWork,
    ),
    appendMeetingDiagnostic: log,
    meetingWork,
  };
}

export const meetings: Subject<MeetingsState, typeof operations> = {
  operations,
  createState: createMeetingsState,
  answer: answerMeetingRequests,
  serve: { [MEETING_AUDIO_PREFIX]: ({ meetingLibrary }, request) => meetingLibrary.serveAudio(request) },
  // Gives false unless a transcription runs; a summary alone doesn't count as busy.
  busy: ({ meetingWork }) =>
    meetingWork.isTranscribing && { "zh-CN": "正在转写会议录音", "en-US": "A meeting is being transcribed" },
  start: { others: askBeforeEndingRecording },
  dispose: { others: ({ meetingRecordings }) => void meetingRecordings.closeAll() },
};
