import type { AudioGraph, RunningRecorder } from "./audio-graph.ts";

/** The first batch is short, so that the user soon sees that it works. */
const liveBatchIntervalMs = (offsetMs: number) => (offsetMs === 0 ? 5000 : 20_000);

/** Cuts the recording into short files for the live transcript. The last one arrives before `stop` resolves. */
export function startLiveTranscription(
  graph: Pick<AudioGraph, "startRecorder">,
  take: (audio: Blob, offsetMs: number) => void,
): RunningRecorder {
  let recorder: RunningRecorder;
  let timer: ReturnType<typeof setTimeout>;

  function startBatch(offsetMs: number): void {
    recorder = graph.startRecorder((audio) => take(audio, offsetMs));
    timer = setTimeout(() => {
      void recorder.stop();
      startBatch(offsetMs + liveBatchIntervalMs(offsetMs));
    }, liveBatchIntervalMs(offsetMs));
  }

  startBatch(0);
  return {
    stop() {
      clearTimeout(timer);
      return recorder.stop();
    },
  };
}
