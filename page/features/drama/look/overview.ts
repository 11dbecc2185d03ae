import { html, nothing, type TemplateResult } from "lit-html";
import { type DramaAction, dramaAction } from "./action.ts";
import "./look.css";

export interface OverviewSection {
  title: string;
  /** "查看详情 ↗", or what its AI work does. */
  hint: unknown;
  hasFailed?: boolean;
  /** Made by `overviewRow`. */
  rows: unknown;
  note?: string;
}

/**
 * The content of `<article class="drama-section" tabindex="0">`; the storyboard's is also "wide", the last four are
 * "small". All lie in `<div class="drama-overview">`.
 */
export function overviewSection({ title, hint, hasFailed, rows, note = "" }: OverviewSection): TemplateResult {
  return html`<header><h3>${title}</h3><small data-state=${hasFailed ? "failed" : nothing}>${hint}</small></header>
    <div class="rows">${rows}</div>
    <p class="note">${note}</p>`;
}

export interface OverviewRow {
  title: unknown;
  /** `<figure><span class="drama-frame">…</span><figcaption>…</figcaption></figure>` */
  pictures?: unknown;
  text?: unknown;
  tags?: readonly unknown[];
  action?: unknown;
}

/** The content of `<div class="drama-entry-row">`, on the sheet and in the drawer. */
export function overviewRow({ title, pictures, text, tags = [], action }: OverviewRow): TemplateResult {
  return html`<b>${title}</b>
    ${pictures ? html`<div class="pictures">${pictures}</div>` : nothing}
    ${text ? html`<p>${text}</p>` : nothing}
    ${tags.length > 0 ? html`<div class="tags">${tags.map((tag) => html`<span>${tag}</span>`)}</div>` : nothing}
    ${action ?? nothing}`;
}

export interface Drawer {
  /** Small, above the title. */
  context?: unknown;
  title: unknown;
  close: Omit<DramaAction, "icon">;
  tools?: unknown;
  body: unknown;
  /** A `<p>` and buttons. */
  foot?: unknown;
}

/** The content of `<section class="drama-drawer">`, which lies in a "drama-drawer-layer" after its "scrim" button. */
export function drawer({ context, title, close, tools, body, foot }: Drawer): TemplateResult {
  return html`<header>
      <div>${context ? html`<small>${context}</small>` : nothing}<h2>${title}</h2></div>
      ${tools} ${dramaAction({ ...close, icon: "x", iconOnly: true })}
    </header>
    <div class="body">${body}</div>
    ${foot ? html`<footer class="drama-foot">${foot}</footer>` : nothing}`;
}
