import { html, type TemplateResult } from "lit-html";

const outline =
  "M60 23 45.5 13.6A25 25 0 1 0 51 49.5L40.3 41.6A12 12 0 1 1 41.8 24.6ZM35.5 13.6a2.6 2.6 0 1 1 0 5.2a2.6 2.6 0 1 1 0-5.2Z";

/** The product's mark in the colour of the text around it. */
export function brandMark(): TemplateResult {
  return html`<svg class="brand-mark" viewBox="4 4 60 60" aria-hidden="true">
    <path fill="currentColor" fill-rule="evenodd" d=${outline} />
  </svg>`;
}
