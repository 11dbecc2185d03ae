/*
 * Turns an unknown value into a checked revision context of a picture or a video, or into a
 * refusal with its codes. A wrong outer shape is refused at once; after that the members, settings
 * and references are examined together, and the readers push their codes into one shared array, so
 * a refusal can name several faults. Unfinished video drafts may pass under looser rules if the
 * caller allows them. The helper for preserved constraints works the other way: it drops or
 * shortens what doesn't fit and refuses nothing.
 */
import { hasExactKeys, isCount, isNonBlank, isRecord, isText, isTextList } from "../../rules.ts";
import { hasControlCharacter, isSafeIdentifier } from "../identifiers.ts";
import {
  DEFAULT_VIDEO_PROVIDER,
  isPromptCorvantaVideoRatio,
  promptCorvantaVideoPromptCharacterCount,
  promptCorvantaVideoPromptCharacterLimit,
  supportsVideoDuration,
} from "../video-providers.ts";
import { isInOwnVideoDraft } from "./identity.ts";
import { readImageSettings } from "./image-settings.ts";
import { type Checked, type PromptCorvantaRevisionContext, type RevisionValidationCode, refused } from "./records.ts";
import { sanitizeImageReferences, sanitizeVideoReferences } from "./references.ts";
import { isCanonicalVideoSettings, isLegacyVideoSettings, readCanonicalVideoSettings } from "./video-settings.ts";

/** In UTF-16 units. A plan from the chat may be that long, and is shortened in the studio. */
export const MAX_DRAFT_PROMPT_LENGTH = 100_000;

/**
 * The limit is inclusive and counts a character outside the basic plane twice, so 50,000 emoji of
 * two units just fit.
 */
export const isDraftPrompt = (value: unknown): value is string =>
  isText(value) && value.length <= MAX_DRAFT_PROMPT_LENGTH;

/**
 * The ninth key depends on the medium, taskId or jobId, and is added where the keys are compared.
 */
const COMMON_KEYS = [
  ...["schemaVersion", "contextVersion", "mediaType", "sessionId"],
  ...["prompt", "settings", "references", "preservedConstraints"],
];

/**
 * The context keeps the prompt exactly as given; only displayPrompt is trimmed.
 */
export function normalizePromptCorvantaRevisionContext(
  value: unknown,
  { allowIncompleteVideoDraft = false } = {},
): Checked<{ context: PromptCorvantaRevisionContext; displayPrompt: string }> {
  if (!isRecord(value) || (value.mediaType !== "image" && value.mediaType !== "video"))
    return refused(["shape_invalid"]);
  const isImage = value.mediaType === "image";
  const idKey = isImage ? "taskId" : "jobId";
  if (!hasExactKeys(value, [...COMMON_KEYS, idKey])) return refused(["shape_invalid"]);

  const { schemaVersion, contextVersion, mediaType, sessionId, prompt, preservedConstraints } = value;
  // Allowing drafts already holds a video's jobId to isSafeIdentifier, even if the value turns out
  // not to be a draft. Only a real draft gets the looser prompt rule. Pictures are never drafts
  // here.
  const mayBeDraft = allowIncompleteVideoDraft && !isImage;
  const isDraft = mayBeDraft && isInOwnVideoDraft(value);
  const areMembersValid =
    schemaVersion === 1 &&
    isCount(contextVersion) &&
    isNonBlank(sessionId) &&
    (mayBeDraft ? isSafeIdentifier : isNonBlank)(value[idKey]) &&
    (isDraft ? isDraftPrompt : isNonBlank)(prompt) &&
    isTextList(preservedConstraints) &&
    isRecord(value.settings);
  const errors: RevisionValidationCode[] = areMembersValid ? [] : ["context_invalid"];

  // With an empty object the readers can still run and add their codes. The result is refused
  // anyway, because areMembersValid requires a record.
  const settings = isRecord(value.settings) ? value.settings : {};
  const material = isImage
    ? { settings: readImageSettings(settings, errors), references: sanitizeImageReferences(value.references, errors) }
    : readVideoMaterial(value, settings, isDraft, errors);
  // The errors already hold context_invalid when a member is wrong. Testing areMembersValid as
  // well lets TypeScript narrow preservedConstraints, which the copy below needs.
  if (!areMembersValid || errors.length > 0) return refused(errors);

  const context = {
    ...{ schemaVersion, contextVersion, mediaType, sessionId, [idKey]: value[idKey], prompt },
    ...material,
    preservedConstraints: [...preservedConstraints],
  } as unknown as PromptCorvantaRevisionContext;
  return { ok: true, context, displayPrompt: context.prompt.trim() };
}

/**
 * Handles two forms of settings. Canonical ones go to readCanonicalVideoSettings, while legacy
 * ones are reduced to ratio and duration. Settings of neither form also reach the last return, but
 * shape_invalid is in the errors by then, so the caller discards the result.
 */
function readVideoMaterial(
  { prompt, references: listed }: Record<string, unknown>,
  settings: Record<string, unknown>,
  isDraft: boolean,
  errors: RevisionValidationCode[],
) {
  const { providerId, ratio, durationSeconds } = settings;
  const isCanonical = isCanonicalVideoSettings(settings);
  const isLegacy = isLegacyVideoSettings(settings);
  if (!isCanonical && !isLegacy) errors.push("shape_invalid");
  if (!isPromptCorvantaVideoRatio(ratio)) errors.push("video_ratio_unsupported");
  // The legacy form is measured by the default provider's durations.
  if (isLegacy && !supportsVideoDuration(DEFAULT_VIDEO_PROVIDER, durationSeconds)) {
    errors.push("video_duration_unsupported");
  }

  // A null limit means that the prompt's length is not checked. A draft may exceed the limit,
  // since it can still be shortened.
  const limit = promptCorvantaVideoPromptCharacterLimit(providerId);
  if (!isDraft && isText(prompt) && limit !== null && promptCorvantaVideoPromptCharacterCount(prompt) > limit) {
    errors.push("video_prompt_too_long");
  }

  // Has to come before the settings are read, because both the canonical reader and the adaptive
  // rule below depend on the sanitized list.
  const references = sanitizeVideoReferences(listed, errors, isCanonical);
  if (isCanonical) return { settings: readCanonicalVideoSettings(settings, references, isDraft, errors), references };
  if (isLegacy && !isDraft && ratio === "adaptive" && references.length === 0) {
    errors.push("video_adaptive_reference_required");
  }
  return { settings: { ratio, durationSeconds }, references };
}

/** Makes a short list of single lines from whatever a request holds. */
export function normalizePromptCorvantaPreservedConstraints(value: unknown): string[] {
  // Trimming comes before the control character check, so a line break at the end is harmless,
  // while one inside drops the whole text. Array.from splits by code point, so the cut at 160
  // can't halve an emoji.
  const constraints = (Array.isArray(value) ? value : [])
    .filter(isText)
    .map((text) => text.trim())
    .filter((text) => text !== "" && !hasControlCharacter(text))
    .map((text) => Array.from(text).slice(0, 160).join(""));
  // Duplicates go after the shortening, so two texts that share their first 160 characters become
  // one, and before the cap, so that repeats don't use up the 32 places. The first occurrence
  // keeps its position.
  return [...new Set(constraints)].slice(0, 32);
}
