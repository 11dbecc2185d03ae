import type { ClipCustomizationSchema } from "../../../../shared/video/clip-customization/schema.ts";
import type {
  ClipCustomizationField,
  ClipCustomizationIssueCode,
  ClipCustomizationSpec,
} from "../../../../shared/video/clip-customization/spec.ts";
import type { WishedTexts } from "../../../../shared/video/context/classification.ts";
import { isBound, type VideoCorvantaContextEnvelope } from "../../../../shared/video/context/envelope.ts";
import { type ClipCustomizationDraft, createClipCustomizationDraft, replaceField } from "./draft.ts";
import { textsIn, withFirstValues, withWishedTexts } from "./first-values.ts";
import { updateClipCustomizationField } from "./update-field.ts";

const contentIssues: ReadonlySet<ClipCustomizationIssueCode> = new Set([
  "missing_required",
  "text_too_long",
  "too_few_items",
  "invalid_number",
]);

/**
 * The content with which the user begins: what the context says, or that of the thread's last video in this style, with
 * the changes that `wish` asks for: `wishedTexts` if the model has said which.
 */
export function firstDraft(
  styleKey: string,
  schema: ClipCustomizationSchema,
  envelope: VideoCorvantaContextEnvelope | undefined,
  last?: ClipCustomizationSpec,
  wish = "",
  wishedTexts?: WishedTexts,
): ClipCustomizationDraft {
  const materials = (envelope?.attachments ?? []).filter(isBound);
  const fresh = createClipCustomizationDraft(styleKey, schema);
  if (last?.styleKey === styleKey) {
    const held = new Set(materials.map(({ attachmentId }) => attachmentId));
    const fields = last.fields.map((field) => [field.fieldId, withHeldPictures(field, held)] as const);
    return withWishedTexts(withFittingFields(fresh, schema, new Map(fields)), schema, wishedTexts ?? textsIn(wish));
  }
  const logo = materials.find(({ role }) => role === "logo");
  const withLogo = schema.fields.reduce(
    (draft, { kind, fieldId }) =>
      logo && kind === "logo" ? updateClipCustomizationField(draft, schema, fieldId, logo.attachmentId) : draft,
    fresh,
  );
  return withFirstValues(withLogo, schema, envelope);
}

/**
 * Takes over what was filled in for another style, or for this one before it changed, as far as there is room for it. A
 * text that is too long or missing is the user's to mend.
 */
export function withFittingFields(
  draft: ClipCustomizationDraft,
  schema: ClipCustomizationSchema,
  fields: ReadonlyMap<string, ClipCustomizationField>,
): ClipCustomizationDraft {
  return schema.fields.reduce((filled, { fieldId, kind }) => {
    const field = fields.get(fieldId);
    const next = field?.kind === kind ? replaceField(filled, schema, field) : filled;
    return next.validation.issueCodes.every((code) => contentIssues.has(code)) ? next : filled;
  }, draft);
}

function withHeldPictures(field: ClipCustomizationField, held: ReadonlySet<string>): ClipCustomizationField {
  const ifHeld = (attachmentId: string | null) => (attachmentId && held.has(attachmentId) ? attachmentId : null);
  if (field.kind === "logo") return { ...field, attachmentId: ifHeld(field.attachmentId) };
  if (field.kind !== "media_slots") return field;
  return { ...field, value: field.value.map((slot) => ({ ...slot, attachmentId: ifHeld(slot.attachmentId) })) };
}
