// The editors of rows whose number the style fixes: texts, labelled numbers and pieces of code.
import { html, nothing } from "lit-html";
import { live } from "lit-html/directives/live.js";
import type { ClipFieldSchemaOf } from "../../../../../shared/video/clip-customization/schema.ts";
import type { ClipFieldOf } from "../../../../../shared/video/clip-customization/spec.ts";
import { selectControl } from "../../../../controls/choice.ts";
import { dataText, samplesOf } from "../../clip/samples/samples.ts";
import {
  updateClipCustomizationDataRow,
  updateClipCustomizationObjectRowCell,
  updateClipCustomizationTokenRow,
} from "../../clip/update-rows.ts";
import type { Workbench } from "../panel-state.ts";
import { editDraft } from "./actions.ts";
import { textInput } from "./text-input.ts";
import { schemaLabel, t, tokenKindLabel } from "./texts.ts";

/** Draws the rows that are at the same index, with the same id, in schema and draft. */
function alignedRows<Rules extends { rowId: string; label: string }, Row extends { rowId: string }>(
  rules: Rules[],
  rows: Row[],
  controls: (rules: Rules, row: Row, label: string) => unknown,
): unknown {
  // The rules decide the order and number of rows.
  return rules.map((rule, index) => {
    const row = rows[index];
    // A row that is missing, or has another id at this index, is not drawn, so that its value is
    // not edited under the limits of a different row.
    if (row?.rowId !== rule.rowId) return nothing;
    const label = schemaLabel(rule.label);
    return html`<div class="reelmark-row" data-marker=${rule.rowId}><span>${label}</span>${controls(rule, row, label)}</div>`;
  });
}

/**
 * Draws one text input for each cell. An edit names field, row and cell by id, so it does not
 * depend on the position at which the cell was drawn.
 */
export function objectRows(
  workbench: Workbench,
  schema: ClipFieldSchemaOf<"object_rows">,
  field: ClipFieldOf<"object_rows">,
): unknown {
  const { fieldId, rows } = schema;
  const samples = samplesOf(schema);
  return alignedRows(rows, field.value, ({ rowId, cells }, row, label) =>
    cells.map((cell, index) => {
      // Cells are matched like rows: same index and same id, or no input.
      const held = row.cells[index];
      if (held?.cellId !== cell.cellId) return nothing;
      return textInput(
        `${label} · ${schemaLabel(cell.label)}`,
        held.value,
        { ...cell, isSample: samples.has(held.value) },
        (text) =>
          editDraft(workbench, (draft, schema) =>
            updateClipCustomizationObjectRowCell(draft, schema, fieldId, rowId, cell.cellId, text),
          ),
      );
    }),
  );
}

/**
 * Each row has an editable name and number. Its colour comes from the schema and is only shown.
 */
export function dataRows(
  workbench: Workbench,
  schema: ClipFieldSchemaOf<"data_rows">,
  field: ClipFieldOf<"data_rows">,
): unknown {
  const { fieldId, rows } = schema;
  const samples = samplesOf(schema);
  return alignedRows(rows, field.value, ({ rowId, minValue, maxValue, color }, row, name) => {
    // The patch is laid over the row as it was drawn, so changing the label keeps the value, and
    // changing the value keeps the label.
    const change = (patch: Partial<typeof row>) =>
      editDraft(workbench, (draft, schema) =>
        updateClipCustomizationDataRow(draft, schema, fieldId, rowId, { ...row, ...patch }),
      );
    function changeValue(event: Event): void {
      const input = event.target as HTMLInputElement;
      // An emptied or unfinished number field gives NaN, which must not get into the draft. A
      // finite number is taken even outside the range: with limits 0 and 100, typing 101 is stored
      // and marked invalid below, so the user can go on typing.
      if (Number.isFinite(input.valueAsNumber)) {
        change({ value: input.valueAsNumber });
        return;
      }
      // Selected, so that the next digit replaces what the user has just tried to delete.
      input.valueAsNumber = row.value;
      input.select();
    }
    /** The field itself takes only the decimal mark of the browser's language, and makes 75 of "7,5". */
    function takeComma(event: InputEvent): void {
      // Deleting carries no data, and input without a comma takes its usual course.
      if (!event.data?.includes(",")) return;
      event.preventDefault();
      // Inserted as if typed, at the caret, so the input event follows and changeValue takes the
      // number over. The inserted text has a point where the comma was.
      document.execCommand("insertText", false, event.data.replace(",", "."));
    }
    // Both ends of the range are valid. The test is written as "not within", so that a value that
    // is no number also counts as invalid. As live compares with the field itself, a redraw does
    // not set a number that is already there, which could disturb the typing.
    return html`${textInput(t("nameOf", { name }), row.label, { required: true, maxCharacters: null, isSample: samples.has(dataText(row)) }, (label) => change({ label }))}
      <input
        type="number"
        class="input"
        step="any"
        min=${minValue}
        max=${maxValue}
        aria-label=${t("valueOf", { name })}
        aria-invalid=${!(row.value >= minValue && row.value <= maxValue)}
        .valueAsNumber=${live(row.value)}
        @beforeinput=${takeComma}
        @input=${changeValue}
      />
      <i class="reelmark-swatch" .style=${`--swatch: ${color}`}></i>`;
  });
}

/**
 * Each row has a kind, chosen from those its rule allows, and a text with its own limits.
 */
export function tokenRows(
  workbench: Workbench,
  schema: ClipFieldSchemaOf<"token_rows">,
  field: ClipFieldOf<"token_rows">,
): unknown {
  const { fieldId, rows } = schema;
  const samples = samplesOf(schema);
  return alignedRows(rows, field.value, ({ rowId, allowedKinds, maxCharacters, room }, row, name) => {
    // As with data rows, the patch covers only what was changed, so choosing another kind keeps
    // the text.
    const change = (patch: Partial<typeof row>) =>
      editDraft(workbench, (draft, schema) =>
        updateClipCustomizationTokenRow(draft, schema, fieldId, rowId, { ...row, ...patch }),
      );
    // An array is enough here, since lit renders its entries one after the other into the row.
    return [
      selectControl({
        label: t("kindOf", { name }),
        value: row.kind,
        options: allowedKinds.map((value) => ({ value, label: tokenKindLabel(value) })),
        choose: (kind) => change({ kind }),
      }),
      textInput(
        t("contentOf", { name }),
        row.value,
        { required: true, maxCharacters, room, isSample: samples.has(row.value) },
        (value) => change({ value }),
      ),
    ];
  });
}
