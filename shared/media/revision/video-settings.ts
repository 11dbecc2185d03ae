/*
 * Turns the unchecked settings of a video context into an object with a fixed set of members and
 * reports the first problem found as a code. The key checks tell the current shape from the old
 * one. The reader picks the members, asks whether their values are known and, unless it reads a
 * draft, whether they fit each other and the references. Complete settings that name a gateway
 * model are judged by that model's profile, others by the rules of their relay provider.
 */
import { type VelmoraVideoProfile, velmoraVideoProfile } from "../../account/media-models.ts";
import { hasExactKeys, isSafeInteger, isText } from "../../rules.ts";
import { isVideoReferenceRole, SEMANTIC_ROLES } from "../reference-limits.ts";
import { isVideoMode, isVideoProviderId, isVideoResolution, supportsVideoDuration } from "../video-providers.ts";
import { countOfRole, referenceRolesError } from "../video-reference-roles.ts";
import { modeReferencesError, videoSettingsError } from "../video-request.ts";
import type { RevisionValidationCode, VideoReference, VideoSettings } from "./records.ts";

const GATEWAY_KEYS = ["model", "billingMode", "billingVersion"] as const;
const CHOICE_KEYS = ["mode", "resolution", "ratio", "durationSeconds", "generateAudio"] as const;

/**
 * The list depends on the record's own `providerId`: a gateway record has three keys more. Its
 * order becomes the member order of the settings built from it.
 */
const canonicalKeys = (settings: Record<string, unknown>) => [
  "providerId",
  ...(settings.providerId === "velmora" ? GATEWAY_KEYS : []),
  ...CHOICE_KEYS,
];

export const isCanonicalVideoSettings = (settings: Record<string, unknown>): boolean =>
  hasExactKeys(settings, canonicalKeys(settings));

export const isLegacyVideoSettings = (settings: Record<string, unknown>): boolean =>
  hasExactKeys(settings, ["ratio", "durationSeconds"]);

/**
 * The result is valid only if nothing was added to `errors`. A draft is saved between any two clicks, so its values have
 * to be known but need not fit each other or its references yet.
 */
export function readCanonicalVideoSettings(
  unchecked: Record<string, unknown>,
  references: readonly VideoReference[],
  isDraft: boolean,
  errors: RevisionValidationCode[],
): VideoSettings {
  // Members are picked by key, so a key outside the list is dropped and a missing one becomes
  // undefined.
  const members = canonicalKeys(unchecked).map((key) => [key, unchecked[key]]);
  const settings = Object.fromEntries(members) as VideoSettings;
  const unknown = unknownValueError(settings);
  // At most one code is added per call. The combination checks run only once the single values are
  // known.
  const error = unknown ?? (isDraft ? null : combinationError(settings, references));
  if (error) errors.push(error);
  return settings;
}

function unknownValueError(settings: VideoSettings): RevisionValidationCode | null {
  const { providerId, billingMode, billingVersion, mode, resolution, durationSeconds, generateAudio } = settings;
  const isGatewayBilled = providerId === "velmora";
  if (isGatewayBilled && (billingMode !== "velmora" || billingVersion !== 1)) return "context_invalid";
  const areKnown =
    (isGatewayBilled ? profileOf(settings) : isVideoProviderId(providerId)) &&
    isVideoMode(mode) &&
    isVideoResolution(resolution) &&
    (generateAudio === null || typeof generateAudio === "boolean");
  if (!areKnown) return "video_settings_unsupported";
  // Whether the length is on offer is asked in `combinationError`, so a draft can keep one that
  // its provider lacks.
  return isSafeInteger(durationSeconds) ? null : "video_duration_unsupported";
}

function combinationError(
  settings: VideoSettings,
  references: readonly VideoReference[],
): RevisionValidationCode | null {
  const roles = references.map(({ role }) => role).filter(isVideoReferenceRole);
  if (settings.ratio === "adaptive" && roles.length === 0) return "video_adaptive_reference_required";
  if (modeReferencesError(settings.mode, roles)) return "video_reference_invalid";

  // Relay settings have lost any `model` in `canonicalKeys`, so they get no profile here and go on
  // to the relay checks.
  const profile = profileOf(settings);
  if (profile) return gatewayError(settings, profile, roles);
  if (referenceRolesError(settings.providerId, roles)) return "video_reference_limit_exceeded";
  if (!supportsVideoDuration(settings.providerId, settings.durationSeconds)) return "video_duration_unsupported";
  return videoSettingsError({ ...settings, references }) ? "video_settings_unsupported" : null;
}

function gatewayError(
  { model, mode, resolution, ratio, durationSeconds, generateAudio }: VideoSettings,
  profile: VelmoraVideoProfile,
  roles: readonly string[],
): RevisionValidationCode | null {
  if (!profile.modes.includes(mode) || !profile.resolutions.includes(resolution) || generateAudio !== null) {
    return "video_settings_unsupported";
  }
  if (!profile.durations.includes(durationSeconds)) return "video_duration_unsupported";
  // In "text" mode "16:9" passes if the profile lists it. In "first-frame" mode it fails, as
  // nothing but "adaptive" fits there. "reference" takes a listed ratio, and "adaptive" just for
  // the one model named below.
  const choosesRatio = mode === "text" || mode === "reference";
  const mayAdapt = !choosesRatio || (model === "MiniMax-H3" && mode === "reference");
  if (!(ratio === "adaptive" ? mayAdapt : choosesRatio && profile.ratios.includes(ratio))) {
    return "video_ratio_unsupported";
  }
  // Each role is counted by itself, and a count equal to its limit still passes.
  const isOverLimit = SEMANTIC_ROLES.some((role) => countOfRole(roles, role) > profile.maxReferences[role]);
  return isOverLimit ? "video_reference_limit_exceeded" : null;
}

function profileOf({ model }: VideoSettings): VelmoraVideoProfile | undefined {
  return isText(model) ? velmoraVideoProfile(model) : undefined;
}
