import { stopTracks } from "./audio-inputs.ts";

const RECORDER_TYPES = ["audio/webm;codecs=opus", "audio/webm"];

/** Mixes the inputs into the one stream that is recorded. An input can join at any time. */
export class AudioGraph {
  readonly mimeType = RECORDER_TYPES.find((type) => MediaRecorder.isTypeSupported(type));
  readonly #context = new AudioContext({ sampleRate: 48_000 });
  readonly #destination = this.#context.createMediaStreamDestination();
  readonly #compressor = this.#context.createDynamicsCompressor();
  readonly #inputs: { stream: MediaStream; analyser: AnalyserNode; bins: Uint8Array<ArrayBuffer> }[] = [];

  constructor() {
    this.#compressor.connect(this.#destination);
  }

  createRecordingSource(stream: MediaStream): void {
    const analyser = new AnalyserNode(this.#context, { fftSize: 512 });
    this.#inputs.push({ stream, analyser, bins: new Uint8Array(analyser.frequencyBinCount) });
    const source = this.#context.createMediaStreamSource(stream);
    source.connect(analyser);
    source.connect(this.#compressor);
  }

  /** Each run of a recorder gives a file that can be decoded by itself. Without `chunkMs` it comes whole, at the stop. */
  startRecorder(take: (audio: Blob) => void, chunkMs?: number): RunningRecorder {
    const recorder = new MediaRecorder(this.#destination.stream, {
      mimeType: this.mimeType ?? "",
      audioBitsPerSecond: 128_000,
    });
    const stopped = new Promise<void>((resolve) => recorder.addEventListener("stop", () => resolve()));
    recorder.addEventListener("dataavailable", ({ data }) => data.size > 0 && take(data));
    recorder.start(chunkMs);
    return {
      stop() {
        if (recorder.state !== "inactive") recorder.stop();
        return stopped;
      },
    };
  }

  /** The level of each frequency, from 0 to 255, for each input. */
  readFrequencies(): Uint8Array[] {
    for (const { analyser, bins } of this.#inputs) analyser.getByteFrequencyData(bins);
    return this.#inputs.map(({ bins }) => bins);
  }

  close(): void {
    for (const { stream } of this.#inputs) stopTracks(stream);
    void this.#context.close();
  }
}

export interface RunningRecorder {
  /** Resolves when the last sound has been handed over. */
  stop(): Promise<void>;
}
