/*
 * Puts one finished reference into the draft, or leaves the list alone and sets a status text that
 * says what is wrong. The new list is built first and judged as a whole, so the limits count the
 * newcomer but not what it replaces. The studio is rendered in both cases.
 */
import { isSemanticRole } from "../../../../../shared/media/reference-limits.ts";
import { totalSize } from "../draft/draft-error.ts";
import { providerProfile } from "../draft/provider-profile.ts";
import type { VideoStudio } from "../studio.ts";
import type { PromptCorvantaVideoReference } from "../video-records.ts";
import {
  PROMPT_CORVANTA_VIDEO_REFERENCE_MAX_BYTES,
  PROMPT_CORVANTA_VIDEO_REFERENCE_TOTAL_BYTES,
} from "./file-kinds.ts";
import { t } from "./texts.ts";

/** Returns false if the draft can't take the reference; the status line says why. */
export function appendPreparedPromptCorvantaVideoReference(
  studio: VideoStudio,
  reference: PromptCorvantaVideoReference,
  replacesRole: boolean,
): boolean {
  // With replacesRole, a new first_frame ousts the old first_frame, while a last_frame stays.
  const others = studio.state.references.filter(({ role }) => !replacesRole || role !== reference.role);
  const references = [...others, reference];
  const refusal = refusalOf(studio, reference, references);
  studio.state = refusal ? { ...studio.state, statusText: refusal } : { ...studio.state, references, statusText: "" };
  studio.render();
  return refusal === null;
}

function refusalOf(
  studio: VideoStudio,
  { kind, role, size }: PromptCorvantaVideoReference,
  references: readonly PromptCorvantaVideoReference[],
): string | null {
  // An unknown size passes. The upper bound is exclusive: a picture of exactly 24 MiB is refused.
  if (size !== undefined && (size <= 0 || size >= PROMPT_CORVANTA_VIDEO_REFERENCE_MAX_BYTES[kind])) {
    return t("emptyOrLarge");
  }
  if (totalSize(references) > PROMPT_CORVANTA_VIDEO_REFERENCE_TOTAL_BYTES) return t("totalTooLarge");
  if (!isSemanticRole(role)) return null;
  const { referenceLimits } = providerProfile(studio);
  const semantic = references.filter((other) => isSemanticRole(other.role));
  const ofKind = semantic.filter((other) => other.kind === kind);
  // The newcomer is already in both counts, hence <=: with a limit of three pictures the third
  // fits and the fourth doesn't.
  const fits = ofKind.length <= referenceLimits[kind] && semantic.length <= referenceLimits.total;
  return fits ? null : t("tooMany");
}
