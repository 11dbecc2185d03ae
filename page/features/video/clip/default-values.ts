/*
 * Builds the first value of a customization field from its schema, with one branch for each shape
 * of value. Ids are carried over from the schema, so that a value can be matched to its row, cell
 * or slot later.
 */
import type { ClipFieldSchema } from "../../../../shared/video/clip-customization/schema.ts";
import type { ClipCustomizationField } from "../../../../shared/video/clip-customization/spec.ts";

/** A field filled with its schema's samples. */
export function createField(schema: ClipFieldSchema): ClipCustomizationField {
  const { fieldId } = schema;
  switch (schema.kind) {
    case "object_rows":
      return {
        fieldId,
        kind: schema.kind,
        value: schema.rows.map(({ rowId, cells }) => ({
          rowId,
          cells: cells.map(({ cellId, sampleValue }) => ({ cellId, value: sampleValue })),
        })),
      };
    case "media_slots":
      // Files have no sample: each slot exists from the start, with null for its attachment.
      return { fieldId, kind: schema.kind, value: schema.slots.map(({ slotId }) => ({ slotId, attachmentId: null })) };
    case "color":
      return { fieldId, kind: schema.kind, value: schema.sampleValue };
    case "data_rows":
      return {
        fieldId,
        kind: schema.kind,
        value: schema.rows.map((row) => ({ rowId: row.rowId, label: row.sampleLabel, value: row.sampleValue })),
      };
    case "token_rows":
      return {
        fieldId,
        kind: schema.kind,
        value: schema.rows.map((row) => ({ rowId: row.rowId, kind: row.sampleKind, value: row.sampleValue })),
      };
    case "logo":
      return { fieldId, kind: schema.kind, attachmentId: null };
    case "text_list":
      // Copied, so that changing the field's list leaves the schema's samples as they are. A
      // sample that isn't a list gives an empty one.
      return { fieldId, kind: schema.kind, value: Array.isArray(schema.sampleValue) ? [...schema.sampleValue] : [] };
    default:
      // The remaining kinds all become "text", and a sample that isn't a string becomes an empty
      // text.
      return { fieldId, kind: "text", value: typeof schema.sampleValue === "string" ? schema.sampleValue : "" };
  }
}
