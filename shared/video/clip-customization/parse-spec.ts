/*
 * Checks a customization spec of unknown shape from the outside in: top-level keys, version,
 * timing, fields, validation and finally the hash. A table picks the check for each field kind,
 * and the row-like kinds share a generator that tests keys and ids before handing over an entry.
 * Checks throw on the first failure, so later steps can rely on earlier ones. The caller gets a
 * copy.
 */
import { isSafeInteger } from "../../rules.ts";
import { assertBindingIdentifier, assertExactObject, assertIdentifier, assertText } from "../identifiers.ts";
import { MAX_FIELDS, MAX_LIST_ITEMS, MAX_ROW_CELLS } from "../limits.ts";
import {
  CLIP_CUSTOMIZATION_FIELD_KINDS,
  CLIP_CUSTOMIZATION_ISSUE_CODES,
  type ClipCustomizationFieldKind,
  type ClipCustomizationSpec,
  cloneClipCustomizationSpec,
  computeClipCustomizationSpecHash,
} from "./spec.ts";

type Members = Record<string, unknown>;

const specKeys = ["schemaVersion", "styleKey", "templateTiming", "fields", "validation", "specHash"];

/** Checks an untrusted spec and returns a deep copy. The first failing check throws a TypeError. */
export function parseClipCustomizationSpec(value: unknown): ClipCustomizationSpec {
  assertExactObject(value, specKeys, "ClipCustomizationSpec");
  const { schemaVersion } = value;
  if (schemaVersion !== 1 && schemaVersion !== 2 && schemaVersion !== 3)
    throw new TypeError("schemaVersion must be 1, 2, or 3");
  assertIdentifier(value.styleKey, "styleKey");
  assertTiming(value.templateTiming);
  assertList(value.fields, MAX_FIELDS, "fields");
  // One set serves the whole loop, so a field id may occur once per spec.
  const assertNewId = uniqueIds("fieldId");
  for (const [index, field] of value.fields.entries()) assertNewId(assertField(field, index, schemaVersion));
  assertValidation(value.validation);
  assertIdentifier(value.specHash, "specHash");
  // The hash is computed on the copy, so it covers the very object that is returned. Cloning waits
  // until the shape has been checked.
  const spec = cloneClipCustomizationSpec(value as unknown as ClipCustomizationSpec);
  if (spec.specHash !== computeClipCustomizationSpecHash(spec)) throw new TypeError("specHash does not match the spec");
  return spec;
}

function assertTiming(timing: unknown): void {
  const keys = ["fps", "durationInFrames"];
  assertExactObject(timing, keys, "templateTiming");
  for (const key of keys) {
    const count = timing[key];
    // Zero is refused as well as negative counts.
    if (!isSafeInteger(count) || count <= 0) throw new TypeError(`templateTiming.${key} is invalid`);
  }
}

function assertValidation(validation: unknown): void {
  assertExactObject(validation, ["state", "issueCodes"], "validation");
  const { state, issueCodes } = validation;
  if (state !== "valid" && state !== "blocked") throw new TypeError("validation.state is invalid");
  // `every` skips holes in a sparse array; the spread turns them into undefined, so they are
  // tested too.
  if (!Array.isArray(issueCodes) || ![...issueCodes].every((code) => CLIP_CUSTOMIZATION_ISSUE_CODES.includes(code)))
    throw new TypeError("validation.issueCodes is invalid");
}

/**
 * `since` is the first schema version that knows the kind. The `Record` type makes a new kind
 * without an entry a compile error.
 */
const kinds: Record<ClipCustomizationFieldKind, { since: number; check(field: Members, path: string): void }> = {
  text: { since: 1, check: (field, path) => assertText(field.value, `${path}.value`) },
  text_list: { since: 1, check: assertTextListField },
  logo: { since: 1, check: assertAttachmentId },
  object_rows: { since: 2, check: assertObjectRowsField },
  media_slots: { since: 3, check: assertMediaSlotsField },
  color: { since: 3, check: assertColorField },
  data_rows: { since: 3, check: assertDataRowsField },
  token_rows: { since: 3, check: assertTokenRowsField },
};

/** Returns the field's id. */
function assertField(field: unknown, index: number, schemaVersion: number): string {
  const path = `fields[${index}]`;
  assertExactObject(field, ["fieldId", "kind", "value", "attachmentId"], path);
  assertIdentifier(field.fieldId, `${path}.fieldId`);
  const kind = CLIP_CUSTOMIZATION_FIELD_KINDS.find((known) => known === field.kind);
  if (!kind) throw new TypeError(`${path}.kind is invalid`);
  const { since, check } = kinds[kind];
  // For example, `color` in a version 2 spec fails because 2 < 3, and the message asks for version
  // 3.
  if (schemaVersion < since) throw new TypeError(`${path}.kind requires schemaVersion ${since === 2 ? "2 or 3" : "3"}`);
  // A logo carries `attachmentId` and the other kinds carry `value`. The key must exist, though a
  // logo's id may be null.
  const [present, absent] = kind === "logo" ? ["attachmentId", "value"] : ["value", "attachmentId"];
  if (!Object.hasOwn(field, present) || Object.hasOwn(field, absent))
    throw new TypeError(`${path} has invalid value shape`);
  check(field, path);
  return field.fieldId;
}

function assertTextListField({ value }: Members, path: string): void {
  assertList(value, MAX_LIST_ITEMS, `${path}.value items`);
  for (const [index, item] of value.entries()) assertText(item, `${path}.value[${index}]`);
}

/**
 * Cell ids get a new set per row, so two rows may both use the same `cellId`.
 */
function assertObjectRowsField({ value }: Members, path: string): void {
  assertList(value, MAX_LIST_ITEMS, `${path}.value rows`);
  for (const [{ cells }, rowPath] of entriesOf(value, `${path}.value`, "rowId", ["cells"])) {
    assertList(cells, MAX_ROW_CELLS, `${rowPath}.cells`);
    for (const [cell, cellPath] of entriesOf(cells, `${rowPath}.cells`, "cellId", ["value"]))
      assertText(cell.value, `${cellPath}.value`);
  }
}

function assertMediaSlotsField({ value }: Members, path: string): void {
  assertList(value, MAX_LIST_ITEMS, `${path}.value slots`);
  for (const [slot, slotPath] of entriesOf(value, `${path}.value`, "slotId", ["attachmentId"]))
    assertAttachmentId(slot, slotPath);
}

function assertColorField({ value }: Members, path: string): void {
  // Only uppercase passes: "#1A2B3C" is accepted, "#1a2b3c" is not, which leaves one spelling per
  // color.
  if (typeof value !== "string" || !/^#[0-9A-F]{6}$/.test(value))
    throw new TypeError(`${path}.value must be a canonical color`);
}

function assertDataRowsField({ value }: Members, path: string): void {
  assertList(value, MAX_LIST_ITEMS, `${path}.value rows`);
  for (const [row, rowPath] of entriesOf(value, `${path}.value`, "rowId", ["label", "value"])) {
    assertText(row.label, `${rowPath}.label`);
    // `Number.isFinite` does not convert, so the string "12" fails along with NaN and Infinity.
    if (!Number.isFinite(row.value)) throw new TypeError(`${rowPath}.value must be finite`);
  }
}

function assertTokenRowsField({ value }: Members, path: string): void {
  assertList(value, MAX_LIST_ITEMS, `${path}.value rows`);
  for (const [row, rowPath] of entriesOf(value, `${path}.value`, "rowId", ["kind", "value"])) {
    assertIdentifier(row.kind, `${rowPath}.kind`);
    assertText(row.value, `${rowPath}.value`);
  }
}

function assertAttachmentId({ attachmentId }: Members, path: string): void {
  // Null means that no attachment has been chosen and is valid.
  if (attachmentId !== null) assertBindingIdentifier(attachmentId, `${path}.attachmentId`);
}

function assertList(value: unknown, most: number, name: string): asserts value is unknown[] {
  // An empty list passes, and so does one of exactly `most` entries.
  if (!Array.isArray(value) || value.length > most) throw new TypeError(`${name} are out of bounds`);
}

/** Yields each entry with its path, once its keys and its id have passed. */
function* entriesOf(list: unknown[], listPath: string, idKey: string, keys: string[]): Generator<[Members, string]> {
  // Entries are checked lazily, as the caller's loop asks for them: the contents of row 0 are
  // tested before the id of row 1. That order decides which error is thrown first.
  const assertNewId = uniqueIds(idKey);
  for (const [index, entry] of list.entries()) {
    const path = `${listPath}[${index}]`;
    assertExactObject(entry, [idKey, ...keys], path);
    const id = entry[idKey];
    assertIdentifier(id, `${path}.${idKey}`);
    assertNewId(id);
    yield [entry, path];
  }
}

/**
 * The returned function keeps its own set, so ids are compared only within the list it was created
 * for.
 */
function uniqueIds(idKey: string): (id: string) => void {
  const seen = new Set<string>();
  return (id) => {
    if (seen.has(id)) throw new TypeError(`duplicate ${idKey}: ${id}`);
    seen.add(id);
  };
}
