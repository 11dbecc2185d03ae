import { html, nothing, type TemplateResult } from "lit-html";
import { icon } from "../../../controls/icon.ts";
import "./look.css";

export interface PictureCard {
  media: unknown;
  /** What the picture opens. The attributes of the caller go onto `openButton` afterwards. */
  openLabel: string;
  open(event: Event): void;
  /** A small sign over the picture: a film's play cue. */
  cue?: string;
  /** Made by `cardAction`; shown on hover and focus, a pressed one always. */
  actions?: unknown;
  kicker?: unknown;
  title: unknown;
  foot?: unknown;
}

/** What a case of the library and a character have in common: the picture, and a quiet band of text below it. */
export function pictureCard(card: PictureCard): TemplateResult {
  return html`<div class="card-media">
      <button type="button" class="card-open" aria-label=${card.openLabel} @click=${card.open}>${card.media}</button>
      ${card.cue ? html`<span class="cue">${icon(card.cue)}</span>` : nothing}
      <div class="card-actions">${card.actions}</div>
    </div>
    <div class="card-copy">
      ${card.kicker ? html`<small>${card.kicker}</small>` : nothing}
      <div class="title">${card.title}</div>
      ${card.foot ? html`<footer>${card.foot}</footer>` : nothing}
    </div>`;
}
