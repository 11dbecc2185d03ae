/*
 * Draws a small icon button whose label serves as both its accessible name and its tooltip.
 */
import { html, type TemplateResult } from "lit-html";
import { icon } from "../../controls/icon.ts";

export function iconButton(glyph: string, label: string, run: () => unknown, disabled = false): TemplateResult {
  return html`<button type="button" class="icon-button small" aria-label=${label} data-tooltip=${label} ?disabled=${disabled} @click=${() => run()}>
    ${icon(glyph)}
  </button>`;
}
