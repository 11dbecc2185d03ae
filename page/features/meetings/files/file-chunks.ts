import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import type { MeetingLibraryEntry } from "../../../../shared/meetings/records.ts";
import { encodeWavPcm16 } from "./wav.ts";

const SAMPLE_RATE = 16_000;
const SHORTEST_CHUNK_SEC = 0.5;
const FILE_STREAM_MAX_SEGMENT_BYTES = 64 * 1024 * 1024;
/** The browser decodes a file whole and at its own rate first: an hour of stereo takes 1.4 GB. */
const LONGEST_DECODED_SEC = 15 * 60;
/** A single file of this size is hardly ever shorter, so the page doesn't fetch it to find out. */
const LONG_IMPORT_BYTES = 24 * 1024 * 1024;

export class UndecodableAudio extends Error {}

export interface FileChunk {
  audio: Blob;
  offsetMs: number;
  endMs: number;
}

/** A remainder too short to hold a word joins the chunk before it. */
export function planFileChunks(durationSec: number, chunkSec = 20): { startSec: number; endSec: number }[] {
  const count = durationSec > 0 ? Math.max(1, Math.ceil((durationSec - SHORTEST_CHUNK_SEC) / chunkSec)) : 0;
  return Array.from({ length: count }, (_, index) => ({
    startSec: index * chunkSec,
    endSec: index === count - 1 ? durationSec : (index + 1) * chunkSec,
  }));
}

export const isTooLargeForPage = ({ sizeBytes, segmentFiles }: MeetingLibraryEntry): boolean =>
  sizeBytes > (segmentFiles.length === 1 ? LONG_IMPORT_BYTES : FILE_STREAM_MAX_SEGMENT_BYTES);

/** Cuts a meeting into WAV files, a segment at a time. Throws for sound that the page can't or shouldn't decode. */
export async function prepareFileChunks(
  api: CorvantaApi,
  { meetingDir, segmentFiles }: MeetingLibraryEntry,
  isCancelled: () => boolean,
): Promise<FileChunk[]> {
  const chunks: FileChunk[] = [];
  for (const file of segmentFiles) {
    if (isCancelled()) break;
    const read = await api.meetingLibraryReadAudio({ meetingDir, file });
    if (!read.ok) throw new Error(read.error);
    const samples = await decodeToMono(await fetchInParts(read));
    const beforeMs = chunks.at(-1)?.endMs ?? 0;
    for (const { startSec, endSec } of planFileChunks(samples.length / SAMPLE_RATE)) {
      const audio = encodeWavPcm16(
        samples.subarray(startSec * SAMPLE_RATE, Math.ceil(endSec * SAMPLE_RATE)),
        SAMPLE_RATE,
      );
      chunks.push({ audio, offsetMs: beforeMs + startSec * 1000, endMs: beforeMs + endSec * 1000 });
    }
  }
  return chunks;
}

interface ServedAudio {
  address: string;
  sizeBytes: number;
  mimeType: string;
}

/** As a media element reads it: the host gives a few megabytes at a time. */
async function fetchInParts({ address, sizeBytes, mimeType: type }: ServedAudio): Promise<Blob> {
  const parts: Blob[] = [];
  for (let start = 0; start < sizeBytes; start += parts.at(-1)!.size) {
    const response = await fetch(address, { headers: { range: `bytes=${start}-` } });
    const part = await response.blob();
    if (!response.ok || part.size === 0) throw new Error(`${response.status}`);
    parts.push(part);
  }
  return new Blob(parts, { type });
}

async function decodeToMono(audio: Blob): Promise<Float32Array> {
  // A recorder's file doesn't state its length, which is then judged by the rate at which this panel records.
  const stated = await statedDuration(audio);
  if ((Number.isFinite(stated) ? stated : audio.size / 16_000) > LONGEST_DECODED_SEC)
    throw new Error("segment too large");
  const buffer = await new OfflineAudioContext(1, 1, SAMPLE_RATE).decodeAudioData(await audio.arrayBuffer());
  const mixer = new OfflineAudioContext(1, buffer.length, SAMPLE_RATE);
  const source = new AudioBufferSourceNode(mixer, { buffer });
  source.connect(mixer.destination);
  source.start();
  return (await mixer.startRendering()).getChannelData(0);
}

function statedDuration(audio: Blob): Promise<number> {
  const probe = Object.assign(new Audio(), { preload: "metadata", src: URL.createObjectURL(audio) });
  return new Promise<number>((resolve, reject) => {
    probe.addEventListener("loadedmetadata", () => resolve(probe.duration));
    probe.addEventListener("error", () => reject(new UndecodableAudio(probe.error?.message)));
  }).finally(() => URL.revokeObjectURL(probe.src));
}
