import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import { type MeetingResult, SEGMENT_ROLL_INTERVAL_MS } from "../../../../shared/meetings/records.ts";
import { answerOf } from "../host-answers.ts";
import type { AudioGraph, RunningRecorder } from "./audio-graph.ts";

const CHUNK_MS = 5000;

interface Options {
  api: Pick<CorvantaApi, "meetingRecorderAppendChunk" | "meetingRecorderRollSegment">;
  graph: Pick<AudioGraph, "startRecorder">;
  recordingId: string;
  elapsedMs(): number;
  /** Called for the first failure only. Nothing is written after it, since a gap would spoil the rest of the file. */
  onFailure(reason: string): void;
}

/** Streams the recording to the host, in order, and keeps no copy. `stop` resolves when all of it has arrived. */
export function startArchiveRecorder({ api, graph, recordingId, elapsedMs, onFailure }: Options): RunningRecorder {
  let writes = Promise.resolve();
  let rolled = Promise.resolve();
  let hasFailed = false;
  let recorder = startSegment();
  const timer = setInterval(rollArchiveSegment, SEGMENT_ROLL_INTERVAL_MS);

  function enqueue(request: () => Promise<MeetingResult>): void {
    writes = writes.then(async () => {
      if (hasFailed) return;
      const result = await answerOf(request());
      hasFailed = !result.ok;
      if (!result.ok) onFailure(result.error);
    });
  }

  function startSegment(): RunningRecorder {
    const append = async (audio: Blob) =>
      api.meetingRecorderAppendChunk({ recordingId, chunk: new Uint8Array(await audio.arrayBuffer()) });
    return graph.startRecorder((audio) => enqueue(() => append(audio)), CHUNK_MS);
  }

  /** The next recorder starts at once, so that no word falls between two segments while the host is busy. */
  function rollArchiveSegment(): void {
    const request = { recordingId, elapsedMs: elapsedMs() };
    rolled = recorder.stop().then(() => enqueue(() => api.meetingRecorderRollSegment(request)));
    recorder = startSegment();
  }

  return {
    async stop() {
      clearInterval(timer);
      await rolled;
      await recorder.stop();
      await writes;
    },
  };
}
