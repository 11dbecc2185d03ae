// The two shapes of the agenda's modals: a sheet at the right edge, and a question in the middle.
import { html, nothing, type TemplateResult } from "lit-html";
import { wrapTabKey } from "../../../controls/floating/modal.ts";
import { icon } from "../../../controls/icon.ts";
import type { AgendaAction } from "../frame/action-names.ts";

/** What every modal shows of the panel, which is inert behind it. */
export interface PanelStatus {
  loading: boolean;
  error: string | null;
}

interface ButtonOptions {
  look?: "primary" | "danger" | "quiet";
  disabled?: boolean;
  /** Gets the focus when the modal opens. */
  isFirst?: boolean;
}

export const actionButton = (action: AgendaAction, label: string, options: ButtonOptions = {}): TemplateResult =>
  html`<button type="button" class="button ${options.look ?? ""}" data-agenda-action=${action}
    ?disabled=${options.disabled} ?data-first-focus=${options.isFirst}>${label}</button>`;

export const iconButton = (action: AgendaAction, glyph: string, label: string, disabled = false): TemplateResult =>
  html`<button type="button" class="icon-button small" data-agenda-action=${action} aria-label=${label}
    data-tooltip=${label} ?disabled=${disabled}>${icon(glyph)}</button>`;

const errorLine = ({ error }: PanelStatus) =>
  error ? html`<p class="agenda-sheet-error" role="alert">${error}</p>` : nothing;

interface Sheet {
  title: string;
  subtitle: string;
  tools: unknown;
  body: unknown;
  footer?: unknown;
  isWide?: boolean;
}

export function sideSheet(
  { title, subtitle, tools, body, footer, isWide }: Sheet,
  status: PanelStatus,
): TemplateResult {
  return html`<section class="agenda-sheet" role="dialog" aria-modal="true" aria-labelledby="agenda-modal-title"
    tabindex="-1" ?data-wide=${isWide} @keydown=${wrapTabKey}>
    <header><div><h2 id="agenda-modal-title">${title}</h2><p role="status">${subtitle}</p></div>${tools}</header>
    <div class="agenda-sheet-body">${body}</div>
    ${errorLine(status)}${footer ? html`<footer>${footer}</footer>` : nothing}
  </section>`;
}

interface Question {
  role?: "dialog";
  title: string;
  text: string;
  /** The title of the item concerned. */
  subject?: string;
  buttons: unknown;
}

export function question({ role, title, text, subject, buttons }: Question, status: PanelStatus): TemplateResult {
  return html`<section class="dialog agenda-question" role=${role ?? "alertdialog"} aria-modal="true"
    aria-labelledby="agenda-modal-title" aria-describedby="agenda-modal-text" tabindex="-1" @keydown=${wrapTabKey}>
    <h2 id="agenda-modal-title">${title}</h2>
    <p id="agenda-modal-text">${text}</p>
    ${subject ? html`<strong>${subject}</strong>` : nothing}${errorLine(status)}
    <div class="actions">${buttons}</div>
  </section>`;
}

/** A row of a sheet's list: a mark, a title with a line under it, and a state at the end. */
export const factRow = (mark: unknown, title: string, line: string, end: unknown = nothing): TemplateResult =>
  html`<div class="agenda-fact">${mark}<div><strong>${title}</strong><p>${line}</p></div>${end}</div>`;
