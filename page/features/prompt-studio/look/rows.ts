import { html, nothing, type TemplateResult } from "lit-html";
import { icon } from "../../../controls/icon.ts";
import "./look.css";

export type WorkTone = "neutral" | "progress" | "success" | "warning" | "danger";

export interface WorkRow {
  /** A thumbnail; else `icon` is shown in its place. */
  media?: unknown;
  icon: string;
  title: unknown;
  /** Thread, time, size …, joined by " · ". */
  detail: unknown;
  state: string;
  tone: WorkTone;
  /** Made by `iconAction`; shown on hover and focus. */
  actions?: unknown;
  /** Makes the whole row a button. */
  open?: { label?: string; disabled?: boolean; run(event: Event): void };
}

/** A past or running generation in one row: of a history, and of the task centre. They lie in a "work-rows" list. */
export function workRow(row: WorkRow): TemplateResult {
  const told = html`<span class="picture">${row.media ?? icon(row.icon)}</span>
    <span class="text"><b>${row.title}</b><small>${row.detail}</small></span>
    <span class="work-state" data-tone=${row.tone}>${row.state}</span>`;
  const { open } = row;
  return html`<div class="work-row">
    ${
      open
        ? html`<button
            type="button"
            class="list-row open"
            aria-label=${open.label ?? nothing}
            ?disabled=${open.disabled}
            @click=${open.run}
          >
            ${told}
          </button>`
        : html`<div class="open">${told}</div>`
    }
    ${row.actions ? html`<div class="row-actions">${row.actions}</div>` : nothing}
  </div>`;
}

/** Terms and their values, one a line: the details of an order, of a case. */
export function factRows(rows: readonly (readonly [term: string, value: unknown])[]): TemplateResult {
  return html`<dl class="fact-rows">
    ${rows.map(([term, value]) => html`<div><dt>${term}</dt><dd>${value}</dd></div>`)}
  </dl>`;
}

export interface BalanceChip {
  label: string;
  state: "loading" | "ready" | "unavailable";
  tooltip?: string;
  run?(event: Event): void;
}

/** What is left to spend, in the panel's head; nothing without a label. */
export function balanceChip({ label, state, tooltip, run }: BalanceChip): TemplateResult | typeof nothing {
  if (!label) return nothing;
  const content = html`${icon("coin")}<span>${label}</span>`;
  return run
    ? html`<button type="button" class="balance-chip" data-state=${state} data-tooltip=${tooltip ?? nothing} @click=${run}>
        ${content}
      </button>`
    : html`<span class="balance-chip" role="status" data-state=${state} data-tooltip=${tooltip ?? nothing}>${content}</span>`;
}
