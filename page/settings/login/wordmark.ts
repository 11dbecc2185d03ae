import { html, type TemplateResult } from "lit-html";
import { brandMark } from "../../shell/places/brand-mark.ts";

/** The product's mark and name in one line; its size follows the text around it. */
export function wordmark(): TemplateResult {
  return html`<span class="wordmark">${brandMark()}<span>Corvanta</span></span>`;
}
