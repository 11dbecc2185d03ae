/*
 * Draws a search field whose text belongs to the caller: every edit is reported through change,
 * and the field shows whatever text the next drawing passes in.
 */
import { html, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { icon } from "../../controls/icon.ts";

export interface SearchBox {
  label: string;
  /**
   * When left out, the label is shown in its place.
   */
  placeholder?: string;
  text: string;
  /** While an input method composes a word, the list should wait for its end. */
  change(text: string, composing: boolean): void;
}

export function searchBox({ label, placeholder = label, text, change }: SearchBox): TemplateResult {
  // Both events end up here. While a word is being composed, input events report true. The closing
  // compositionend is not an InputEvent, so it reports false with the finished text, and a list
  // that waited can now filter.
  const take = (event: Event) =>
    change((event.target as HTMLInputElement).value, event instanceof InputEvent && event.isComposing);
  return html`<label class="search-box">
    ${icon("search")}
    <input
      type="search"
      class="input"
      aria-label=${label}
      placeholder=${placeholder}
      autocomplete="off"
      spellcheck="false"
      .value=${live(text)}
      @input=${take}
      @compositionend=${take}
    />
  </label>`;
}
