import { html, type TemplateResult } from "lit-html";

/** A glyph of the Tabler set that only decorates the text beside it. */
export const icon = (name: string): TemplateResult => html`<i class="ti ti-${name}" aria-hidden="true"></i>`;
