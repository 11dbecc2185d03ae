import type { DramaShot } from "../../../../shared/drama/project-records.ts";
import { shotChannel, shotTier } from "../../../../shared/drama/reading-rules.ts";
import type { DramaShotUpdate } from "../../../../shared/drama/requests.ts";

/** A save of the shot as it is. */
export const updateOf = (shot: DramaShot): DramaShotUpdate => ({
  shotId: shot.id,
  prompt: shot.prompt,
  subtitle: shot.subtitle,
  durationMs: shot.durationMs,
  assetRevisionIds: [...shot.assetRevisionIds],
  mode: shotTier(shot),
  channel: shotChannel(shot),
});
