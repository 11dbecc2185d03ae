/*
 * Checks the life of a clip's draft, from its default content through edits to a frozen spec.
 * Every style in the catalog is first drafted and frozen in both languages. The later tests share
 * one draft built on a schema made up from several styles, so that one fixture offers the field
 * kinds that the update functions handle. They keep two outcomes apart: content beyond a limit is
 * stored and blocks freezing, while a call that doesn't fit the schema throws.
 */
import { expect, test } from "vitest";
import { videoReelmarkCatalogData } from "../../../../shared/video/catalog/catalog.ts";
import { editableSchemaOf } from "../../../../shared/video/catalog/schemas.ts";
import { parseClipCustomizationSpec } from "../../../../shared/video/clip-customization/parse-spec.ts";
import type { ClipCustomizationSchema } from "../../../../shared/video/clip-customization/schema.ts";
import { validateClipCustomizationSpecAgainstSchema } from "../../../../shared/video/clip-customization/validate-against-schema.ts";
import {
  createClipCustomizationDraft,
  isClipCustomizationDraftModified,
  resetClipCustomizationDraft,
} from "./draft.ts";
import { freezeClipCustomizationSpec } from "./freeze-spec.ts";
import { remainingSamples, withSamplesIn } from "./samples/samples.ts";
import { updateClipCustomizationColor as color, updateClipCustomizationField as field } from "./update-field.ts";
import {
  updateClipCustomizationObjectRowCell as cell,
  updateClipCustomizationDataRow as dataRow,
  updateClipCustomizationMediaSlot as slot,
  updateClipCustomizationTokenRow as tokenRow,
} from "./update-rows.ts";

const donors = ["cast-ensemble", "integration-hub-map", "column-rise", "typing-code-block"];
const fields = donors.flatMap((key) => editableSchemaOf(key)!.fields);
/**
 * Version and timing come from cast-ensemble alone. The Map leaves one field for each fieldId:
 * where donors share an id, the last one's definition wins, at the place of the first.
 */
const schema: ClipCustomizationSchema = {
  ...editableSchemaOf("cast-ensemble")!,
  fields: [...new Map(fields.map((one) => [one.fieldId, one])).values()],
};
/**
 * Built once for the tests below, which works only as long as no edit changes the draft that it is
 * given.
 */
const draft = createClipCustomizationDraft("every-kind", schema);

test.each(["zh-CN", "en-US"] as const)(
  "every style's default draft in %s speaks it, and freezes to a spec that the host accepts",
  (language) => {
    for (const { key, editableSchema } of videoReelmarkCatalogData.styles) {
      const localized = withSamplesIn(language, editableSchema);
      const spec = freezeClipCustomizationSpec(createClipCustomizationDraft(key, localized), localized);
      expect(parseClipCustomizationSpec(spec)).toEqual(spec);
      // Checked against the schema before its samples were localized, since the host's rules must
      // hold whichever language the samples speak.
      expect(validateClipCustomizationSpecAgainstSchema(spec, editableSchema).issueCodes, key).toEqual([]);
      const samples = remainingSamples(spec.fields, editableSchema);
      // One Chinese character is enough to be foreign in English. In Chinese only a text made up
      // of eight or more Latin letters and spaces is, so short names and code with other signs
      // pass.
      const foreign = language === "en-US" ? /\p{Script=Han}/u : /^[A-Za-z ]{8,}$/;
      expect(samples.filter((text) => foreign.test(text) && !text.includes("npm"))).toEqual([]);
      // The pattern means "begins with text" or "ends with rows", so text_list and object_rows
      // count too. A style with none of these kinds must report no samples.
      expect(samples.length > 0).toBe(editableSchema.fields.some(({ kind }) => /^text|rows$/.test(kind)));
    }
  },
);

// An empty items list has two codes, in this order: too_few_items comes from the shared check, and
// missing_required is added after it by the draft's own.
test.each([
  [["missing_required"], () => field(draft, schema, "title", "  ")],
  [["text_too_long"], () => field(draft, schema, "title", "x".repeat(41))],
  [["too_few_items"], () => field(draft, schema, "items", ["one"])],
  [["too_few_items", "missing_required"], () => field(draft, schema, "items", [])],
  [["invalid_logo"], () => field(draft, schema, "logo", "a b")],
  [["missing_required"], () => cell(draft, schema, "rows", "row-2", "detail", "")],
  [["invalid_number"], () => dataRow(draft, schema, "data", "value-1", { label: "Q1", value: -1 })],
  [["missing_required"], () => tokenRow(draft, schema, "tokens", "token-1", { kind: "plain", value: " " })],
])("content beyond a limit is accepted as %j and doesn't freeze", (issueCodes, edit) => {
  expect(edit().validation).toEqual({ state: "blocked", issueCodes });
  // The edit runs a second time here, from the same untouched draft.
  expect(() => freezeClipCustomizationSpec(edit(), schema)).toThrow("Clip customization is blocked");
});

// The row with `fields: []` passes the schema lookup, as the schema does know title, and fails
// only at the draft's own field.
test.each([
  ["unknown field: nope", () => field(draft, schema, "nope", "")],
  ["field kind mismatch: title", () => field({ ...draft, fields: [] }, schema, "title", "")],
  ["items must be a text list", () => field(draft, schema, "items", "one")],
  ["rows must be updated by row and cell", () => field(draft, schema, "rows", [])],
  ["unknown object rows field: title", () => cell(draft, schema, "title", "row-1", "detail", "")],
  ["unknown cell: nope", () => cell(draft, schema, "rows", "row-1", "nope", "")],
  ["pictures.picture-1 has an invalid attachment ID", () => slot(draft, schema, "pictures", "picture-1", "a/b")],
  ["unknown slot: nope", () => slot(draft, schema, "pictures", "nope", null)],
  ["accent must use an allowed color", () => color(draft, schema, "accent", "#123456")],
  [
    "data.value-1 must contain a label and finite value",
    () => dataRow(draft, schema, "data", "value-1", { label: "", value: Number.NaN }),
  ],
  [
    "tokens.token-1 must use an allowed token kind",
    () => tokenRow(draft, schema, "tokens", "token-1", { kind: "nope", value: "x" }),
  ],
  [
    "draft template timing does not match the template schema",
    () => field({ ...draft, templateTiming: { fps: 24, durationInFrames: 1 } }, schema, "title", "x"),
  ],
])("a caller's mistake throws: %s", (message, edit) => {
  expect(edit).toThrow(new TypeError(message));
});

test("an edit leaves the old draft alone, and counts as a change until it is undone or reset", () => {
  const edited = slot(draft, schema, "pictures", "picture-2", "photo_1");
  expect(isClipCustomizationDraftModified(draft, schema)).toBe(false);
  expect(isClipCustomizationDraftModified(edited, schema)).toBe(true);
  // Putting null back equals the default slot, so the draft counts as unmodified although it was
  // edited twice.
  expect(isClipCustomizationDraftModified(slot(edited, schema, "pictures", "picture-2", null), schema)).toBe(false);
  expect(resetClipCustomizationDraft(edited, schema)).toEqual(draft);
});
