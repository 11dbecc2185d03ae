import { VELMORA_VIDEO_PROFILES } from "../account/media-models.ts";
import type { DramaVideoTier } from "./project-records.ts";

const models: Readonly<Record<DramaVideoTier, string>> = { H3: "MiniMax-H3", "SD2.5": "seedance-2.5" };

/** What a shot of this tier is quoted and generated with. */
export function dramaVelmoraVideoSettings(tier: DramaVideoTier = "H3"): { model: string; resolution: string } {
  const model = models[tier];
  return { model, resolution: VELMORA_VIDEO_PROFILES[model]!.resolutions[0]! };
}
