import { html, nothing, type TemplateResult } from "lit-html";
import { icon } from "../../../controls/icon.ts";
import "./look.css";

export interface ReferenceTile {
  name: string;
  /** The picture or film; absent until it has been read. */
  media?: unknown;
  /** The role of the reference: a select, or a word. */
  role?: unknown;
  remove?: { label: string; disabled?: boolean; run(): void };
}

/** One reference of a task. Such tiles and one `addTile` lie in a "reference-row". */
export function referenceTile({ name, media, role, remove }: ReferenceTile): TemplateResult {
  return html`<figure class="reference-tile" data-tooltip=${name}>
    <div class="picture">${media ?? icon("photo")}</div>
    ${role === undefined ? nothing : html`<figcaption>${role}</figcaption>`}
    ${
      remove
        ? html`<button
            type="button"
            class="remove"
            aria-label=${remove.label}
            ?disabled=${remove.disabled}
            @click=${remove.run}
          >
            ${icon("x")}
          </button>`
        : nothing
    }
  </figure>`;
}

export interface AddTile {
  label: string;
  hint?: string;
  icon?: string;
  disabled?: boolean;
  pick(event: Event): void;
}

/** Where a reference can be added. Alone in its row it is wide and shows its hint. */
export function addTile({ label, hint, icon: glyph = "photo-plus", disabled, pick }: AddTile): TemplateResult {
  return html`<button type="button" class="add-tile" ?disabled=${disabled} @click=${pick}>
    ${icon(glyph)}<span>${label}</span>${hint ? html`<small>${hint}</small>` : nothing}
  </button>`;
}

export interface Inspiration {
  title: string;
  /** The recommended models. */
  detail?: string;
  media?: unknown;
  /** Made by `iconAction`. */
  actions: unknown;
}

/** The case of the library that a task came from. */
export function inspirationStrip({ title, detail, media, actions }: Inspiration): TemplateResult {
  return html`<div class="inspiration">
    <div class="picture">${media ?? icon("bulb")}</div>
    <p><b>${title}</b>${detail ? html`<small>${detail}</small>` : nothing}</p>
    ${actions}
  </div>`;
}
