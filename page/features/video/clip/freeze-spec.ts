/*
 * Turns a finished draft into a spec with its hash, or throws if the draft has any issue.
 */
import type { ClipCustomizationSchema } from "../../../../shared/video/clip-customization/schema.ts";
import {
  type ClipCustomizationSpec,
  computeClipCustomizationSpecHash,
} from "../../../../shared/video/clip-customization/spec.ts";
import { type ClipCustomizationDraft, draftSpec, validateClipCustomizationDraft } from "./draft.ts";

export function freezeClipCustomizationSpec(
  draft: ClipCustomizationDraft,
  schema: ClipCustomizationSchema,
): ClipCustomizationSpec {
  // Validates afresh instead of relying on the validation stored in the draft, which may have been
  // checked against another schema.
  const validation = validateClipCustomizationDraft(draft, schema);
  if (validation.state !== "valid") throw new TypeError("Clip customization is blocked");
  const spec = draftSpec(draft, validation);
  // Hashes the spec before specHash is filled in.
  return { ...spec, specHash: computeClipCustomizationSpecHash(spec) };
}
