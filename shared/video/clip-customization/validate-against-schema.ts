/*
 * Compares a filled-in spec with the schema of its style and collects issue codes in one shared
 * set. Version and timing come first, then the fields one by one, each handed to the comparison
 * for its kind once its id and kind match a rule, and last the required fields that never came.
 * Comparisons for kinds with rows or slots pair entries with rules through a generator, which
 * itself adds shape issues to the same set.
 */
import type { ClipCustomizationSchema, ClipFieldSchema, ClipFieldSchemaOf } from "./schema.ts";
import type {
  ClipCustomizationField,
  ClipCustomizationFieldKind,
  ClipCustomizationIssueCode,
  ClipCustomizationSpec,
  ClipCustomizationValidation,
  ClipFieldOf,
} from "./spec.ts";
import { isTooLong, type TextBound } from "./text-room.ts";

type Issues = Set<ClipCustomizationIssueCode>;

/** Never throws: whatever doesn't fit the schema is an issue code, listed once in the order it was found. */
export function validateClipCustomizationSpecAgainstSchema(
  spec: Pick<ClipCustomizationSpec, "schemaVersion" | "templateTiming" | "fields">,
  schema: ClipCustomizationSchema,
): ClipCustomizationValidation {
  const issues: Issues = new Set();
  const { fps, durationInFrames } = spec.templateTiming;
  if (spec.schemaVersion !== schema.schemaVersion) issues.add("schema_version_mismatch");
  if (fps !== schema.timing.fps || durationInFrames !== schema.timing.durationInFrames)
    issues.add("template_timing_mismatch");

  const rules = new Map(schema.fields.map((rule) => [rule.fieldId, rule]));
  const seen = new Set<string>();
  for (const [index, field] of spec.fields.entries()) {
    // Version 3 fixes the order of the fields as well: a logo before the title breaks it although
    // both ids are known. Earlier versions may list them in any order.
    if (spec.schemaVersion === 3 && schema.fields[index]?.fieldId !== field.fieldId) issues.add("fixed_shape_mismatch");
    // A repeated id counts as unknown, but is still compared with its rule below.
    if (seen.has(field.fieldId)) issues.add("unknown_field");
    seen.add(field.fieldId);
    const rule = rules.get(field.fieldId);
    if (!rule) issues.add("unknown_field");
    else if (rule.kind !== field.kind) issues.add("field_kind_mismatch");
    else (comparisons[field.kind] as Comparison)(field, rule, issues);
  }
  // Asks only whether the field came; whether it holds anything is up to the comparisons above.
  if (schema.fields.some((rule) => rule.required && !seen.has(rule.fieldId))) issues.add("missing_required");
  return { state: issues.size === 0 ? "valid" : "blocked", issueCodes: [...issues] };
}

/**
 * The table's entries each take a narrower field and rule, which the compiler can't pair up from
 * `field.kind`. The cast to this type holds because the call comes after the check that both kinds
 * are equal.
 */
type Comparison = (field: ClipCustomizationField, rule: ClipFieldSchema, issues: Issues) => void;

const comparisons: {
  [Kind in ClipCustomizationFieldKind]: (
    field: ClipFieldOf<Kind>,
    rule: ClipFieldSchemaOf<Kind>,
    issues: Issues,
  ) => void;
} = {
  text({ value }, rule, issues) {
    checkLength(value, rule, issues);
  },
  text_list({ value }, rule, issues) {
    if (value.length < (rule.minItems ?? 0)) issues.add("too_few_items");
    if (value.length > (rule.maxItems ?? Infinity)) issues.add("too_many_items");
    for (const item of value) checkLength(item, rule, issues);
  },
  logo({ attachmentId }, rule, issues) {
    if (rule.required && attachmentId === null) issues.add("missing_required");
    if (!isAttachmentIdOrNull(attachmentId)) issues.add("invalid_logo");
  },
  object_rows({ value }, rule, issues) {
    for (const [{ cells }, rowRule] of linedUp(value, rule.rows, "rowId", issues)) {
      // Unlike a wrong number of rows, a wrong number of cells ends the work on that row, so no
      // text issues are reported for its cells.
      if (cells.length !== rowRule.cells.length) {
        issues.add("fixed_shape_mismatch");
        continue;
      }
      for (const [cell, cellRule] of linedUp(cells, rowRule.cells, "cellId", issues)) {
        checkFilled(cell.value, cellRule, issues);
        checkLength(cell.value, cellRule, issues);
      }
    }
  },
  media_slots({ value }, rule, issues) {
    for (const [{ attachmentId }, slotRule] of linedUp(value, rule.slots, "slotId", issues)) {
      if (slotRule.required && attachmentId === null) issues.add("missing_required");
      if (!isAttachmentIdOrNull(attachmentId)) issues.add("invalid_media");
    }
  },
  color({ value }, rule, issues) {
    if (!rule.allowedValues.includes(value)) issues.add("invalid_color");
  },
  data_rows({ value }, rule, issues) {
    for (const [row, { minValue, maxValue }] of linedUp(value, rule.rows, "rowId", issues)) {
      checkFilled(row.label, rule, issues);
      // NaN makes both range comparisons false, so without the finiteness test it would pass.
      if (!Number.isFinite(row.value) || row.value < minValue || row.value > maxValue) issues.add("invalid_number");
    }
  },
  token_rows({ value }, rule, issues) {
    for (const [row, rowRule] of linedUp(value, rule.rows, "rowId", issues)) {
      if (!rowRule.allowedKinds.includes(row.kind)) issues.add("invalid_token");
      checkFilled(row.value, rule, issues);
      checkLength(row.value, rowRule, issues);
    }
  },
};

/**
 * Null means that no picture was chosen, and passes. Otherwise only ASCII letters, digits,
 * underscores and hyphens may occur, at least one of them: "a.b" fails, and so does an empty id.
 */
export const isAttachmentIdOrNull = (id: string | null): boolean => id === null || /^[\w-]+$/.test(id);

function checkLength(value: string, bound: TextBound, issues: Issues): void {
  if (isTooLong(value, bound)) issues.add("text_too_long");
}

function checkFilled(value: string, { required }: { required: boolean }, issues: Issues): void {
  if (required && value.trim() === "") issues.add("missing_required");
}

/** Yields the entries that have their rule's position and id; any other shape is an issue. */
function* linedUp<Key extends string, Entry extends Record<Key, string>, Rule extends Record<Key, string>>(
  entries: Entry[],
  rules: Rule[],
  idKey: Key,
  issues: Issues,
): Generator<[Entry, Rule]> {
  // Entries beyond the last rule are never visited below, so this count is what reports them. With
  // rules a, b and entries a, c, d, the pair for a is yielded and the rest comes down to one code.
  if (entries.length !== rules.length) issues.add("fixed_shape_mismatch");
  for (const [index, rule] of rules.entries()) {
    const entry = entries[index];
    if (entry && (entry[idKey] as string) === rule[idKey]) yield [entry, rule];
    else issues.add("fixed_shape_mismatch");
  }
}
