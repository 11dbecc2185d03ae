/*
 * Picks three frames of a video and records for each whether it could be decoded and shows
 * something. Both probes take their points from `sampleFrames` and spread a quality into each,
 * working in a folder that lasts as long as their callback.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";

export interface SamplePoint {
  position: "start" | "middle" | "end";
  frame: number;
}

export interface FrameQuality {
  decodable: boolean;
  nonblank: boolean;
}

export type Sample = SamplePoint & FrameQuality;

export const UNUSABLE: FrameQuality = { decodable: false, nonblank: false };

export const isUsable = ({ decodable, nonblank }: FrameQuality): boolean => decodable && nonblank;

/**
 * Ten frames give 0, 4 and 9, and a single frame gives 0 three times.
 */
export const sampleFrames = (frames: number): SamplePoint[] => [
  { position: "start", frame: 0 },
  { position: "middle", frame: Math.floor((frames - 1) / 2) },
  { position: "end", frame: frames - 1 },
];

export const invalidSamples = (frames: number): Sample[] =>
  sampleFrames(frames).map((point) => ({ ...point, ...UNUSABLE }));

export async function inTemporaryFolder<Result>(
  prefix: string,
  use: (folder: string) => Promise<Result>,
): Promise<Result> {
  const folder = await mkdtemp(join(tmpdir(), prefix));
  try {
    // Without `await`, the folder would be removed while `use` still works in it.
    return await use(folder);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
