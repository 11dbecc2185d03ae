// What the repository view and the editor view are built from.
import { html, nothing, type TemplateResult } from "lit-html";
import { statusWord, t } from "./texts.ts";

/**
 * Picks the styling of a badge: `badge` writes it into `data-tone`, so a new tone needs a style
 * for that attribute value as well.
 */
export type Tone = "plain" | "done" | "failed" | "pending" | "running";

export interface Badge {
  text: string;
  tone: Tone;
}

export interface Row {
  title: string;
  detail?: string;
  badge?: Badge;
  /** Makes the row a button. */
  choose?(): unknown;
}

const tones: Readonly<Record<string, Tone>> = {
  completed: "done",
  approved: "done",
  passed: "done",
  done: "done",
  failed: "failed",
  rejected: "failed",
  timeout: "failed",
  pending: "pending",
  awaiting_approval: "pending",
  paused: "pending",
  changed: "pending",
  running: "running",
  active: "running",
  primary: "running",
};

/**
 * A status without an entry in `tones` gets `otherwise`: "rejected" gives "failed", "queued" gives
 * "plain", and "queued" with "pending" as second argument gives "pending".
 */
export const toneOf = (status: string, otherwise: Tone = "plain"): Tone => tones[status] ?? otherwise;

/**
 * The tone is looked up by the raw status, not by its displayed word, so the wording can change
 * without touching the colour.
 */
export const statusBadge = (status: string): Badge => ({ text: statusWord(status), tone: toneOf(status) });

export const badge = ({ text, tone }: Badge) => html`<span class="inspector-badge" data-tone=${tone}>${text}</span>`;

export const rowContent = (row: Row) =>
  html`<span class="inspector-row-head"><span>${row.title}</span>${row.badge ? badge(row.badge) : nothing}</span>
    ${row.detail ? html`<small>${row.detail}</small>` : nothing}`;

/**
 * `choose` is itself the click listener, so what it returns is ignored. The row classes sit on the
 * button when there is one, otherwise on the `li`.
 */
export const listRow = (row: Row) =>
  row.choose
    ? html`<li><button type="button" class="list-row inspector-row" @click=${row.choose}>${rowContent(row)}</button></li>`
    : html`<li class="list-row inspector-row">${rowContent(row)}</li>`;

export const emptyList = (text: string) => html`<p class="inspector-note">${text}</p>`;

/**
 * Zero rows give a note paragraph in place of an empty `ul`.
 */
export function simpleList(rows: readonly Row[], emptyText = ""): TemplateResult {
  return rows.length === 0 ? emptyList(emptyText) : html`<ul class="inspector-list">${rows.map(listRow)}</ul>`;
}

export const section = (title: string, content: unknown, tools: unknown = nothing) =>
  html`<section class="inspector-section" aria-label=${title}>
    <header><h3>${title}</h3>${tools}</header>
    ${content}
  </section>`;

interface ViewHead {
  icon: string;
  eyebrow: string;
  title: string;
  chip: string;
  summary: string;
  actions?: unknown;
}

/**
 * `icon` is the part of the class name after "ti-": "folder" becomes "ti ti-folder". Without
 * `actions`, lit-html draws nothing in their place. The workbench button has no listener here and
 * names its target in `data-view-jump`.
 */
export const viewHead = ({ icon, eyebrow, title, chip, summary, actions }: ViewHead) =>
  html`<header class="inspector-head">
    <div>
      <p class="inspector-eyebrow">${eyebrow}</p>
      <h2><i class="ti ti-${icon}" aria-hidden="true"></i><span>${title}</span>${badge({ text: chip, tone: "plain" })}</h2>
      <p class="inspector-note">${summary}</p>
    </div>
    ${actions}
    <button type="button" class="button" data-view-jump="workbench">${t("openWorkbench")}</button>
  </header>`;
