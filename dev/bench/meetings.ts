// Measures how long a meeting of two hours holds the host, and how much memory it takes there.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setImmediate as nextTurn } from "node:timers/promises";
import { runProgram } from "../../host/core/programs/run-program.ts";
import { createMeetingLibraryStore } from "../../host/features/meetings/library/library-store.ts";
import { MeetingRecordingStore } from "../../host/features/meetings/recording/recording-store.ts";
import { transcribeAudioBuffer } from "../../host/features/meetings/transcription/speech-to-text.ts";
import { transcribeRecording } from "../../host/features/meetings/transcription/transcribe-recording.ts";
import { practiceAccount, practiceApiToken } from "../cloudflare/stand-in-cloudflare.ts";
import { milliseconds, watchEventLoop } from "./measure.ts";

const SECONDS = 2 * 60 * 60;
const log = () => {};
const megabytes = (bytes: number) => `${Math.round(bytes / 2 ** 20)} MB`;

export async function benchMeetings(): Promise<string[]> {
  const folder = mkdtempSync(join(tmpdir(), "corvanta-bench-"));
  try {
    // The recording goes first, so that the memory it adds isn't hidden by what the transcription
    // has already taken.
    return [await record(folder), await transcribe(folder)];
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

async function record(folder: string): Promise<string> {
  const store = new MeetingRecordingStore(folder, log);
  const opened = store.open({ mimeType: "audio/webm" });
  if (!opened.ok) throw new Error(opened.error);
  const { recordingId } = opened;
  // 80,000 bytes for five seconds are 128 kbit a second. Two hours make 1,440 chunks or some 115
  // MB, all from this one array, so the test itself adds no memory for them.
  const chunk = new Uint8Array(80_000);
  const before = process.memoryUsage.rss();
  const { ownStall } = await watchEventLoop(async () => {
    // Starts at 5 because a chunk arrives when its five seconds are over; the last one comes at
    // 7,200.
    for (let second = 5; second <= SECONDS; second += 5) {
      store.appendChunk({ recordingId, chunk });
      // A new segment every ten minutes, 12 in all, the last one right before the end.
      if (second % 600 === 0) store.rollSegment({ recordingId, elapsedMs: second * 1000 });
      // Lets the timer of `watchEventLoop` run after each chunk. Without it the two hours would
      // count as one single stall.
      await nextTurn();
    }
    // Belongs to the watched work, so a long stall at the end of the recording is counted as well.
    store.finalize({ recordingId, durationMs: SECONDS * 1000 });
  });
  return `recording grows the host by ${megabytes(process.memoryUsage.rss() - before)} and holds it for ${milliseconds(ownStall)} at most`;
}

async function transcribe(folder: string): Promise<string> {
  const [minute, file] = [join(folder, "minute.mp3"), join(folder, "long.mp3")];
  await runProgram("ffmpeg", ["-f", "lavfi", "-i", "sine=d=60", "-b:a", "64k", minute], { timeoutMs: 60_000 });
  // The minute plays once and is then repeated 119 times, which makes 120 minutes. `-c copy` joins
  // them without encoding again, so this is quick.
  await runProgram("ffmpeg", ["-stream_loop", String(SECONDS / 60 - 1), "-i", minute, "-c", "copy", file], {
    timeoutMs: 60_000,
  });
  const request = { fileName: file, bytes: readFileSync(file) };
  // `then` puts the import off until the current code has finished, and by then `watchEventLoop`
  // has set its clock. Called directly, the import would do its first synchronous part before
  // anyone watched.
  const importing = Promise.resolve(request).then(createMeetingLibraryStore(folder, log, () => false).importAudio);
  const { ownStall: importStall } = await watchEventLoop(() => importing);
  // The same promise again: `watchEventLoop` returns the times but not the result.
  const imported = await importing;
  if (!imported.ok) throw new Error(imported.error);

  // In a process of its own, so that its work isn't taken for the host's.
  const module = JSON.stringify(import.meta.resolve("../cloudflare/stand-in-cloudflare.ts"));
  // The path and the folder go through JSON, which quotes them as JavaScript strings. The script
  // prints the address of the service once it has started.
  const service = spawn(process.execPath, [
    "-e",
    `import(${module}).then((m) => m.startStandInCloudflare(${JSON.stringify(folder)})).then((c) => console.log(c.settings.apiBase))`,
  ]);
  try {
    // The first output is the address with a line break, which `trim` removes.
    const address = `${String((await once(service.stdout, "data"))[0]).trim()}/accounts/${practiceAccount.id}/ai`;
    // A running host has loaded Node's HTTP client long before.
    await fetch(address);
    let peak = 0;
    const { took, ownStall } = await watchEventLoop(() =>
      transcribeRecording(imported.meetingDir, {
        transcribe: (audio) => transcribeAudioBuffer({ address, apiToken: practiceApiToken }, audio, {}),
        signal: new AbortController().signal,
        // Memory is read whenever the transcription reports progress, so the peak is the highest
        // of these samples; a short rise between two reports can be missed.
        report() {
          peak = Math.max(peak, process.memoryUsage.rss());
        },
        findFfmpeg: async () => "ffmpeg",
        log,
      }),
    );
    return `storing an MP3 holds the host for ${milliseconds(importStall)} at most; transcribing it takes ${milliseconds(took)} and ${megabytes(peak)} (the aim is 1 GB), and holds the host for ${milliseconds(ownStall)} at most (the aim is 20 ms)`;
  } finally {
    // The service goes on until it is killed, so this must happen after a failure too.
    service.kill();
  }
}
