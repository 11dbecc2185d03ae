/*
 * Connects the page's meeting requests to the parts of the host that answer them. Recorder calls
 * go to the recording store, library calls to the library store, and reading or saving a summary
 * to the knowledge vault. Renaming and deleting touch both library and vault: the library goes
 * first and its result is what the page gets, while a failure in the vault only leaves a console
 * warning.
 */
import { meetingMembers } from "../../../bridge/channels/meetings.ts";
import { hostPlatform } from "../../core/platform.ts";
import type { RequestDoor } from "../../core/request-door.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { readSourceManifest } from "../knowledge/sources/source-manifest.ts";
import { enrichLibraryEntries } from "./library/knowledge-facts.ts";
import { readMeetingMediaPermissions } from "./media-permissions.ts";
import { noteWork, requireMeetingDir } from "./meeting-folder.ts";
import { resultOf } from "./results.ts";
import {
  forgetMeetingSummary,
  readMeetingSummarySource,
  renameMeetingSummary,
  saveMeetingSummarySource,
} from "./summary/summary-file.ts";

export function answerMeetingRequests(door: RequestDoor, host: CorvantaBackendHost): void {
  const { meetingRecordings: recordings, meetingLibrary: library, knowledgeBaseVaultDir: vaultDir } = host;
  door.answer(meetingMembers, {
    getMeetingMediaPermissions: () => readMeetingMediaPermissions(hostPlatform(), host.options.desktop?.mediaAccess),
    // Called through arrows because the store's methods reach private fields through `this`, which
    // a bare reference would lose.
    meetingRecorderOpen: (request) => recordings.open(request),
    meetingRecorderAppendChunk: (request) => recordings.appendChunk(request),
    meetingRecorderRollSegment: (request) => recordings.rollSegment(request),
    meetingRecorderFinalize: (request) => recordings.finalize(request),
    meetingRecorderDiscard: (request) => recordings.discard(request),
    meetingRecorderReportCaptureEvent: (event) => recordings.reportCaptureEvent(event),

    async meetingLibraryList() {
      const listed = await library.list();
      if (!listed.ok) return listed;
      // A damaged vault must not hide the recordings.
      const manifest = await readSourceManifest(vaultDir).catch(() => null);
      return { ok: true, entries: enrichLibraryEntries(vaultDir, listed.entries, manifest?.sources ?? []) };
    },
    async meetingLibraryRename(request) {
      // The library goes first, and its result carries the new folder and name that the vault's
      // summary then takes over.
      const renamed = await library.rename(request);
      // A damaged vault must not undo it.
      if (renamed.ok) await renameMeetingSummary(vaultDir, request.meetingDir, renamed).catch(console.warn);
      return renamed;
    },
    async meetingLibraryDelete(request) {
      const deleted = await library.deleteMeeting(request);
      // A meeting that couldn't be deleted is still there, so it keeps its summary.
      if (deleted.ok) await forgetMeetingSummary(vaultDir, request.meetingDir).catch(console.warn);
      return deleted;
    },
    meetingLibraryImport: library.importAudio,
    meetingLibraryReadAudio: library.readAudio,

    meetingLiveTranscribe: host.transcribeMeetingLiveChunk,
    meetingNoteTranscription: ({ meetingDir, isRunning }) =>
      resultOf("", async () => {
        // requireMeetingDir is called inside the callback, so that anything it throws turns into a
        // failed result for the page.
        await noteWork(requireMeetingDir(library.root, meetingDir), "transcribing", isRunning);
        return {};
      }),
    meetingTranscribe: host.transcribeMeetingRecording,
    // Waits for a run that is still going; with none it answers ok at once.
    async meetingWorkOutcome({ meetingDir }) {
      return host.meetingWork.outcome(meetingDir);
    },
    meetingTranscriptRead: library.readTranscript,
    meetingTranscriptSave: library.saveTranscript,

    meetingSummarize: host.summarizeMeetingSource,
    meetingSummaryRead: ({ sourceId }) => readMeetingSummarySource(vaultDir, sourceId),
    meetingSummarySave: (summary) => saveMeetingSummarySource(vaultDir, summary),
  });
}
