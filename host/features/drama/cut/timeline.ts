// A cut is counted in frames, clip by clip: a total of milliseconds would round differently.
import type {
  DramaSelectedTake,
  DramaTimelineClip,
  DramaTimelineDocument,
} from "../../../../shared/drama/delivery-records.ts";
import { isCount, isNonBlank, isRecord } from "../../../../shared/rules.ts";
import { isSha256 } from "../document/attempt-and-take.ts";
import { type Check, identifier } from "../document/field-checks.ts";

export const DRAMA_FPS = 30;

/**
 * Accepts 1 to 120 and returns the value with its type narrowed.
 */
const fps: Check<number> = (value, label) => {
  if (!isCount(value) || value < 1 || value > 120) throw new Error(`${label} is invalid`);
  return value;
};

/**
 * Refuses a duration that doesn't fall on a frame boundary instead of rounding it. At 30 frames
 * per second 5000 ms gives 150 frames, while 3450 ms would give 103.5 and throws.
 */
export function framesForDuration(durationMs: number, framesPerSecond: number): number {
  if (!isCount(durationMs) || durationMs < 1) throw new Error("shot duration must be a positive integer");
  const frames = (durationMs * framesPerSecond) / 1000;
  if (!isCount(frames) || frames < 1) throw new Error("shot duration does not map to integer frames");
  return frames;
}

/**
 * Leaves durationMs unchecked; framesForDuration refuses a bad one when the cut is built.
 */
export function assertTake(take: unknown): asserts take is DramaSelectedTake {
  if (!isRecord(take)) throw new Error("selected shot take is invalid");
  identifier(take.shotId, "shot id");
  identifier(take.takeId, "take id");
  if (!isNonBlank(take.sourceUri)) throw new Error("take source URI is invalid");
  if (!isSha256(take.sourceSha256)) throw new Error("take source sha256 is invalid");
}

/**
 * Lays the takes end to end in the given order. At 30 frames per second, takes of 5000 and 3000 ms
 * become frames 0 to 150 and 150 to 240, so endFrame is the first frame after a clip and the last
 * one is the total. No takes give an empty cut of 0 frames.
 */
export function buildDramaTimelineDocument(cut: {
  id: string;
  fps: number;
  selectedTakes: readonly DramaSelectedTake[];
}): DramaTimelineDocument {
  identifier(cut.id, "timeline id");
  fps(cut.fps, "timeline fps");
  const clips: DramaTimelineClip[] = [];
  let startFrame = 0;
  for (const take of cut.selectedTakes) {
    assertTake(take);
    const durationFrames = framesForDuration(take.durationMs, cut.fps);
    const endFrame = startFrame + durationFrames;
    clips.push({ shotId: take.shotId, takeId: take.takeId, startFrame, durationFrames, endFrame });
    startFrame = endFrame;
  }
  // The result passes the same checks as a timeline from elsewhere. This is also where two takes
  // of one shot are refused.
  return validateDramaTimelineDocument({
    schemaVersion: 1,
    id: cut.id,
    fps: cut.fps,
    durationFrames: startFrame,
    clips,
  });
}

/**
 * Returns the value it was given, not a copy, so members that aren't checked here stay on it.
 */
export function validateDramaTimelineDocument(value: unknown): DramaTimelineDocument {
  if (!isRecord(value) || value.schemaVersion !== 1) throw new Error("timeline schemaVersion is invalid");
  const { id, durationFrames, clips } = value;
  identifier(id, "timeline id");
  fps(value.fps, "timeline fps");
  if (!isCount(durationFrames)) throw new Error("timeline duration is invalid");
  if (!Array.isArray(clips)) throw new Error("timeline clips are invalid");
  const shots = new Set<string>();
  let end = 0;
  for (const clip of clips) {
    const { shotId, startFrame, endFrame } = checkClip(clip);
    if (shots.has(shotId)) throw new Error(`timeline has duplicate shot ${shotId}`);
    shots.add(shotId);
    // Clips must be in order, but a gap is allowed: after 0 to 150, a start at 160 passes and one
    // at 140 throws.
    if (startFrame < end) throw new Error("timeline clips overlap");
    end = endFrame;
  }
  // The total has to be the end of the last clip, or 0 when there are no clips.
  if (end !== durationFrames) throw new Error("timeline duration does not match clips");
  return value as unknown as DramaTimelineDocument;
}

function checkClip(clip: unknown): DramaTimelineClip {
  if (!isRecord(clip)) throw new Error("timeline clip is invalid");
  const { startFrame, durationFrames, endFrame } = clip;
  const shotId = identifier(clip.shotId, "timeline clip shotId");
  const takeId = identifier(clip.takeId, "timeline clip takeId");
  // Here endFrame only has to be a safe integer; the sum on the next check settles its value.
  if (!isCount(startFrame) || !isCount(durationFrames) || durationFrames < 1 || !Number.isSafeInteger(endFrame)) {
    throw new Error("timeline clip frame bounds are invalid");
  }
  if (endFrame !== startFrame + durationFrames) throw new Error("timeline clip endFrame is invalid");
  return { shotId, takeId, startFrame, durationFrames, endFrame };
}
