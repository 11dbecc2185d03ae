// The row under the composer: the selected preset, its undo, and the list of all presets.
import { html, nothing } from "lit-html";
import { styleMap } from "lit-html/directives/style-map.js";
import { icon } from "../../../controls/icon.ts";
import { entryTitle, type ThreadStarterCategory, type ThreadStarterPreset } from "../catalog/records.ts";
import { t } from "../texts.ts";
import type { Controls } from "./controls.ts";
import { availableBounds, inPixels, pickerPlacement } from "./placement.ts";

/**
 * What one draw needs. The row is the element being drawn into, and it is passed along because the
 * picker's place is measured from it.
 */
interface PickerRow {
  row: HTMLElement;
  categories: readonly ThreadStarterCategory[];
  isOpen: boolean;
  toggle(): void;
  /** Absent while there is nothing to undo. */
  undo?(): void;
}

/**
 * The picker's section stays in the document while closed, so the button's aria-controls has a
 * target, but its groups are built only while it is open.
 */
export function pickerRow({ row, categories, isOpen, toggle, undo }: PickerRow, controls: Controls) {
  // With no selection, or an id outside these categories, this is undefined and the status is
  // hidden.
  const selected = categories.flatMap(({ examples }) => examples).find(({ id }) => id === controls.selectedId);
  // The pressed state compares objects and not ids, so presetsOf has to pass on the same records
  // that the categories hold.
  const option = (preset: ThreadStarterPreset) =>
    html`<button
      type="button"
      class="button quiet small"
      aria-pressed=${preset === selected}
      ?disabled=${controls.disabled}
      @click=${controls.click(() => controls.choose(preset))}
    >${preset.title}</button>`;
  const group = (category: ThreadStarterCategory) =>
    html`<div role="group" aria-label=${entryTitle(category)}>
      <h3>${entryTitle(category)}</h3>
      ${controls.presetsOf(category).map(option)}
    </div>`;
  // Measured at each draw while open. With bounds from 8 to 408, a row starting at 40 gives a
  // width of 400px and a left of -32px, which brings the picker back to 8. The empty object takes
  // earlier styles off again.
  const placement = isOpen ? inPixels(pickerPlacement(row.getBoundingClientRect(), availableBounds(row))) : {};

  return html`<span class="thread-starter-selection" role="status" ?hidden=${!selected}>${icon("check")}${selected?.title}</span>
    <button type="button" class="button quiet small" ?hidden=${!undo} ?disabled=${controls.disabled} @click=${undo && controls.click(undo)}>
      ${icon("arrow-back-up")}${t("undo")}
    </button>
    <button
      type="button"
      class="button quiet small"
      aria-controls="thread-starter-picker"
      aria-expanded=${isOpen}
      ?disabled=${controls.disabled}
      @click=${controls.click(toggle)}
    >
      ${icon("layout-grid")}${t("picker")}
    </button>
    <section id="thread-starter-picker" aria-label=${t("picker")} ?hidden=${!isOpen} style=${styleMap(placement)}>
      ${isOpen ? categories.map(group) : nothing}
    </section>`;
}
