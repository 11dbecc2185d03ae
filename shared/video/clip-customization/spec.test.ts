/*
 * Runs the parser, the schema comparison, the render props and the attachment requirements on
 * small specs. `specOf` supplies the surrounding members and a fitting hash, and the field helpers
 * supply the fields, so that a case states little more than what it bends. The parser cases look
 * at messages and the comparison cases at issue codes, the latter against one schema with four
 * fields.
 */
import { expect, test } from "vitest";
import { projectClipCustomizationAttachmentRequirements } from "./attachment-requirements.ts";
import { parseClipCustomizationSpec } from "./parse-spec.ts";
import { projectClipCustomizationRenderProps } from "./render-props.ts";
import type { ClipCustomizationSchema } from "./schema.ts";
import { type ClipCustomizationSpec, computeClipCustomizationSpecHash } from "./spec.ts";
import { validateClipCustomizationSpecAgainstSchema } from "./validate-against-schema.ts";

const timing = { fps: 30, durationInFrames: 90 };

/**
 * Lets `changes` win over the defaults and hashes the result last, so a spec that was bent on
 * purpose still has a matching hash and fails for the reason under test. The hash mismatch case
 * therefore changes `styleKey` after this call.
 */
function specOf(fields: object[], changes: object = {}): ClipCustomizationSpec {
  const validation = { state: "valid", issueCodes: [] };
  const members = { schemaVersion: 3, styleKey: "demo", templateTiming: timing, fields, validation, ...changes };
  const spec = members as unknown as ClipCustomizationSpec;
  return { ...spec, specHash: computeClipCustomizationSpecHash(spec) };
}

const title = (value: string) => ({ fieldId: "title", kind: "text", value });
const logo = (attachmentId: string | null) => ({ fieldId: "logo", kind: "logo", attachmentId });
const slots = (attachmentId: string | null, slotId = "one") => ({
  fieldId: "slots",
  kind: "media_slots",
  value: [{ slotId, attachmentId }],
});
const data = (label: string, value: number) => ({
  fieldId: "data",
  kind: "data_rows",
  value: [{ rowId: "a", label, value }],
});

/**
 * The cast lets the schema leave out members such as `label` and `support`, which the validation
 * doesn't read. The slot has no `required`, so a null attachment passes there.
 */
const schema = {
  schemaVersion: 3,
  timing,
  fields: [
    { fieldId: "title", kind: "text", required: true, maxCharacters: 4 },
    { fieldId: "logo", kind: "logo", required: false, role: "logo" },
    { fieldId: "slots", kind: "media_slots", required: false, slots: [{ slotId: "one", attachmentRole: "image" }] },
    { fieldId: "data", kind: "data_rows", required: true, rows: [{ rowId: "a", minValue: 0, maxValue: 10 }] },
  ],
} as ClipCustomizationSchema;

// An error instance makes vitest compare the whole message, while the plain strings further down
// need only occur in it.
test.each<[unknown, string]>([
  [[], "ClipCustomizationSpec must be an object"],
  [specOf([], { extra: 1 }), "ClipCustomizationSpec has unexpected field: extra"],
  [specOf([], { templateTiming: { fps: 0, durationInFrames: 1 } }), "templateTiming.fps is invalid"],
  [specOf([slots(null)], { schemaVersion: 2 }), "fields[0].kind requires schemaVersion 3"],
  [specOf([{ ...logo(null), value: null }]), "fields[0] has invalid value shape"],
  [specOf([{ fieldId: "c", kind: "color", value: "#ff00aa" }]), "fields[0].value must be a canonical color"],
  [specOf([title("a"), data("x", Number.NaN)]), "fields[1].value[0].value must be finite"],
  [specOf([title("a"), title("b")]), "duplicate fieldId: title"],
  [specOf([logo("../secret.png")]), "fields[0].attachmentId must be an attachment identifier"],
  [{ ...specOf([title("a")]), styleKey: "other" }, "specHash does not match the spec"],
])("the parser refuses spec %# with its message", (value, message) => {
  expect(() => parseClipCustomizationSpec(value)).toThrow(new TypeError(message));
});

// In the second row "12345" exceeds 4 characters, the dot spoils "a.b", the blank label belongs to
// a required field and 11 is above 10. In the third, several entries are out of place, yet the
// code comes once. In the last, `title` has the wrong kind but counts as present, so
// `missing_required` is due to `data`.
test.each<[object[], string[]]>([
  [[title(""), logo(null), slots(null), data("x", 10)], []],
  [
    [title("12345"), logo("a.b"), slots(null), data(" ", 11)],
    ["text_too_long", "invalid_logo", "missing_required", "invalid_number"],
  ],
  [[logo(null), title("a"), slots(null, "two"), data("x", 0)], ["fixed_shape_mismatch"]],
  [[{ ...logo(null), fieldId: "title" }], ["field_kind_mismatch", "missing_required"]],
])("validation %# lists each issue once, in the order found", (fields, issueCodes) => {
  expect(validateClipCustomizationSpecAgainstSchema(specOf(fields), schema).issueCodes).toEqual(issueCodes);
});

test("render props have one text, in whatever order the spec's members came", () => {
  const spec = specOf([{ value: "Hi", kind: "text", fieldId: "title" }]);
  expect(JSON.stringify(projectClipCustomizationRenderProps(spec))).toBe(
    `{"clipCustomization":{"styleKey":"demo","specHash":"${spec.specHash}","fields":[{"fieldId":"title","kind":"text","value":"Hi"}]}}`,
  );
  // The state says valid while a code is listed, and that contradiction alone must stop the
  // rendering.
  const flawed = specOf([], { validation: { state: "valid", issueCodes: ["invalid_logo"] } });
  expect(() => projectClipCustomizationRenderProps(flawed)).toThrow("must be valid before rendering");
});

test("each picture is required in one role", () => {
  const requirementsWith = (pictureId: string) =>
    projectClipCustomizationAttachmentRequirements(
      specOf([title("a"), logo("p"), slots(pictureId), data("x", 1)]),
      schema,
    );
  expect(requirementsWith("q")).toEqual([
    { attachmentId: "p", role: "logo" },
    { attachmentId: "q", role: "image" },
  ]);
  // Here "p" is the logo and also fills the slot, whose role is "image".
  expect(() => requirementsWith("p")).toThrow("cannot satisfy multiple media roles");
});
