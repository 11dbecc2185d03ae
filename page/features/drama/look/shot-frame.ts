import { html, nothing, type TemplateResult } from "lit-html";
import { icon } from "../../../controls/icon.ts";
import "./look.css";

export interface ShotFrame {
  /** The picture or film, once it has been read. */
  media?: unknown;
  icon?: string;
  /** Below the icon while there is no picture. */
  empty?: string | undefined;
  /** "01 · 5s" */
  slate?: unknown;
  /** A small word on the picture: "参考画面". */
  caption?: unknown;
  busy?: boolean | undefined;
}

/** A shot's picture with its number on it, as on a storyboard. The element around it has the class "drama-frame". */
export function shotFrame({ media, icon: glyph = "movie", empty, slate, caption, busy }: ShotFrame): TemplateResult {
  return html`${media ?? html`<span class="blank">${icon(glyph)}${empty ? html`<small>${empty}</small>` : nothing}</span>`}
  ${busy ? html`<span class="drama-shimmer" aria-hidden="true"></span>` : nothing}
  ${slate ? html`<span class="slate">${slate}</span>` : nothing}
  ${caption ? html`<small class="caption">${caption}</small>` : nothing}`;
}

export type ShotTone = "neutral" | "progress" | "success" | "warning" | "danger";

/** The state of a shot or task in a word, with its dot. */
export const shotState = (label: unknown, tone: ShotTone): TemplateResult =>
  html`<span class="work-state" data-tone=${tone}>${label}</span>`;

export interface ShotCard extends ShotFrame {
  /** "镜头 1" */
  title: string;
  text: unknown;
  /** Made by `shotState`. */
  state?: unknown;
  /** Small pictures of what the shot refers to, and a word about them. */
  references?: unknown;
  referenceNote?: string;
  actions?: unknown;
}

/** One shot of a quick film, in `<article class="drama-shot">`. They lie in `<div class="drama-shots" style="--ratio: …">`. */
export function shotCard(card: ShotCard): TemplateResult {
  return html`<div class="drama-frame ${card.busy ? "is-busy" : ""}">${shotFrame(card)}</div>
    <div class="copy">
      <header><h3>${card.title}</h3>${card.state}${card.actions}</header>
      <p>${card.text}</p>
    </div>
    ${
      card.references || card.referenceNote
        ? html`<footer>${card.references}<small>${card.referenceNote}</small></footer>`
        : nothing
    }`;
}

export interface FilmCard {
  media?: unknown;
  icon?: string;
  title: string;
  detail?: string;
}

/** A film or draft that can be opened, in `<button class="drama-film">`. They lie in a "drama-films" grid. */
export function filmCard({ media, icon: glyph = "movie", title, detail }: FilmCard): TemplateResult {
  return html`<span class="drama-frame">${shotFrame({ media, icon: glyph })}</span>
    <b>${title}</b>${detail ? html`<small>${detail}</small>` : nothing}`;
}
