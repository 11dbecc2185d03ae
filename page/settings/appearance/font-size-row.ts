/*
 * Draws one font size row: a number field between a minus and a plus button. It keeps no state;
 * the size comes in with each render and leaves through two callbacks, `preview` while the user
 * types and `commit` once a value is settled.
 */
import { html, type TemplateResult } from "lit-html";
import { codeFontSizeRange, uiFontSizeRange } from "../../../shared/preferences/desktop-preferences.ts";
import { iconButton, settingRow } from "../surface/layout.ts";
import { t } from "./texts.ts";

const ranges = { ui: uiFontSizeRange, code: codeFontSizeRange };

export interface FontSizeSetting {
  kind: keyof typeof ranges;
  size: number;
  disabled: boolean;
  preview(size: number): void;
  commit(size: number): void;
}

/**
 * Rounds first, then bounds. With 11 to 16, a value of 20 gives 16 and 5 gives 11. An emptied
 * field reads as NaN and gives the fallback, which is returned without being bounded.
 */
export function clampAppearanceFontSize(value: number, least: number, most: number, fallback: number): number {
  return Number.isFinite(value) ? Math.min(most, Math.max(least, Math.round(value))) : fallback;
}

export function fontSizeRow({ kind, size, disabled, preview, commit }: FontSizeSetting): TemplateResult {
  const { least, most, normal } = ranges[kind];
  const clamped = ({ valueAsNumber }: HTMLInputElement) => clampAppearanceFontSize(valueAsNumber, least, most, normal);

  // The "1" on the way to "12" is no size yet: the field is corrected only when the edit ends.
  function handleInput(event: Event): void {
    const field = event.target as HTMLInputElement;
    // NaN fails this comparison, so an emptied field previews nothing. A number above the range
    // passes and previews the upper bound, though the field still reads as typed.
    if (field.valueAsNumber >= least) preview(clamped(field));
  }

  function handleChange(event: Event): void {
    const field = event.target as HTMLInputElement;
    // Written to the field directly, since a render may not do it: with the size at 16, typing 20
    // commits 16 again, and lit-html leaves a `.value` alone that equals the last one it set.
    field.valueAsNumber = clamped(field);
    commit(field.valueAsNumber);
  }

  // The buttons commit without clamping. They are disabled at the bounds instead, so a size within
  // the range can't be stepped out of it.
  return settingRow(
    t(`size.${kind}`),
    t("size.note", ranges[kind]),
    html`<div class="stepper">
      ${iconButton(t(`${kind}-decrement`), "ti ti-minus", () => commit(size - 1), { disabled: disabled || size <= least })}
      <input
        type="number"
        class="input"
        aria-label=${t(`size.${kind}`)}
        min=${least}
        max=${most}
        .value=${String(size)}
        ?disabled=${disabled}
        @input=${handleInput}
        @change=${handleChange}
      />
      <span class="hint">px</span>
      ${iconButton(t(`${kind}-increment`), "ti ti-plus", () => commit(size + 1), { disabled: disabled || size >= most })}
    </div>`,
  );
}
