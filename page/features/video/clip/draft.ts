// The content of a clip while the user edits it. Every operation returns a new draft.
import type { ClipCustomizationSchema, ClipFieldSchemaOf } from "../../../../shared/video/clip-customization/schema.ts";
import {
  type ClipCustomizationField,
  type ClipCustomizationFieldKind,
  type ClipCustomizationSpec,
  type ClipCustomizationValidation,
  type ClipFieldOf,
  cloneClipCustomizationField,
} from "../../../../shared/video/clip-customization/spec.ts";
import { validateClipCustomizationSpecAgainstSchema } from "../../../../shared/video/clip-customization/validate-against-schema.ts";
import { createField } from "./default-values.ts";

/**
 * The hash is left out because each edit would outdate it; freezing computes it.
 */
export type ClipCustomizationDraft = Omit<ClipCustomizationSpec, "specHash">;
/**
 * Lets the validation be computed from content that has none yet, as when a draft is created.
 */
type DraftContent = Omit<ClipCustomizationDraft, "validation">;

export function createClipCustomizationDraft(
  styleKey: string,
  schema: ClipCustomizationSchema,
): ClipCustomizationDraft {
  // Fields follow the schema's order, and later edits keep it. The timing is copied so that the
  // draft doesn't share the schema's object.
  const content = {
    schemaVersion: schema.schemaVersion,
    styleKey,
    templateTiming: { ...schema.timing },
    fields: schema.fields.map(createField),
  };
  return { ...content, validation: validationWithRequiredValues(content, schema) };
}

export function validateClipCustomizationDraft(
  draft: ClipCustomizationDraft,
  schema: ClipCustomizationSchema,
): ClipCustomizationValidation {
  // Comes first because a draft made for another version or timing is the caller's mistake, which
  // throws instead of becoming an issue code.
  assertTemplateAuthority(draft, schema);
  return validationWithRequiredValues(draft, schema);
}

export function isClipCustomizationDraftModified(
  draft: ClipCustomizationDraft,
  schema: ClipCustomizationSchema,
): boolean {
  // Compares serialized fields, so the order of fields and of their properties counts, but not the
  // validation. The defaults come from the schema passed in: with samples in another language, an
  // untouched draft would count as modified.
  return JSON.stringify(draft.fields) !== JSON.stringify(resetClipCustomizationDraft(draft, schema).fields);
}

export function resetClipCustomizationDraft(
  draft: ClipCustomizationDraft,
  schema: ClipCustomizationSchema,
): ClipCustomizationDraft {
  assertTemplateAuthority(draft, schema);
  return createClipCustomizationDraft(draft.styleKey, schema);
}

export function replaceField(
  draft: ClipCustomizationDraft,
  schema: ClipCustomizationSchema,
  field: ClipCustomizationField,
): ClipCustomizationDraft {
  assertTemplateAuthority(draft, schema);
  // Swaps the field in place, by id. If the draft has no field with that id, nothing is added.
  const fields = draft.fields.map((old) => cloneClipCustomizationField(old.fieldId === field.fieldId ? field : old));
  const content = { ...draft, templateTiming: { ...draft.templateTiming }, fields };
  // Must come after the spread, which still carries the old draft's validation.
  return { ...content, validation: validationWithRequiredValues(content, schema) };
}

/** A copy of the draft as a spec that has no hash yet. */
export function draftSpec(draft: DraftContent, validation: ClipCustomizationValidation): ClipCustomizationSpec {
  // Names each property instead of spreading the draft, so that anything else on the object stays
  // out of the spec that is checked and hashed.
  return {
    schemaVersion: draft.schemaVersion,
    styleKey: draft.styleKey,
    templateTiming: { ...draft.templateTiming },
    fields: draft.fields.map(cloneClipCustomizationField),
    validation,
    specHash: "",
  };
}

export function schemaField<Kind extends ClipCustomizationFieldKind>(
  schema: ClipCustomizationSchema,
  fieldId: string,
  kind: Kind,
): ClipFieldSchemaOf<Kind> {
  const field = schema.fields.find((candidate) => candidate.fieldId === fieldId);
  // A missing field and one of another kind get the same message: asking for title as object_rows
  // gives "unknown object rows field: title". The check also backs the cast below, since
  // TypeScript doesn't narrow by a generic kind.
  if (field?.kind !== kind) throw new TypeError(`unknown ${kind.replace("_", " ")} field: ${fieldId}`);
  return field as ClipFieldSchemaOf<Kind>;
}

export function draftField<Kind extends ClipCustomizationFieldKind>(
  draft: ClipCustomizationDraft,
  fieldId: string,
  kind: Kind,
): ClipFieldOf<Kind> {
  const field = draft.fields.find((candidate) => candidate.fieldId === fieldId);
  // Has its own message, because here the draft is at odds with what the caller expects, even
  // where the schema knows the field.
  if (field?.kind !== kind) throw new TypeError(`field kind mismatch: ${fieldId}`);
  return field as ClipFieldOf<Kind>;
}

function assertTemplateAuthority(
  draft: ClipCustomizationDraft,
  { schemaVersion, timing }: ClipCustomizationSchema,
): void {
  const { fps, durationInFrames } = draft.templateTiming;
  // A differing schemaVersion ends in the same message as a differing timing. The styleKey isn't
  // compared.
  if (draft.schemaVersion !== schemaVersion || fps !== timing.fps || durationInFrames !== timing.durationInFrames)
    throw new TypeError("draft template timing does not match the template schema");
}

/** The shared check accepts a required text or list that is present but empty; the editor doesn't. */
function validationWithRequiredValues(
  draft: DraftContent,
  schema: ClipCustomizationSchema,
): ClipCustomizationValidation {
  // The shared check takes a whole spec, so this one says "valid" until the real result is known.
  const spec = draftSpec(draft, { state: "valid", issueCodes: [] });
  // A set, so that missing_required appears once even if the shared check and several empty fields
  // all report it. It keeps insertion order, with the shared codes first.
  const codes = new Set(validateClipCustomizationSpecAgainstSchema(spec, schema).issueCodes);
  // A required field that the draft lacks altogether is found as undefined, which also counts as
  // empty.
  for (const { fieldId, required } of schema.fields)
    if (required && isEmpty(draft.fields.find((field) => field.fieldId === fieldId))) codes.add("missing_required");
  return { state: codes.size === 0 ? "valid" : "blocked", issueCodes: [...codes] };
}

function isEmpty(field: ClipCustomizationField | undefined): boolean {
  // Spaces alone are no content: "  " is blocked as missing_required.
  if (field?.kind === "text") return field.value.trim() === "";
  if (field?.kind === "text_list") return field.value.length === 0;
  if (field?.kind === "logo") return field.attachmentId === null;
  // Rows, media slots and other kinds count as filled once they are present; their contents are
  // left to the shared check.
  return field === undefined;
}
