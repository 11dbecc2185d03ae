import { canonicalJson } from "../canonical-json.ts";
import type { DramaShot } from "./project-records.ts";

/** True when two copies of a shot order the same video. How often it was generated doesn't count. */
export function sameShot(a: DramaShot, b: DramaShot): boolean {
  return orderedText(a) === orderedText(b);
}

/** One text for lists of shots whose takes are interchangeable. */
export const sameShots = (a: readonly DramaShot[], b: readonly DramaShot[]): boolean =>
  a.length === b.length && a.every((shot, index) => sameShot(shot, b[index]!));

const orderedText = (shot: DramaShot) => canonicalJson({ ...shot, generationAttemptIds: undefined });
