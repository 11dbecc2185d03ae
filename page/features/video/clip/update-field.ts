// Edits of a whole field. A wrong id or type throws; content beyond a limit becomes an issue code of the new draft.
import type { ClipCustomizationSchema } from "../../../../shared/video/clip-customization/schema.ts";
import { type ClipCustomizationDraft, draftField, replaceField, schemaField } from "./draft.ts";

/**
 * Ends the error message for kinds that can't be set as a whole here. The default branch below
 * looks up each kind without a case of its own, so a new kind needs either a case or an entry.
 */
const updatedElsewhere = {
  object_rows: "row and cell",
  media_slots: "media slot",
  color: "the color control",
  data_rows: "data row",
  token_rows: "token row",
};

export function updateClipCustomizationField(
  draft: ClipCustomizationDraft,
  schema: ClipCustomizationSchema,
  fieldId: string,
  value: string | readonly string[] | null,
): ClipCustomizationDraft {
  const kind = schema.fields.find((field) => field.fieldId === fieldId)?.kind;
  if (!kind) throw new TypeError(`unknown field: ${fieldId}`);
  // Called only for its check of the draft, since the result is dropped: so far just the schema
  // has been consulted.
  draftField(draft, fieldId, kind);
  switch (kind) {
    case "text":
      if (typeof value !== "string") throw new TypeError(`${fieldId} must be text`);
      return replaceField(draft, schema, { fieldId, kind, value });
    case "text_list":
      // The value's type isn't tied to the field's kind, so each case checks it at run time. An
      // empty list passes.
      if (!Array.isArray(value) || value.some((item) => typeof item !== "string"))
        throw new TypeError(`${fieldId} must be a text list`);
      return replaceField(draft, schema, { fieldId, kind, value });
    case "logo":
      // Null passes too and leaves the field without an attachment.
      if (value !== null && typeof value !== "string") throw new TypeError(`${fieldId} must be a Logo attachment ID`);
      return replaceField(draft, schema, { fieldId, kind, attachmentId: value });
    default:
      throw new TypeError(`${fieldId} must be updated by ${updatedElsewhere[kind]}`);
  }
}

export function updateClipCustomizationColor(
  draft: ClipCustomizationDraft,
  schema: ClipCustomizationSchema,
  fieldId: string,
  color: string,
): ClipCustomizationDraft {
  // The comparison is exact, so a color in other letter case than the schema's is refused.
  if (!schemaField(schema, fieldId, "color").allowedValues.includes(color))
    throw new TypeError(`${fieldId} must use an allowed color`);
  return replaceField(draft, schema, { ...draftField(draft, fieldId, "color"), value: color });
}
