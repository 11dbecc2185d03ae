/*
 * Serves the two transcription requests, one for a whole recorded meeting and one for a single
 * live chunk. Both look up the credentials when sound is about to be sent, and what is thrown
 * inside their `try` goes through `failure` to become the result. The whole recording runs under
 * `host.meetingWork`, whose signal reaches both the cutting and the requests, and it tells the
 * page of its progress. A chunk that belongs to a file goes through the kept speech; any other
 * chunk is sent directly.
 */
import { meetingMembers } from "../../../../bridge/channels/meetings.ts";
import type {
  LiveChunk,
  MeetingResult,
  MeetingTranscribeProgress,
  TranscribedRecording,
  TranscribeRequest,
} from "../../../../shared/meetings/records.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { installedProgram } from "../../../core/programs/find-program.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { noteWork, requireMeetingDir } from "../meeting-folder.ts";
import { failure } from "../results.ts";
import { openKeptSpeech } from "./kept-speech.ts";
import { LastingFailure, type SpeechService, transcribeAudioBuffer } from "./speech-to-text.ts";
import { transcribeRecording } from "./transcribe-recording.ts";

/** Ask for each request: a connector's token can expire during a long meeting. */
async function speechService(host: CorvantaBackendHost): Promise<SpeechService> {
  // Missing or refused credentials become a `LastingFailure`, so `transcribeWithOneRetry` passes
  // them on at once instead of pausing and asking again.
  const { accountId, apiToken } = await host.requireWorkersAiCredentials("transcription").catch((error) => {
    throw new LastingFailure(errorMessage(error));
  });
  return { address: await host.workersAiAddress(accountId), apiToken };
}

export function transcribeMeetingRecording(
  host: CorvantaBackendHost,
  request: TranscribeRequest,
): Promise<MeetingResult<TranscribedRecording>> {
  return host.meetingWork.run(request.meetingDir, "transcribing", (signal) => transcribe(host, request, signal));
}

async function transcribe(
  host: CorvantaBackendHost,
  { meetingDir, language }: TranscribeRequest,
  signal: AbortSignal,
): Promise<MeetingResult<TranscribedRecording>> {
  const log = host.appendMeetingDiagnostic;
  const report = (progress: Omit<MeetingTranscribeProgress, "meetingDir">) =>
    host.options.sendToPage?.(meetingMembers.onMeetingTranscribeProgress.channel, { meetingDir, ...progress });
  const noSegment = { segmentIndex: 0, segmentCount: 0 };
  log("transcribe_start", { meetingDir, language });
  try {
    const folder = requireMeetingDir(host.meetingLibrary.root, meetingDir);
    // The result is dropped on purpose: without credentials the work ends here, before the
    // recording is read or ffmpeg is started.
    await speechService(host);
    const transcribed = await transcribeRecording(folder, {
      // Runs only for a piece that has no kept speech. Because the lookup is inside the function,
      // the second attempt at a piece also gets fresh credentials.
      transcribe: async (audio) => transcribeAudioBuffer(await speechService(host), audio, { language, signal }),
      signal,
      language,
      findFfmpeg: async () => (await host.options.dramaMediaTools?.())?.ffmpegPath ?? installedProgram("ffmpeg"),
      report,
      log,
    });
    // The window that began it may be gone.
    await noteWork(folder, "transcribing", false);
    // Comes after the transcripts are written and the work note is cleared. If either step throws,
    // the page gets the "error" phase and no "done".
    report({ ...noSegment, phase: "done" });
    log("transcribe_done", { meetingDir, partial: transcribed.partial });
    return { ok: true, ...transcribed };
  } catch (thrown) {
    return failure("", thrown, (error) => {
      report({ ...noSegment, phase: "error", error });
      log("transcribe_error", { meetingDir, error });
    });
  }
}

/** Makes one attempt; the page decides about a second. */
export async function transcribeMeetingLiveChunk(
  host: CorvantaBackendHost,
  { chunk, mimeType, language, initialPrompt, ofFile }: LiveChunk,
): Promise<MeetingResult<{ text: string }>> {
  const log = host.appendMeetingDiagnostic;
  const bytes = chunk.length;
  const began = Date.now();
  log("live_chunk_received", { bytes, mimeType, language, initialPromptLength: initialPrompt?.length ?? 0 });
  try {
    const transcribe = async () => transcribeAudioBuffer(await speechService(host), chunk, { language, initialPrompt });
    // The offset in the file serves as the piece's index, so equal sound at 0 and at 60000 ms is
    // kept under two names. The same chunk asked for again at the same offset is answered from the
    // disk, without a request.
    const { text } = await (ofFile
      ? openKeptSpeech(requireMeetingDir(host.meetingLibrary.root, ofFile.meetingDir), language).obtain(
          ofFile.offsetMs,
          chunk,
          transcribe,
        )
      : transcribe());
    log("live_chunk_done", { bytes, textLength: text.length, elapsedMs: Date.now() - began });
    return { ok: true, text };
  } catch (thrown) {
    return failure("", thrown, (error) => log("live_chunk_error", { bytes, error, elapsedMs: Date.now() - began }));
  }
}
