// The pieces from which every section of the settings is put together.
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";

/**
 * The actions default to nothing, so a section without buttons of its own still gets the same
 * header.
 */
export function sectionHead(title: string, lead: string, actions: unknown = nothing): TemplateResult {
  return html`<header class="section-head">
    <h3>${title}</h3>
    <div class="controls">${actions}</div>
    <p class="hint">${lead}</p>
  </header>`;
}

/** What it is and one line of explanation on the left, its controls at the right edge. */
export function settingRow(label: string, hint: unknown, controls: unknown): TemplateResult {
  return html`<div class="setting">
    <div>${label}<div class="hint">${hint}</div></div>
    <div class="controls">${controls}</div>
  </div>`;
}

export interface TextSetting {
  label: string;
  value: string;
  hint?: string;
  placeholder?: string;
  type?: "text" | "url" | "password";
  /**
   * Runs on each input event, so at every keystroke and not when the field is left.
   */
  change(value: string): void;
}

export function textRow({ label, value, hint, placeholder, type = "text", change }: TextSetting): TemplateResult {
  // live() compares with what the input really holds, not with the value last drawn. If the user
  // types "ab" and the caller keeps "a", a plain binding would see "a" twice and leave "ab"
  // standing.
  const field = html`<input
    class="input"
    type=${type}
    aria-label=${label}
    placeholder=${placeholder ?? nothing}
    autocomplete="off"
    spellcheck="false"
    .value=${live(value)}
    @input=${(event: Event) => change((event.target as HTMLInputElement).value)}
  />`;
  return settingRow(label, hint, field);
}

export interface ButtonOptions {
  id?: string;
  look?: "primary" | "quiet";
  icon?: string;
  disabled?: boolean;
  busy?: boolean;
}

export function button(label: string, run: () => unknown, options: ButtonOptions = {}): TemplateResult {
  // An explicit undefined takes the default too, so a caller may pass look: undefined for a plain
  // button.
  const { id, look = "", icon, disabled = false, busy = false } = options;
  // Busy disables the button as well, so a running action isn't started twice. The arrow keeps the
  // click event from reaching run as an argument.
  return html`<button
    id=${id ?? nothing}
    type="button"
    class="button ${look}"
    aria-busy=${busy}
    ?disabled=${disabled || busy}
    @click=${() => run()}
  >
    ${icon && !busy ? html`<i class=${icon} aria-hidden="true"></i>` : nothing}${label}
  </button>`;
}

export function iconButton(
  label: string,
  icon: string,
  run: () => unknown,
  options: ButtonOptions = {},
): TemplateResult {
  // The icon is hidden from assistive technology, so the label serves as the accessible name and
  // as the tooltip.
  return html`<button
    id=${options.id ?? nothing}
    type="button"
    class="icon-button"
    aria-label=${label}
    data-tooltip=${label}
    aria-busy=${options.busy ?? false}
    ?disabled=${options.disabled}
    @click=${() => run()}
  >
    <i class=${icon} aria-hidden="true"></i>
  </button>`;
}

/** The end of a form: what its last action came to, and its buttons. */
export function formFoot(result: string, buttons: unknown): TemplateResult {
  // The status paragraph is drawn even for an empty result: screen readers announce changes inside
  // a live region that is already there.
  return html`<div class="form-foot">
    <p role="status">${result}</p>
    ${buttons}
  </div>`;
}
