import type { DramaShot } from "../../../shared/drama/project-records.ts";
import { shotChannel, shotTier } from "../../../shared/drama/reading-rules.ts";
import type { DramaShotUpdate } from "../../../shared/drama/requests.ts";

/** Saves a shot as it is. */
export const shotUpdate = (shot: DramaShot): DramaShotUpdate => ({
  shotId: shot.id,
  prompt: shot.prompt,
  subtitle: shot.subtitle,
  durationMs: shot.durationMs,
  mode: shotTier(shot),
  channel: shotChannel(shot),
  assetRevisionIds: shot.assetRevisionIds,
  referenceMode: shot.referenceMode,
  referenceBindings: shot.referenceBindings,
  reviewReason: shot.reviewReason,
});
