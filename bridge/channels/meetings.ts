import { plannedRequests, push } from "../members.ts";

export const meetingMembers = {
  ...plannedRequests("meeting", [
    "meetingRecorderOpen",
    "meetingRecorderAppendChunk",
    "meetingRecorderRollSegment",
    "meetingRecorderFinalize",
    "meetingLiveTranscribe",
    "meetingTranscribe",
    "meetingTranscriptRead",
    "meetingTranscriptSave",
    "meetingSummarize",
    "meetingSummaryRead",
    "meetingSummarySave",
    "meetingLibraryList",
    "meetingLibraryRename",
    "meetingLibraryDelete",
    "meetingLibraryImport",
    "meetingLibraryReadAudio",
  ]),
  onMeetingTranscribeProgress: push<unknown>("meeting:transcribe-progress"),
};
