// The editors of texts, lists, pictures and colours.
import { html, nothing } from "lit-html";
import { live } from "lit-html/directives/live.js";
import type { PictureRole } from "../../../../../shared/video/attachment-roles.ts";
import type { ClipFieldSchema, ClipFieldSchemaOf } from "../../../../../shared/video/clip-customization/schema.ts";
import type { ClipCustomizationField } from "../../../../../shared/video/clip-customization/spec.ts";
import { charactersWithRoom, isTooLong } from "../../../../../shared/video/clip-customization/text-room.ts";
import { icon } from "../../../../controls/icon.ts";
import { samplesOf } from "../../clip/samples/samples.ts";
import { updateClipCustomizationColor, updateClipCustomizationField } from "../../clip/update-field.ts";
import { updateClipCustomizationMediaSlot } from "../../clip/update-rows.ts";
import type { Workbench } from "../panel-state.ts";
import { iconButton, smallButton } from "../small-button.ts";
import { type DraftEdit, editDraft, pickPicture, requestAssist } from "./actions.ts";
import { dataRows, objectRows, tokenRows } from "./row-editors.ts";
import { textInput } from "./text-input.ts";
import { schemaLabel, t } from "./texts.ts";

/**
 * The keys also serve as the type of mediaKind in pictureRow, so a new kind of picture needs an
 * icon here.
 */
const mediaIcons = { screenshot: "device-desktop", logo: "hexagon", image: "photo" };

/**
 * Draws one field with its heading. A draft field whose id differs from the rule at the same index
 * is left out, so that its value is not edited under the wrong rules.
 */
export function customizationFieldMarkup(
  workbench: Workbench,
  schema: ClipFieldSchema,
  field: ClipCustomizationField | undefined,
): unknown {
  if (field?.fieldId !== schema.fieldId) return nothing;
  // Twelve characters with room for 40 read "12 / 40". Where no limit is known, the empty array
  // vanishes in flat() and only "12" is left.
  const counter =
    schema.kind === "text" && field.kind === "text"
      ? html`<small>${[field.value.length, charactersWithRoom(field.value, schema) ?? []].flat().join(" / ")}</small>`
      : nothing;
  return html`<div class="reelmark-field" role="group" aria-label=${schemaLabel(schema.label)} data-marker=${schema.fieldId}>
    <h4>${schemaLabel(schema.label)} ${counter}</h4>
    ${editor(workbench, schema, field)}
  </div>`;
}

/**
 * Chooses the editor by kind. Schema and field are both tested, which narrows both types and lets
 * a pair that does not match fall through to nothing.
 */
function editor(workbench: Workbench, schema: ClipFieldSchema, field: ClipCustomizationField): unknown {
  const { fieldId } = schema;
  if (schema.kind === "text" && field.kind === "text")
    return textInput(
      schemaLabel(schema.label),
      field.value,
      { ...schema, isSample: samplesOf(schema).has(field.value) },
      (text) => setTexts(workbench, fieldId, text),
    );
  if (schema.kind === "text_list" && field.kind === "text_list") return listEditor(workbench, schema, field.value);
  if (schema.kind === "color" && field.kind === "color") return swatches(workbench, schema, field.value);
  if (schema.kind === "object_rows" && field.kind === "object_rows") return objectRows(workbench, schema, field);
  if (schema.kind === "data_rows" && field.kind === "data_rows") return dataRows(workbench, schema, field);
  if (schema.kind === "token_rows" && field.kind === "token_rows") return tokenRows(workbench, schema, field);
  // A logo field is drawn like a slot that has the id of the field. It names no attachment role,
  // which makes pickPicture turn to the logo picker.
  if (schema.kind === "logo" && field.kind === "logo")
    return pictureRow(
      workbench,
      { slotId: fieldId, label: schema.label, mediaKind: "logo" },
      field.attachmentId,
      (id) => (draft, whole) => updateClipCustomizationField(draft, whole, fieldId, id),
    );
  if (schema.kind === "media_slots" && field.kind === "media_slots")
    return schema.slots.map((slot, index) => {
      // Slots are matched by index and then by id, like the fields themselves.
      const held = field.value[index];
      if (held?.slotId !== slot.slotId) return nothing;
      return pictureRow(
        workbench,
        slot,
        held.attachmentId,
        (id) => (draft, whole) => updateClipCustomizationMediaSlot(draft, whole, fieldId, slot.slotId, id),
      );
    });
  return nothing;
}

/**
 * A suggestion was made for the texts as they were, so any change of text drops it, and with it an
 * answer still on its way. This holds for text fields too, not only for the list that asked.
 */
function setTexts(workbench: Workbench, fieldId: string, value: string | string[]): void {
  workbench.state.customizationAssist = undefined;
  editDraft(workbench, (draft, schema) => updateClipCustomizationField(draft, schema, fieldId, value));
}

/**
 * Draws one input for each item, then the buttons to add and to shorten, and below them the error
 * or the suggestion for this list.
 */
function listEditor(workbench: Workbench, schema: ClipFieldSchemaOf<"text_list">, items: string[]): unknown {
  const { state, callbacks } = workbench;
  const { fieldId, minItems, maxItems, maxCharacters, room } = schema;
  const samples = samplesOf(schema);
  // The state holds a single assist record, so a list shows it only if it was the one that asked.
  const assist = state.customizationAssist?.fieldId === fieldId ? state.customizationAssist : undefined;
  // A record with neither values nor an error is still waiting for its answer.
  const isAsking = assist !== undefined && !assist.values && !assist.error;
  const tooLong = items.filter((item) => isTooLong(item, schema));
  // Shortening is offered for too many items as well as for items that are too long. With a limit
  // of three, four short items are enough.
  const needsShortening = items.length > (maxItems ?? Infinity) || tooLong.length > 0;
  // Worked out from the items that are too long, then both shown to the user and sent along as the
  // character limit of the request.
  const limit = charactersWithRoom(tooLong, schema);
  // The focus request has to be in place first, since setTexts draws at once and the focus is set
  // at the end of that drawing.
  function reshape(next: string[], index: number): void {
    state.pendingCustomizationFocus = { fieldId, index };
    setTexts(workbench, fieldId, next);
  }
  const row = (item: string, index: number) => {
    const label = `${schemaLabel(schema.label)} ${index + 1}`;
    // Focus goes to the item before the removed one: removing index 2 focuses index 1, removing
    // index 0 stays at 0. toSpliced gives a new array and leaves the one in the draft as it was.
    const remove = () => reshape(items.toSpliced(index, 1), Math.max(0, index - 1));
    // The button for removing is missing once the list is down to its minimum, and a list without
    // a minimum can be emptied.
    return html`<div class="reelmark-row">
      ${textInput(label, item, { required: false, maxCharacters, room, isSample: samples.has(item) }, (text) => setTexts(workbench, fieldId, items.with(index, text)))}
      ${items.length > (minItems ?? 0) ? iconButton("x", t("remove", { name: label }), remove) : nothing}
    </div>`;
  };
  // Dropping a suggestion passes the present items through reshape unchanged. This clears the
  // assist record and puts the focus back into the first item.
  const suggestion = (values: string[]) =>
    html`<div class="reelmark-suggestion" role="status">
      <ol>${values.map((value) => html`<li>${value}</li>`)}</ol>
      ${smallButton(t("useSuggestion"), () => reshape(values, 0))}
      ${smallButton(t("dropSuggestion"), () => reshape(items, 0))}
    </div>`;
  // A new item starts empty and gets the focus: with three items it takes index 3, which is the
  // present length. The button is missing once the maximum is reached.
  return html`${items.map(row)}
    <div class="reelmark-row">
      ${items.length < (maxItems ?? Infinity) ? smallButton(t("addItem"), () => reshape([...items, ""], items.length)) : nothing}
      ${
        needsShortening && callbacks.requestCustomizationAssist
          ? smallButton(
              t(isAsking ? "shortening" : "shorten"),
              () => requestAssist(workbench, { ...schema, maxCharacters: limit }, items),
              isAsking,
            )
          : nothing
      }
      ${tooLong.length > 0 && limit ? html`<small>${t("itemLimit", { count: limit })}</small>` : nothing}
    </div>
    ${assist?.error ? html`<p class="reelmark-problem" role="status">${assist.error}</p>` : nothing}
    ${assist?.values ? suggestion(assist.values) : nothing}`;
}

/**
 * The radio inputs share a name made from the field id, so that each colour field forms its own
 * group. A click changes checked without lit's knowledge, so live compares with the element itself
 * and not with the value rendered last.
 */
function swatches(
  workbench: Workbench,
  { fieldId, allowedValues }: ClipFieldSchemaOf<"color">,
  chosen: string,
): unknown {
  return html`<div class="reelmark-row">
    ${allowedValues.map(
      (color) =>
        html`<input
          type="radio"
          class="reelmark-swatch"
          name="reelmark-${fieldId}"
          aria-label=${color}
          .style=${`--swatch: ${color}`}
          .checked=${live(color === chosen)}
          @change=${() => editDraft(workbench, (draft, schema) => updateClipCustomizationColor(draft, schema, fieldId, color))}
        />`,
    )}
  </div>`;
}

/**
 * The callback place turns an attachment id into a draft edit, and null empties the slot. The row
 * can thus serve logo fields and media slots, which are updated in different ways.
 */
function pictureRow(
  workbench: Workbench,
  slot: { slotId: string; label: string; mediaKind: keyof typeof mediaIcons; attachmentRole?: PictureRole },
  attachmentId: string | null,
  place: (attachmentId: string | null) => DraftEdit,
): unknown {
  const label = schemaLabel(slot.label);
  // The draft holds only the id, the name comes from the envelope. An empty slot, or an id the
  // envelope does not list, reads as the picture of the template.
  const held = workbench.state.contextEnvelope?.attachments.find((one) => one.attachmentId === attachmentId);
  return html`<div class="reelmark-row" role="group" aria-label=${label} data-marker=${slot.slotId}>
    ${icon(mediaIcons[slot.mediaKind])}
    <span>${label}</span>
    <small>${held?.displayName ?? t("templatePicture")}</small>
    ${attachmentId ? iconButton("x", t("remove", { name: label }), () => editDraft(workbench, place(null))) : nothing}
    ${smallButton(t("replace"), () => pickPicture(workbench, place, slot.attachmentRole))}
  </div>`;
}
