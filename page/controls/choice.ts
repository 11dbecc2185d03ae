import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";

export interface SegmentedChoice<Value extends string> {
  /** For assistive technology. */
  label: string;
  value: Value;
  options: readonly { value: Value; label: string }[];
  choose(value: Value): void;
}

/** A few options side by side, one of them chosen. */
export function segmentedChoice<Value extends string>(choice: SegmentedChoice<Value>): TemplateResult {
  return html`<div class="segments" role="radiogroup" aria-label=${choice.label}>
    ${choice.options.map(
      ({ value, label }) =>
        html`<label>
          <input
            type="radio"
            name=${choice.label}
            value=${value}
            .checked=${live(value === choice.value)}
            @change=${() => choice.choose(value)}
          />${label}
        </label>`,
    )}
  </div>`;
}

/** Shows what is stored: a change that isn't kept is taken back by the next drawing. */
export function switchControl(
  label: string,
  on: boolean,
  change: (on: boolean) => void,
  disabled = false,
): TemplateResult {
  return html`<input
    type="checkbox"
    role="switch"
    class="switch"
    aria-label=${label}
    .checked=${live(on)}
    ?disabled=${disabled}
    @change=${(event: Event) => change((event.target as HTMLInputElement).checked)}
  />`;
}

export interface SelectOption {
  value: string;
  label: string;
}

export interface SelectChoice {
  id?: string;
  /** For assistive technology. */
  label: string;
  value: string | undefined;
  options: readonly (SelectOption | { label: string; options: readonly SelectOption[] })[];
  disabled?: boolean;
  choose(value: string): void;
}

/** One of many options. Drawing it again touches no option that stays, so an open list stays open. */
export function selectControl(choice: SelectChoice): TemplateResult {
  const option = ({ value, label }: SelectOption) =>
    html`<option value=${value} .selected=${live(value === choice.value)}>${label}</option>`;
  return html`<select
    id=${choice.id ?? nothing}
    class="input"
    aria-label=${choice.label}
    ?disabled=${choice.disabled}
    @change=${(event: Event) => choice.choose((event.target as HTMLSelectElement).value)}
  >
    ${choice.options.map((entry) =>
      "options" in entry ? html`<optgroup label=${entry.label}>${entry.options.map(option)}</optgroup>` : option(entry),
    )}
  </select>`;
}
