// Which fields of a style the user may edit, and what they accept. A null bound means no bound.
import type { PictureRole } from "../attachment-roles.ts";
import type { ClipCustomizationFieldKind, ClipSchemaVersion, ClipTiming } from "./spec.ts";
import type { TextBound } from "./text-room.ts";

export interface ClipCellSchema extends TextBound {
  cellId: string;
  label: string;
  required: boolean;
  sampleValue: string;
}

export interface ClipSlotSchema {
  slotId: string;
  label: string;
  /** Chooses the editor's icon. */
  mediaKind: "screenshot" | "logo" | "image";
  attachmentRole: PictureRole;
  required: boolean;
}

/**
 * Both bounds include their ends: with 0 and 10, the value 10 passes and 11 is `invalid_number`. A
 * blank label is judged by the `required` of the whole field, since the row has none of its own.
 */
export interface ClipDataRowSchema {
  rowId: string;
  label: string;
  minValue: number;
  maxValue: number;
  color: string;
  sampleLabel: string;
  sampleValue: number;
}

export interface ClipTokenRowSchema extends TextBound {
  rowId: string;
  label: string;
  /**
   * Compared by exact text, so an empty list would refuse every token.
   */
  allowedKinds: string[];
  sampleKind: string;
  sampleValue: string;
}

/**
 * At this level `required` asks that the field be present in the spec. A logo must then also have
 * an attachment, and data and token rows must have text that isn't blank, whereas an empty text
 * passes. Cells and slots go by their own flag.
 */
export type ClipFieldSchema = { fieldId: string; label: string; required: boolean } & (
  | ({ kind: "text"; sampleValue: string } & TextBound)
  | ({ kind: "text_list"; minItems: number | null; maxItems: number | null; sampleValue: string[] } & TextBound)
  | { kind: "logo"; role: PictureRole }
  | { kind: "object_rows"; rows: { rowId: string; label: string; cells: ClipCellSchema[] }[] }
  | { kind: "media_slots"; slots: ClipSlotSchema[] }
  | { kind: "color"; allowedValues: string[]; sampleValue: string }
  | { kind: "data_rows"; rows: ClipDataRowSchema[] }
  | { kind: "token_rows"; rows: ClipTokenRowSchema[] }
);

export type ClipFieldSchemaOf<Kind extends ClipCustomizationFieldKind> = Extract<ClipFieldSchema, { kind: Kind }>;

export interface ClipCustomizationSchema {
  schemaVersion: ClipSchemaVersion;
  timing: ClipTiming;
  /** "fixed": nothing can be replaced. "insufficient": no safe content positions are verified yet. */
  support: "editable" | "fixed" | "insufficient";
  editorFamily?: string;
  fields: ClipFieldSchema[];
}
