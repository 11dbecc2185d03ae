/*
 * Decides whether a video draft may be submitted and words the first obstacle. Settings are judged
 * before files, and files before the rules of the mode, so the message depends on this order.
 * Nothing here changes the draft: normalization is run just to compare its outcome with what the
 * draft holds.
 */
import { isSemanticRole } from "../../../../../shared/media/reference-limits.ts";
import { SMART_DURATION } from "../../../../../shared/media/video-providers.ts";
import {
  PROMPT_CORVANTA_VIDEO_REFERENCE_MAX_BYTES,
  PROMPT_CORVANTA_VIDEO_REFERENCE_TOTAL_BYTES,
} from "../references/file-kinds.ts";
import type { PromptCorvantaVideoState, VideoStudio } from "../studio.ts";
import type { PromptCorvantaVideoReference } from "../video-records.ts";
import {
  canonicalRatio,
  keepsSourceDuration,
  normalizeVideoState,
  referencesWereDiscarded,
} from "./normalize-draft.ts";
import { providerProfile } from "./provider-profile.ts";
import { t } from "./texts.ts";

/** The first reason why the draft can't be submitted, or null. */
export function promptCorvantaVideoStateError(
  studio: VideoStudio,
  draft: PromptCorvantaVideoState = studio.state,
): string | null {
  const { mode, references } = draft;
  const settings = settingsError(studio, draft) ?? filesError(references);
  if (settings) return settings;

  // The frame modes are settled by their exact roles and return here, so they reach neither the
  // material rules nor the limit check below.
  const roles = references.map(({ role }) => role);
  if (mode === "first-frame") return hasExactly(roles, "first_frame") ? null : t("needsFirstFrame");
  if (mode === "first-last-frame") {
    return hasExactly(roles, "first_frame", "last_frame") ? null : t("needsBothFrames");
  }
  const material = materialError(draft);
  if (material) return material;
  // The limits aren't repeated here: if normalization would drop references from this draft, it
  // holds more than the model takes, as with eleven pictures on "wan3.0-video" in the tests.
  const kept = normalizeVideoState(studio, {}, draft).references;
  return referencesWereDiscarded(references, kept) ? t("tooManyReferences") : null;
}

function settingsError(studio: VideoStudio, draft: PromptCorvantaVideoState): string | null {
  // The profile is that of the draft passed in, which need not be the one on display.
  const { modes, resolutions, durations } = providerProfile(studio, draft);
  if (!modes.includes(draft.mode)) return t("unsupportedMode");
  if (!resolutions.includes(draft.resolution)) return t("unsupportedResolution");
  if (!durations.includes(draft.durationSeconds)) return t("unsupportedDuration");
  return draft.ratio === canonicalRatio(studio, draft) ? null : t("unsupportedRatio");
}

function filesError(references: readonly PromptCorvantaVideoReference[]): string | null {
  if (references.some(({ path }) => path.trim() === "")) return t("unreadableReference");
  // Zero means a file known to be empty. An unknown size is undefined, passes here and counts as 0
  // in the sums below.
  if (references.some(({ size }) => size === 0)) return t("emptyReference");
  // A file that just reaches its limit is refused, whereas the total may equal its limit: 24 MiB
  // is too much for one picture, but 64 MiB in all passes.
  if (references.some(({ kind, size = 0 }) => size >= PROMPT_CORVANTA_VIDEO_REFERENCE_MAX_BYTES[kind])) {
    return t("largeReference");
  }
  return totalSize(references) > PROMPT_CORVANTA_VIDEO_REFERENCE_TOTAL_BYTES ? t("totalTooLarge") : null;
}

/** Of the sizes that are known. */
export const totalSize = (references: readonly PromptCorvantaVideoReference[]): number =>
  references.reduce((sum, { size = 0 }) => sum + size, 0);

function materialError(draft: PromptCorvantaVideoState): string | null {
  const { mode, providerId, references, ratio, durationSeconds } = draft;
  const isVelmora = providerId === "velmora";
  const videos = references.filter(({ kind }) => kind === "video");
  // Counts videos by role, while `videos` holds those of other roles too; editing checks both.
  const sources = videos.filter(({ role }) => role === "reference_video").length;
  switch (mode) {
    case "text":
      return references.length > 0 ? t("textWithReferences") : null;
    case "reference":
      if (references.length === 0) return t("needsReference");
      // Sound alone isn't enough on this provider; one picture or video beside it lifts the
      // objection.
      return isVelmora && references.every(({ kind }) => kind === "audio") ? t("needsPicture") : null;
    case "edit":
      // On "velmora" the source must stand alone. Elsewhere pictures may accompany it, provided
      // that their roles pass the next check.
      if (sources !== 1 || (isVelmora && references.length > 1)) return t("editNeedsSource");
      if (!references.every(({ role }) => isSemanticRole(role))) return t("editWithFrames");
      if (videos.length > 1) return t("editOneSource");
      if (ratio !== "adaptive") return t("editAdaptive");
      // Where the source sets the length, the draft must carry the smart value and not a number of
      // seconds.
      return keepsSourceDuration(draft) && durationSeconds !== SMART_DURATION ? t("editKeepsDuration") : null;
    case "extend":
      if (sources !== 1 || references.length > 1) return t("extendNeedsSource");
      return ratio === "adaptive" ? null : t("extendAdaptive");
    default:
      return null;
  }
}

/**
 * Order doesn't matter: last frame before first frame passes. Two first frames have the right
 * length but fail, as the last frame is missing. The wanted roles must differ from one another for
 * this to hold.
 */
const hasExactly = (roles: readonly string[], ...wanted: string[]): boolean =>
  roles.length === wanted.length && wanted.every((role) => roles.includes(role));
