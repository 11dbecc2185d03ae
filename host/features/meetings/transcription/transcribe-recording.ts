import { readFile } from "node:fs/promises";
import { basename } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import type { MeetingTranscribeProgress, TranscribedRecording } from "../../../../shared/meetings/records.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import type { MeetingLog } from "../diagnostics.ts";
import { readRecordingSidecar, writeTranscript } from "../meeting-folder.ts";
import { type FindFfmpeg, resolveSegments } from "./audio-pieces.ts";
import { LastingFailure, type Speech } from "./speech-to-text.ts";
import { renderTranscriptMarkdown } from "./transcript-markdown.ts";
import { mergeVtt } from "./vtt.ts";

const RETRY_PAUSE_MS = 1000;

interface Services {
  transcribe(audio: Uint8Array): Promise<Speech>;
  report(progress: Omit<MeetingTranscribeProgress, "meetingDir">): void;
  findFfmpeg: FindFfmpeg;
  log: MeetingLog;
}

/** Writes both transcripts. A failure after the first segment keeps what came before it. */
export async function transcribeRecording(
  meetingDir: string,
  { transcribe, report, findFfmpeg, log }: Services,
): Promise<TranscribedRecording> {
  const manifest = await readRecordingSidecar(meetingDir);
  await using audio = await resolveSegments(meetingDir, manifest, findFfmpeg);
  const segmentCount = audio.pieces.length;
  const parts: (Speech & { startOffsetMs: number })[] = [];
  let failureNote: string | undefined;

  for (const { path, startOffsetMs } of audio.pieces) {
    const segmentIndex = parts.length + 1;
    const segment = { meetingDir, segmentIndex, file: basename(path) };
    report({ segmentIndex, segmentCount, phase: "transcribing" });
    const bytes = await readFile(path);
    const began = Date.now();
    try {
      parts.push({ ...(await transcribeWithOneRetry(() => transcribe(bytes))), startOffsetMs });
      log("segment_done", { ...segment, segmentCount, elapsedMs: Date.now() - began });
    } catch (error) {
      log("segment_error", { ...segment, error: errorMessage(error) });
      if (segmentIndex === 1) throw error;
      failureNote = `第 ${segmentIndex} 段起转写失败：${errorMessage(error)}`;
      break;
    }
  }
  if (!parts.some(({ text }) => text.trim())) throw new Error(failureNote ?? "没有识别到语音。");

  report({ segmentIndex: segmentCount, segmentCount, phase: "merging" });
  return {
    transcriptPath: await writeTranscript(meetingDir, ".md", renderTranscriptMarkdown(parts, manifest, failureNote)),
    vttPath: await writeTranscript(meetingDir, ".vtt", mergeVtt(parts)),
    partial: failureNote !== undefined,
  };
}

function transcribeWithOneRetry(attempt: () => Promise<Speech>): Promise<Speech> {
  return attempt().catch(async (error) => {
    if (error instanceof LastingFailure) throw error;
    await pause(RETRY_PAUSE_MS);
    return attempt();
  });
}
