import { isSamePlain } from "../same-plain.ts";
import type { DramaShot } from "./project-records.ts";

/** True when two copies of a shot order the same video. What was made of it, and whether the user is to look at that, doesn't count. */
export const sameShot = (a: DramaShot, b: DramaShot): boolean => isSamePlain(ordered(a), ordered(b));

/** For a cut: the same shots in the same order. */
export const sameShots = (a: readonly DramaShot[], b: readonly DramaShot[]): boolean =>
  a.length === b.length && a.every((shot, index) => sameShot(shot, b[index]!));

const ordered = (shot: DramaShot) => ({ ...shot, generationAttemptIds: undefined, reviewReason: undefined });
