import { isSamePlain } from "../same-plain.ts";
import type { DramaShot } from "./project-records.ts";
import { shotChannel, shotTier } from "./reading-rules.ts";

/** True when two copies of a shot order the same video. Whatever isn't sent to its generator doesn't count. */
export const sameShot = (a: DramaShot, b: DramaShot): boolean => isSamePlain(ordered(a), ordered(b));

/** For a cut: the same shots in the same order, with the same subtitles. */
export const sameShots = (a: readonly DramaShot[], b: readonly DramaShot[]): boolean =>
  a.length === b.length && a.every((shot, index) => sameShot(shot, b[index]!) && spoken(shot) === spoken(b[index]!));

const spoken = ({ subtitle = "" }: DramaShot) => subtitle.trim();

const ordered = (shot: DramaShot) => ({
  prompt: shot.prompt,
  durationMs: shot.durationMs,
  tier: shotTier(shot),
  channel: shotChannel(shot),
  // What is known of the assets goes into the text, whatever their pictures are used for.
  assets: shot.assetRevisionIds.toSorted(),
  ...references(shot),
});

function references({ referenceMode, referenceBindings = [], assetRevisionIds }: DramaShot) {
  const isFrame = (role: string) => role === "first_frame" || role === "last_frame";
  if (referenceMode === "frames") return { frames: referenceBindings.filter(({ role }) => isFrame(role)) };
  // The file's type alone decides how any other reference is used.
  const bound = referenceBindings.filter(({ role }) => !isFrame(role));
  return { references: referenceBindings.length > 0 ? bound.map((entry) => entry.assetRevisionId) : assetRevisionIds };
}
