// Keeps a draft within what its provider can make.
import { isFrameRole } from "../../../../../shared/media/reference-limits.ts";
import { SMART_DURATION } from "../../../../../shared/media/video-providers.ts";
import { roleForReference } from "../references/file-kinds.ts";
import type { PromptCorvantaVideoState, VideoStudio } from "../studio.ts";
import type { PromptCorvantaVideoReference } from "../video-records.ts";
import {
  PROMPT_CORVANTA_VIDEO_VISIBLE_PROVIDERS,
  type PromptCorvantaVideoProvider,
  VIDEO_RATIOS,
} from "./provider-catalogue.ts";
import { providerProfile } from "./provider-profile.ts";

/** The ratio that a draft has to carry. */
export function canonicalRatio(studio: VideoStudio, draft: PromptCorvantaVideoState = studio.state): string {
  const profile = providerProfile(studio, draft);
  // Material goes before the list of ratios: a draft in edit mode that carries 9:16 becomes
  // adaptive.
  if (followsMaterial(draft, profile)) return "adaptive";
  // A ratio that the provider doesn't list becomes 16:9. With tokenhub, which lists only that one,
  // 9:16 turns into 16:9.
  return (profile.ratios ?? VIDEO_RATIOS).includes(draft.ratio) ? draft.ratio : "16:9";
}

/** True for the modes whose film takes its proportions from the reference. */
export function followsMaterial(
  { mode }: Pick<PromptCorvantaVideoState, "mode">,
  { explicitFrameRatio }: PromptCorvantaVideoProvider,
): boolean {
  // Only blueapi-seedance-20 sets explicitFrameRatio, so a draft with a first frame keeps its
  // chosen ratio there and becomes adaptive elsewhere.
  if (mode === "first-frame" || mode === "first-last-frame") return !explicitFrameRatio;
  return mode === "edit" || mode === "extend";
}

/** The relay's providers keep the length of the film that they edit. */
export const keepsSourceDuration = ({ mode, providerId }: Pick<PromptCorvantaVideoState, "mode" | "providerId">) =>
  mode === "edit" && providerId !== "velmora";

/** Clears the status line: set a message afterwards. */
export function normalizeVideoState(
  studio: VideoStudio,
  next: Partial<Pick<PromptCorvantaVideoState, "providerId" | "mode">> = {},
  source: PromptCorvantaVideoState = studio.state,
): PromptCorvantaVideoState {
  const providerId = keptProvider(next.providerId ?? source.providerId);
  // Read for the provider that is kept, not for the one requested, or the checks below would use
  // another provider's limits.
  const profile = providerProfile(studio, { ...source, providerId });
  const { resolutions, defaultResolution, durations, defaultDuration } = profile;
  const wanted = next.mode ?? source.mode;
  // Falling back to text also empties the references, because that mode takes none.
  const mode = profile.modes.includes(wanted) ? wanted : "text";
  // Without a sound switch generateAudio is null. With one, a missing value becomes true and only
  // an explicit false stays off.
  const normalized = {
    ...source,
    providerId,
    mode,
    resolution: resolutions.includes(source.resolution) ? source.resolution : defaultResolution,
    durationSeconds: durations.includes(source.durationSeconds) ? source.durationSeconds : defaultDuration,
    references: keptReferences(source.references, mode, profile),
    generateAudio: profile.generateAudio && (source.generateAudio ?? profile.generateAudio),
    statusText: "",
  };
  // Comes after the check against the list, so an edit outside velmora ends with SMART_DURATION
  // whatever length the draft asked for.
  if (keepsSourceDuration(normalized)) normalized.durationSeconds = SMART_DURATION;
  // The ratio comes last, since it depends on the provider and mode that were settled above.
  return { ...normalized, ratio: canonicalRatio(studio, normalized) };
}

/** Normalising only ever drops references. */
export const referencesWereDiscarded = (before: readonly unknown[], after: readonly unknown[]): boolean =>
  after.length < before.length;

function keptProvider(requested: string): string {
  if (requested === "velmora") return requested;
  // This id isn't among the visible providers: without the swap such a draft would end at qianfan.
  const current = requested === "seedance-official" ? "tokendance-seedance-25" : requested;
  return PROMPT_CORVANTA_VIDEO_VISIBLE_PROVIDERS.some(({ id }) => id === current) ? current : "qianfan";
}

function keptReferences(
  references: readonly PromptCorvantaVideoReference[],
  mode: PromptCorvantaVideoState["mode"],
  profile: PromptCorvantaVideoProvider,
): PromptCorvantaVideoReference[] {
  const kept: PromptCorvantaVideoReference[] = [];
  for (const reference of references) {
    // Of two references with the same id the first stays.
    if (kept.some(({ id }) => id === reference.id)) continue;
    if (fits(reference, kept, mode, profile)) kept.push(reference);
  }
  return kept;
}

function fits(
  { kind, role }: PromptCorvantaVideoReference,
  kept: readonly PromptCorvantaVideoReference[],
  mode: PromptCorvantaVideoState["mode"],
  { id, referenceLimits }: PromptCorvantaVideoProvider,
): boolean {
  // Compares with the kept references only, so one that was dropped doesn't occupy its role.
  const isFirstOfRole = kept.every((other) => other.role !== role);
  const isSource = kind === "video" && role === "reference_video" && isFirstOfRole;
  // The counts leave out the reference in hand. With qianfan's limit of 1 the first picture sees 0
  // and fits, the second sees 1 and is dropped.
  const isWithinLimits =
    role === roleForReference(kind) &&
    kept.filter((other) => other.kind === kind).length < referenceLimits[kind] &&
    kept.length < referenceLimits.total;
  switch (mode) {
    case "text":
      return false;
    case "first-frame":
      return kind === "image" && role === "first_frame" && isFirstOfRole;
    case "first-last-frame":
      return kind === "image" && isFrameRole(role) && isFirstOfRole;
    case "reference":
      return isWithinLimits;
    case "edit":
      // For velmora an edit keeps one video and nothing else. The others may keep pictures and
      // sound beside it, within their limits, but no second video.
      return id === "velmora" ? isSource : isWithinLimits && (kind !== "video" || isFirstOfRole);
    case "extend":
      return isSource;
  }
}
