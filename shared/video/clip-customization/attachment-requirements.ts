/*
 * Works out which attachments a customization needs and in which role. The raw value is parsed,
 * checked against the schema, and then each field is read beside the schema field at the same
 * index. Roles come from the schema, not from the spec.
 */
import type { PictureRole, VideoCorvantaAttachmentBinding } from "../attachment-roles.ts";
import { parseClipCustomizationSpec } from "./parse-spec.ts";
import type { ClipCustomizationSchema, ClipFieldSchema } from "./schema.ts";
import { type ClipCustomizationField, isCleanValidation } from "./spec.ts";
import { validateClipCustomizationSpecAgainstSchema } from "./validate-against-schema.ts";

/** The attachments that the spec uses, each with the role in which it must be bound. */
export function projectClipCustomizationAttachmentRequirements(
  value: unknown,
  schema: ClipCustomizationSchema,
): VideoCorvantaAttachmentBinding[] {
  const spec = parseClipCustomizationSpec(value);
  // The pairing by index below relies on this check, so it has to come first.
  if (!isCleanValidation(validateClipCustomizationSpecAgainstSchema(spec, schema)))
    throw new TypeError("Clip customization does not match its editable schema");

  const roles = new Map<string, PictureRole>();
  for (const [attachmentId, role] of spec.fields.flatMap((field, index) => picturesOf(field, schema.fields[index]))) {
    if (attachmentId === null) continue;
    // A first sighting falls back to its own role and passes. The same id in the same role
    // collapses into one entry; in a second role it throws.
    if ((roles.get(attachmentId) ?? role) !== role)
      throw new TypeError("Clip customization attachment cannot satisfy multiple media roles");
    roles.set(attachmentId, role);
  }
  return Array.from(roles, ([attachmentId, role]) => ({ attachmentId, role }));
}

function picturesOf(field: ClipCustomizationField, rule: ClipFieldSchema | undefined): [string | null, PictureRole][] {
  if (field.kind === "logo" && rule?.kind === "logo") return [[field.attachmentId, rule.role]];
  if (field.kind !== "media_slots" || rule?.kind !== "media_slots") return [];
  return field.value.map(({ slotId, attachmentId }, index) => {
    // A missing rule gives undefined here, so a surplus slot throws too.
    const slotRule = rule.slots[index];
    if (slotRule?.slotId !== slotId) throw new TypeError("Clip customization media slot shape is invalid");
    return [attachmentId, slotRule.attachmentRole];
  });
}
