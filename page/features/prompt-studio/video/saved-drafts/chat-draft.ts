// Makes a draft of the plan that a chat hands over.
import { gatewayBilling } from "../../../../../shared/account/media-billing.ts";
import type { HandoffReference, VideoHandoff } from "../../../../../shared/media/feed-media.ts";
import { defineTexts } from "../../../../texts/texts.ts";
import { totalSize } from "../draft/draft-error.ts";
import {
  PROMPT_CORVANTA_VIDEO_VISIBLE_PROVIDERS,
  type PromptCorvantaVideoProvider,
} from "../draft/provider-catalogue.ts";
import { FALLBACK_MODEL, providerProfile } from "../draft/provider-profile.ts";
import {
  PROMPT_CORVANTA_VIDEO_REFERENCE_MAX_BYTES,
  PROMPT_CORVANTA_VIDEO_REFERENCE_TOTAL_BYTES,
} from "../references/file-kinds.ts";
import type { VideoStudio } from "../studio.ts";
import type { VideoDraft } from "../video-records.ts";
import type { VideoDraftIdentity } from "./draft-identity.ts";

const t = defineTexts({
  tooMany: {
    "zh-CN": "本轮参考图片数量超过当前模型支持的上限，请减少图片或更换模型后重试。",
    "en-US": "This turn has more pictures than the model takes. Use fewer, or choose another model, and try again.",
  },
  tooLarge: {
    "zh-CN": "本轮参考图片大小超过上限或图片不可用，请重新添加后重试。",
    "en-US": "A picture of this turn is too large or no longer available. Add it again and retry.",
  },
});

/** Returns the reason for the user if the pictures can't be taken along. */
export function draftOfHandoff(
  studio: VideoStudio,
  { source, prompt, references = [] }: VideoHandoff,
  identity: VideoDraftIdentity,
): VideoDraft | string {
  const { state } = studio;
  // Chosen by the number of pictures before anything is checked, because the limits and settings
  // below depend on the provider.
  const provider = providerFor(studio, references.length);
  const isOwn = provider.id === state.providerId;
  const hasPictures = references.length > 0;
  // Still needed after the choice: providerFor returns the studio's own provider when no other one
  // fits.
  if (hasPictures && !takesPictures(provider, references.length)) return t("tooMany");
  if (!references.every(isUsable) || totalSize(references) > PROMPT_CORVANTA_VIDEO_REFERENCE_TOTAL_BYTES) {
    return t("tooLarge");
  }
  // Settings of the studio are kept where the chosen provider offers them and otherwise become its
  // defaults. A duration of 10 stays 10 if durations includes it, and becomes defaultDuration if
  // not.
  const { resolutions, durations } = provider;
  // Undefined without pictures, which makes the draft's single reference null.
  const [first] = references;
  return {
    ...identity,
    source,
    prompt,
    providerId: provider.id,
    ...(provider.id === "velmora" && { model: state.model ?? FALLBACK_MODEL, ...gatewayBilling }),
    mode: hasPictures ? "reference" : state.mode,
    resolution: resolutions.includes(state.resolution) ? state.resolution : provider.defaultResolution,
    ratio: hasPictures && state.ratio === "adaptive" ? "16:9" : state.ratio,
    durationSeconds: durations.includes(state.durationSeconds) ? state.durationSeconds : provider.defaultDuration,
    generateAudio: isOwn ? state.generateAudio : provider.generateAudio,
    references: references.map((reference) => ({ ...reference })),
    reference: first ? { id: first.id, path: first.path, name: first.name, kind: first.kind } : null,
    unavailableReferenceIds: [],
    preservedConstraints: [],
    contextVersion: 1,
    appliedAtMs: Date.now(),
  };
}

/** The studio's own provider, unless only another one takes so many pictures. */
function providerFor(studio: VideoStudio, pictures: number): PromptCorvantaVideoProvider {
  const own = providerProfile(studio);
  // The own provider stays whenever it has the reference mode, even if the pictures exceed its
  // limit. With a limit of 4 and 5 pictures there is no switch, and draftOfHandoff answers that
  // there are too many.
  if (pictures === 0 || own.modes.includes("reference")) return own;
  // The first match in catalogue order wins. Only the picture limit is compared here;
  // takesPictures checks the total afterwards.
  const other = PROMPT_CORVANTA_VIDEO_VISIBLE_PROVIDERS.find(
    ({ modes, referenceLimits }) => modes.includes("reference") && referenceLimits.image >= pictures,
  );
  return other ?? own;
}

/**
 * Both limits are inclusive, and the lower one decides: with 4 for pictures and 3 in total, 3 pass
 * and 4 don't.
 */
const takesPictures = ({ modes, referenceLimits }: PromptCorvantaVideoProvider, count: number): boolean =>
  modes.includes("reference") && count <= referenceLimits.image && count <= referenceLimits.total;

/**
 * A picture exactly as large as the maximum is refused, as is an empty one, whereas the sum of all
 * sizes may equal its own limit.
 */
const isUsable = ({ kind, role, path, size }: HandoffReference): boolean =>
  kind === "image" &&
  role === "reference_image" &&
  path.trim() !== "" &&
  size > 0 &&
  size < PROMPT_CORVANTA_VIDEO_REFERENCE_MAX_BYTES.image;
