import { html, nothing, type TemplateResult } from "lit-html";
import { icon } from "../../../controls/icon.ts";
import "./look.css";

export interface StudioPlace {
  /** The name of a Tabler glyph. */
  icon: string;
  title: string;
  text?: string;
  action?: { label: string; run(): void } | undefined;
}

/** What a stage, a list or a grid shows while it holds nothing: what belongs there, or why it isn't there. */
export function studioPlace({ icon: glyph, title, text, action }: StudioPlace): TemplateResult {
  return html`<div class="studio-place" role="status">
    <span class="sign">${icon(glyph)}</span>
    <p><b>${title}</b>${text ? html`<span>${text}</span>` : nothing}</p>
    ${action ? html`<button type="button" class="button" @click=${action.run}>${action.label}</button>` : nothing}
  </div>`;
}

/** While something is read; show it only after 400 ms, which the style sheet sees to. */
export const readingPlace = (text: string): TemplateResult =>
  html`<div class="studio-place reading" role="status"><span class="working"></span><p>${text}</p></div>`;
