// Edits of one row, cell or slot. None is ever added or removed: the schema fixes their shape.
import type { ClipCustomizationSchema } from "../../../../shared/video/clip-customization/schema.ts";
import { type ClipCustomizationDraft, draftField, replaceField, schemaField } from "./draft.ts";

export function updateClipCustomizationObjectRowCell(
  draft: ClipCustomizationDraft,
  schema: ClipCustomizationSchema,
  fieldId: string,
  rowId: string,
  cellId: string,
  value: string,
): ClipCustomizationDraft {
  if (typeof value !== "string") throw new TypeError(`${fieldId}.${rowId}.${cellId} must be text`);
  // Run for its errors alone: the row must exist in the schema, and the cell within that row,
  // before the draft is read.
  entry(entry(schemaField(schema, fieldId, "object_rows").rows, "row", rowId).cells, "cell", cellId);
  const field = draftField(draft, fieldId, "object_rows");
  // Rebuilds from the inside out: first the row's cells with the one replaced, then, in the next
  // line, the rows with this row replaced. The row's other cells carry over.
  const cells = withEntry(entry(field.value, "row", rowId).cells, "cell", { cellId, value });
  return replaceField(draft, schema, { ...field, value: withEntry(field.value, "row", { rowId, cells }) });
}

export function updateClipCustomizationMediaSlot(
  draft: ClipCustomizationDraft,
  schema: ClipCustomizationSchema,
  fieldId: string,
  slotId: string,
  attachmentId: string | null,
): ClipCustomizationDraft {
  // Null empties the slot. The pattern needs at least one character and admits just ASCII letters,
  // digits, underscores and hyphens, so an empty string is refused.
  if (attachmentId !== null && (typeof attachmentId !== "string" || !/^[\w-]+$/.test(attachmentId)))
    throw new TypeError(`${fieldId}.${slotId} has an invalid attachment ID`);
  entry(schemaField(schema, fieldId, "media_slots").slots, "slot", slotId);
  const field = draftField(draft, fieldId, "media_slots");
  return replaceField(draft, schema, { ...field, value: withEntry(field.value, "slot", { slotId, attachmentId }) });
}

export function updateClipCustomizationDataRow(
  draft: ClipCustomizationDraft,
  schema: ClipCustomizationSchema,
  fieldId: string,
  rowId: string,
  { label, value }: { label: string; value: number },
): ClipCustomizationDraft {
  // Number.isFinite converts nothing: NaN, Infinity and the string "5" all fail.
  if (typeof label !== "string" || !Number.isFinite(value))
    throw new TypeError(`${fieldId}.${rowId} must contain a label and finite value`);
  entry(schemaField(schema, fieldId, "data_rows").rows, "row", rowId);
  const field = draftField(draft, fieldId, "data_rows");
  return replaceField(draft, schema, { ...field, value: withEntry(field.value, "row", { rowId, label, value }) });
}

export function updateClipCustomizationTokenRow(
  draft: ClipCustomizationDraft,
  schema: ClipCustomizationSchema,
  fieldId: string,
  rowId: string,
  { kind, value }: { kind: string; value: string },
): ClipCustomizationDraft {
  if (typeof kind !== "string" || typeof value !== "string")
    throw new TypeError(`${fieldId}.${rowId} must contain a token kind and value`);
  // The allowed kinds belong to the single row, so a kind that one row takes may be refused in
  // another.
  if (!entry(schemaField(schema, fieldId, "token_rows").rows, "row", rowId).allowedKinds.includes(kind))
    throw new TypeError(`${fieldId}.${rowId} must use an allowed token kind`);
  const field = draftField(draft, fieldId, "token_rows");
  return replaceField(draft, schema, { ...field, value: withEntry(field.value, "row", { rowId, kind, value }) });
}

type Noun = "row" | "cell" | "slot";
/**
 * The ID keys are optional because an entry needs just the one of its noun: row gives rowId, slot
 * gives slotId.
 */
type Identified = { [Id in `${Noun}Id`]?: string };

function entry<Entry extends Identified>(entries: readonly Entry[], noun: Noun, id: string | undefined): Entry {
  const found = entries.find((candidate) => candidate[`${noun}Id`] === id);
  if (!found) throw new TypeError(`unknown ${noun}: ${id}`);
  return found;
}

/**
 * Puts next in place of the entry with its ID, in a copy; order and length stay. The entry is
 * replaced whole, not merged, so callers must pass all its properties.
 */
function withEntry<Entry extends Identified>(entries: readonly Entry[], noun: Noun, next: Entry): Entry[] {
  // An unknown ID throws in entry before indexOf could return -1, which the array's with would
  // take as the last position.
  return entries.with(entries.indexOf(entry(entries, noun, next[`${noun}Id`])), next);
}
