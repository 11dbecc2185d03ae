/*
 * Takes a recording from its manifest to a Markdown and a VTT transcript. The pieces are heard one
 * after another in the order of time, each through the kept speech, so a later try sends only
 * those that were not kept. The first failure ends the loop, and what was heard before it is still
 * rendered and written, with a note. Only a complete run clears the kept speech.
 */
import { readFile } from "node:fs/promises";
import { basename } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import type { MeetingTranscribeProgress, TranscribedRecording } from "../../../../shared/meetings/records.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import type { MeetingLog } from "../diagnostics.ts";
import { readRecordingSidecar, writeTranscript } from "../meeting-folder.ts";
import { readTranscript } from "../saved-transcript.ts";
import { type FindFfmpeg, resolveSegments } from "./audio-pieces.ts";
import { notePartlyTranscribed, openKeptSpeech } from "./kept-speech.ts";
import { LastingFailure, type Speech } from "./speech-to-text.ts";
import { renderTranscriptMarkdown, spokenLength } from "./transcript-markdown.ts";
import { mergeVtt } from "./vtt.ts";

const RETRY_PAUSE_MS = 1000;

interface Services {
  transcribe(audio: Uint8Array): Promise<Speech>;
  /** The one that `transcribe` listens for. */
  language?: string | undefined;
  signal: AbortSignal;
  report(progress: Omit<MeetingTranscribeProgress, "meetingDir">): void;
  findFfmpeg: FindFfmpeg;
  log: MeetingLog;
}

/**
 * Writes both transcripts. A failure after the first segment keeps what came before it, unless an earlier transcript
 * holds more.
 */
export async function transcribeRecording(
  meetingDir: string,
  { transcribe, language, signal, report, findFfmpeg, log }: Services,
): Promise<TranscribedRecording> {
  const kept = openKeptSpeech(meetingDir, language);
  const manifest = await readRecordingSidecar(meetingDir);
  // `await using` removes the cut pieces however this function ends, by a return or by a throw.
  // They must stay until the loop has read them.
  await using audio = await resolveSegments(meetingDir, manifest, findFfmpeg, signal);
  const segmentCount = audio.pieces.length;
  const parts: (Speech & { startOffsetMs: number })[] = [];
  let failure: { reason: string; note: string } | undefined;

  for (const { path, startOffsetMs } of audio.pieces) {
    signal.throwIfAborted();
    // Counts from one. The loop stops at the first failure, so `parts` holds every piece before
    // this one. The number is also part of the kept file's name, so a later try finds a piece only
    // under the same number.
    const segmentIndex = parts.length + 1;
    const segment = { meetingDir, segmentIndex, file: basename(path) };
    report({ segmentIndex, segmentCount, phase: "transcribing" });
    const bytes = await readFile(path);
    const began = Date.now();
    try {
      const speech = await kept.obtain(segmentIndex, bytes, () =>
        transcribeWithOneRetry(() => transcribe(bytes), signal),
      );
      parts.push({ ...speech, startOffsetMs });
      log("segment_done", { ...segment, segmentCount, elapsedMs: Date.now() - began });
    } catch (error) {
      // A cancelled run must leave as an abort; otherwise it would be taken for a failed piece and
      // written as a partial transcript.
      signal.throwIfAborted();
      const reason = errorMessage(error);
      log("segment_error", { ...segment, error: reason });
      // Nothing has been heard yet, so there is no partial transcript to write.
      if (segmentIndex === 1) throw error;
      failure = { reason, note: `第 ${segmentIndex} 段起转写失败：${reason}` };
      break;
    }
  }
  // Silent pieces are no speech: if the first is silent and the second fails, the failure's note
  // is thrown, not the message about silence.
  if (!parts.some(({ text }) => text.trim())) throw new Error(failure?.note ?? "没有识别到语音。");

  report({ segmentIndex: segmentCount, segmentCount, phase: "merging" });
  const transcript = renderTranscriptMarkdown(parts, manifest, failure?.note);
  // Read only after a failure; a complete run replaces whatever is there.
  const earlier = failure && (await readTranscript(meetingDir));
  // An earlier transcript of equal length is overwritten. When this throws, the kept pieces stay
  // for the next try.
  if (earlier && spokenLength(earlier) > spokenLength(transcript))
    throw new Error(`中途出错，已保留原来更完整的转写文本：${failure?.reason}`);
  const written = {
    transcriptPath: await writeTranscript(meetingDir, ".md", transcript),
    vttPath: await writeTranscript(meetingDir, ".vtt", mergeVtt(parts)),
  };
  // Must follow both writes: if the pieces were forgotten first and a write then failed, the
  // speech would have to be paid for again.
  await (failure ? notePartlyTranscribed(meetingDir) : kept.forget());
  return { ...written, partial: failure !== undefined };
}

function transcribeWithOneRetry(attempt: () => Promise<Speech>, signal: AbortSignal): Promise<Speech> {
  // A failure of the second attempt goes to the caller as it is.
  return attempt().catch(async (error) => {
    if (error instanceof LastingFailure) throw error;
    // An abort during the pause rejects at once, so no second request is made.
    await pause(RETRY_PAUSE_MS, undefined, { signal });
    return attempt();
  });
}
