import { velmoraMediaModel, velmoraVideoProfile } from "../../../../../shared/account/media-models.ts";
import type { PromptCorvantaVideoState, VideoStudio } from "../studio.ts";
import { PROMPT_CORVANTA_VIDEO_PROVIDERS, type PromptCorvantaVideoProvider } from "./provider-catalogue.ts";

export const FALLBACK_MODEL = "wan3.0-video";

/** What a draft's provider can make; for the gateway, what its model can. An unknown provider counts as the first one. */
export function providerProfile(
  studio: VideoStudio,
  { providerId, model }: Pick<PromptCorvantaVideoState, "providerId" | "model"> = studio.state,
): PromptCorvantaVideoProvider {
  if (providerId === "velmora") return velmoraProfile(studio, model);
  return PROMPT_CORVANTA_VIDEO_PROVIDERS.find(({ id }) => id === providerId) ?? PROMPT_CORVANTA_VIDEO_PROVIDERS[0]!;
}

function velmoraProfile({ boundVideoBilling }: VideoStudio, chosen?: string): PromptCorvantaVideoProvider {
  const model = chosen || boundVideoBilling?.preferredModel() || FALLBACK_MODEL;
  // An older draft may name a model that no longer exists.
  const profile = velmoraVideoProfile(model) ?? velmoraVideoProfile(FALLBACK_MODEL)!;
  const { modes, resolutions, durations, ratios, maxReferences } = profile;
  const { reference_image: image, reference_video: video, reference_audio: audio } = maxReferences;
  return {
    id: "velmora",
    label: velmoraMediaModel(model)?.label ?? model,
    creditCost: 0,
    promptCharacterLimit: 20_000,
    resolutions,
    defaultResolution: resolutions[0]!,
    durations,
    defaultDuration: durations[0]!,
    modes,
    generateAudio: null,
    referenceLimits: { image, video, audio, total: image + video + audio },
    ratios,
  };
}
