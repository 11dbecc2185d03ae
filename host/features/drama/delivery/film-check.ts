/*
 * Fixes the picture size for each aspect ratio and judges by measurements whether a rendered film
 * fits its cut. Rendering, checking and the editor project take their size from the same table, so
 * they can't drift apart.
 */
import type { DramaRatio } from "../../../../shared/drama/asset-records.ts";
import { DEFAULT_DRAMA_RATIO } from "../../../../shared/drama/reading-rules.ts";
import { DRAMA_FPS } from "../cut/timeline.ts";
import type { MediaProbe } from "./media-commands.ts";

export interface FrameSize {
  width: number;
  height: number;
}

const sizes: Readonly<Record<DramaRatio, FrameSize>> = {
  "9:16": { width: 720, height: 1280 },
  "16:9": { width: 1280, height: 720 },
  "1:1": { width: 768, height: 768 },
};

/** The measured rate is a quotient of rounded times. */
const FPS_TOLERANCE = 0.01;

/**
 * A ratio that isn't in the table, despite its type, still gets the default size.
 */
export const dramaOutputDimensions = (ratio: DramaRatio = DEFAULT_DRAMA_RATIO): FrameSize =>
  sizes[ratio] ?? sizes[DEFAULT_DRAMA_RATIO];

/** True for a film that is exactly as long as its cut. */
export const isVerifiedDramaRender = (
  film: MediaProbe,
  frames: number,
  seconds: number,
  { width, height }: FrameSize = dramaOutputDimensions(),
): boolean =>
  film.width === width &&
  film.height === height &&
  Math.abs(film.fps - DRAMA_FPS) <= FPS_TOLERANCE &&
  film.frames === frames &&
  film.hasAudio &&
  Math.abs(film.duration - seconds) <= 1 / DRAMA_FPS;

/**
 * For reports only. An unknown frame count is NaN and becomes 0 here, while isVerifiedDramaRender
 * sees the raw value and refuses the film.
 */
export function deliveryMeasurements({ width, height, frames, duration }: MediaProbe) {
  const finite = (value: number) => (Number.isFinite(value) ? value : 0);
  return { width: finite(width), height: finite(height), frames: finite(frames), seconds: finite(duration) };
}
