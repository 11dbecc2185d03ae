// The template's own texts: in the window's language, and as long as they stand in the user's clip.
import type {
  ClipCustomizationSchema,
  ClipFieldSchema,
} from "../../../../../shared/video/clip-customization/schema.ts";
import type { ClipCustomizationField } from "../../../../../shared/video/clip-customization/spec.ts";
import { createField } from "../default-values.ts";
import { sampleIn } from "./sample-words.ts";

const LANGUAGES = ["zh-CN", "en-US"] as const;
type Language = (typeof LANGUAGES)[number];

export const withSamplesIn = (language: Language, schema: ClipCustomizationSchema): ClipCustomizationSchema => ({
  ...schema,
  fields: schema.fields.map((field) => translated(field, language)),
});

function translated(field: ClipFieldSchema, language: Language): ClipFieldSchema {
  const word = (sample: string) => sampleIn(language, sample);
  switch (field.kind) {
    case "text":
      return { ...field, sampleValue: word(field.sampleValue) };
    case "text_list":
      return { ...field, sampleValue: field.sampleValue.map(word) };
    case "object_rows": {
      const cellIn = (cell: (typeof field.rows)[number]["cells"][number]) => ({
        ...cell,
        sampleValue: word(cell.sampleValue),
      });
      return { ...field, rows: field.rows.map((row) => ({ ...row, cells: row.cells.map(cellIn) })) };
    }
    case "data_rows":
      return { ...field, rows: field.rows.map((row) => ({ ...row, sampleLabel: word(row.sampleLabel) })) };
    case "token_rows":
      return { ...field, rows: field.rows.map((row) => ({ ...row, sampleValue: word(row.sampleValue) })) };
    default:
      return field;
  }
}

/** The texts that a field has before the user fills it, in either language: the window's may have changed meanwhile. */
export const samplesOf = (field: ClipFieldSchema): Set<string> =>
  new Set(LANGUAGES.flatMap((language) => textsOf(createField(translated(field, language)))));

/** The texts that a clip still has from its template. A number counts with its label. */
export function remainingSamples(fields: readonly ClipCustomizationField[], schema: ClipCustomizationSchema): string[] {
  return schema.fields.flatMap((rule, index) => {
    const field = fields[index];
    if (field?.fieldId !== rule.fieldId) return [];
    const samples = samplesOf(rule);
    return textsOf(field).filter((text) => samples.has(text));
  });
}

export const dataText = ({ label, value }: { label: string; value: number }): string => `${label} ${value}`;

function textsOf(field: ClipCustomizationField): string[] {
  switch (field.kind) {
    case "text":
      return [field.value];
    case "text_list":
      return field.value;
    case "object_rows":
      return field.value.flatMap(({ cells }) => cells.map(({ value }) => value));
    case "data_rows":
      return field.value.map(dataText);
    case "token_rows":
      return field.value.map(({ value }) => value);
    default:
      return [];
  }
}
