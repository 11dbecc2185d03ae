/*
 * Builds the small text and icon buttons, whose action is called without the click event.
 */
import { html, type TemplateResult } from "lit-html";
import { icon } from "../../../controls/icon.ts";

export const smallButton = (label: string, run: () => unknown, disabled = false): TemplateResult =>
  html`<button type="button" class="button small" data-once ?disabled=${disabled} @click=${() => run()}>${label}</button>`;

/**
 * The label is what assistive technology reads. The tooltip repeats it unless a shorter title is
 * given.
 */
export const iconButton = (glyph: string, label: string, run: () => unknown, title = label): TemplateResult =>
  html`<button type="button" class="icon-button small" data-once aria-label=${label} data-tooltip=${title} @click=${() => run()}>
    ${icon(glyph)}
  </button>`;
