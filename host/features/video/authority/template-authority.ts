// The host judges a clip's content by its own catalogue, never by a schema that the page names.
import { areAllBound, type VideoCorvantaAttachmentBinding } from "../../../../shared/video/attachment-roles.ts";
import { editableSchemaOf } from "../../../../shared/video/catalog/schemas.ts";
import { projectClipCustomizationAttachmentRequirements } from "../../../../shared/video/clip-customization/attachment-requirements.ts";
import { parseClipCustomizationSpec } from "../../../../shared/video/clip-customization/parse-spec.ts";
import type { ClipCustomizationSchema } from "../../../../shared/video/clip-customization/schema.ts";
import { type ClipCustomizationSpec, isCleanValidation } from "../../../../shared/video/clip-customization/spec.ts";
import { validateClipCustomizationSpecAgainstSchema } from "../../../../shared/video/clip-customization/validate-against-schema.ts";
import { VIDEO_CORVANTA_VIDEO_PROFILE } from "../../../../shared/video/limits.ts";

/**
 * Takes from the spec just its style key and timing, and looks the schema up by that key. It
 * throws when the catalogue has no schema for the key, or when the spec runs at another frame rate
 * than the video profile.
 */
function trustedSchemaOf({ styleKey, templateTiming }: ClipCustomizationSpec): ClipCustomizationSchema {
  const schema = editableSchemaOf(styleKey);
  if (!schema || templateTiming.fps !== VIDEO_CORVANTA_VIDEO_PROFILE.fps)
    throw new TypeError("Clip customization template authority is unavailable");
  return schema;
}

/**
 * Two verdicts must both pass: the one worked out here against the catalogue's schema, and the one
 * that the spec carries with it. Without the first, a spec could vouch for itself.
 */
export function validateClipCustomizationTemplateAuthority(value: unknown): ClipCustomizationSpec {
  const spec = parseClipCustomizationSpec(value);
  const validation = validateClipCustomizationSpecAgainstSchema(spec, trustedSchemaOf(spec));
  if (!isCleanValidation(validation) || !isCleanValidation(spec.validation))
    throw new TypeError("Clip customization does not match template authority");
  return spec;
}

/**
 * Looks the schema up again instead of taking it as an argument, so it throws for an unknown style
 * or another frame rate even when the spec was never validated.
 */
export const projectClipCustomizationTemplateAttachmentRequirements = (
  spec: ClipCustomizationSpec,
): VideoCorvantaAttachmentBinding[] => projectClipCustomizationAttachmentRequirements(spec, trustedSchemaOf(spec));

/** The spec, if it is a valid one of this style and each of its pictures is among the bindings. */
export function renderableSpec(
  value: unknown,
  styleKey: string,
  bindings: readonly VideoCorvantaAttachmentBinding[],
): ClipCustomizationSpec | undefined {
  try {
    const spec = validateClipCustomizationTemplateAuthority(value);
    const requirements = projectClipCustomizationTemplateAttachmentRequirements(spec);
    // Validation judges a spec by the style it names itself, so a valid spec of another style gets
    // this far and is refused here.
    return spec.styleKey === styleKey && areAllBound(requirements, bindings) ? spec : undefined;
  } catch {
    // Every caller refuses silently, whatever the reason.
    return undefined;
  }
}
