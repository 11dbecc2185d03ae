// What the user filled in for a style: the record that travels from the editor to the scene.
import { stableVideoCorvantaHash } from "../digest.ts";

/**
 * One list serves as run-time values and, through the indexed type below, as the union of kinds. A
 * kind added here also needs a member in `ClipCustomizationField`, a case in the clone function
 * and a comparison in the validator.
 */
export const CLIP_CUSTOMIZATION_FIELD_KINDS = [
  "text",
  "text_list",
  "logo",
  "object_rows",
  "media_slots",
  "color",
  "data_rows",
  "token_rows",
] as const;
export type ClipCustomizationFieldKind = (typeof CLIP_CUSTOMIZATION_FIELD_KINDS)[number];

export const CLIP_CUSTOMIZATION_ISSUE_CODES = [
  "schema_version_mismatch",
  "template_timing_mismatch",
  "fixed_shape_mismatch",
  "unknown_field",
  "field_kind_mismatch",
  "text_too_long",
  "too_few_items",
  "too_many_items",
  "missing_required",
  "invalid_logo",
  "invalid_media",
  "invalid_color",
  "invalid_number",
  "invalid_token",
] as const;
export type ClipCustomizationIssueCode = (typeof CLIP_CUSTOMIZATION_ISSUE_CODES)[number];

export type ClipSchemaVersion = 1 | 2 | 3;

export interface ClipTiming {
  fps: number;
  durationInFrames: number;
}

export interface ClipCustomizationValidation {
  state: "valid" | "blocked";
  issueCodes: ClipCustomizationIssueCode[];
}

/**
 * A null attachment means that the place was left empty, which the schema may or may not permit.
 */
export type ClipCustomizationField =
  | { fieldId: string; kind: "text"; value: string }
  | { fieldId: string; kind: "text_list"; value: string[] }
  | { fieldId: string; kind: "logo"; attachmentId: string | null }
  | { fieldId: string; kind: "object_rows"; value: { rowId: string; cells: { cellId: string; value: string }[] }[] }
  | { fieldId: string; kind: "media_slots"; value: { slotId: string; attachmentId: string | null }[] }
  | { fieldId: string; kind: "color"; value: string }
  | { fieldId: string; kind: "data_rows"; value: { rowId: string; label: string; value: number }[] }
  | { fieldId: string; kind: "token_rows"; value: { rowId: string; kind: string; value: string }[] };

/**
 * Narrows the union to the member of one kind, which lets each entry of the validator's table read
 * `value` or `attachmentId` without a cast.
 */
export type ClipFieldOf<Kind extends ClipCustomizationFieldKind> = Extract<ClipCustomizationField, { kind: Kind }>;

export interface ClipCustomizationSpec {
  schemaVersion: ClipSchemaVersion;
  styleKey: string;
  templateTiming: ClipTiming;
  fields: ClipCustomizationField[];
  validation: ClipCustomizationValidation;
  /**
   * Computed over the other members, validation included, so it must be renewed after a change:
   * the parser refuses a mismatch.
   */
  specHash: string;
}

/**
 * Overwrites any `specHash` with a constant before hashing, so a spec gives the same result with
 * or without its hash, and a stored hash can be checked by computing it again.
 */
export const computeClipCustomizationSpecHash = (spec: Omit<ClipCustomizationSpec, "specHash">): string =>
  stableVideoCorvantaHash({ ...spec, specHash: "" });

/**
 * Looks at both members because nothing in the type ties them together: "valid" with a leftover
 * code isn't clean.
 */
export const isCleanValidation = ({ state, issueCodes }: ClipCustomizationValidation): boolean =>
  state === "valid" && issueCodes.length === 0;

/** A deep copy with its members in their fixed order, since render props are compared as plain JSON text. */
export function cloneClipCustomizationField(field: ClipCustomizationField): ClipCustomizationField {
  const { fieldId } = field;
  // There is no default case: the return type makes the compiler complain when a new kind isn't
  // handled here.
  switch (field.kind) {
    case "text":
    case "color":
      return { fieldId, kind: field.kind, value: field.value };
    case "text_list":
      // Strings are immutable, so copying the array is enough to detach the copy.
      return { fieldId, kind: field.kind, value: [...field.value] };
    case "logo":
      return { fieldId, kind: field.kind, attachmentId: field.attachmentId };
    case "object_rows":
      return {
        fieldId,
        kind: field.kind,
        value: field.value.map(({ rowId, cells }) => ({
          rowId,
          cells: cells.map(({ cellId, value }) => ({ cellId, value })),
        })),
      };
    case "media_slots":
      return {
        fieldId,
        kind: field.kind,
        value: field.value.map(({ slotId, attachmentId }) => ({ slotId, attachmentId })),
      };
    case "data_rows":
      return {
        fieldId,
        kind: field.kind,
        value: field.value.map(({ rowId, label, value }) => ({ rowId, label, value })),
      };
    case "token_rows":
      return {
        fieldId,
        kind: field.kind,
        value: field.value.map(({ rowId, kind, value }) => ({ rowId, kind, value })),
      };
  }
}

/**
 * Rebuilds the nested objects and arrays, so that changing the copy leaves the original alone. The
 * hash is carried over, not recomputed, so a copy of a spec with a stale hash is just as stale.
 * Members outside the type are dropped.
 */
export function cloneClipCustomizationSpec(spec: ClipCustomizationSpec): ClipCustomizationSpec {
  return {
    schemaVersion: spec.schemaVersion,
    styleKey: spec.styleKey,
    templateTiming: { fps: spec.templateTiming.fps, durationInFrames: spec.templateTiming.durationInFrames },
    fields: spec.fields.map(cloneClipCustomizationField),
    validation: { state: spec.validation.state, issueCodes: [...spec.validation.issueCodes] },
    specHash: spec.specHash,
  };
}
