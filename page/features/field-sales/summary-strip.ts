/*
 * Renders the line above the tabs: the tab's context, a status with its note, and three counts.
 * All of it follows from data, which is undefined until it is read, null when reading failed, and
 * otherwise the customers and plans.
 */
import { html, type TemplateResult } from "lit-html";
import {
  buildFieldSalesWorkbenchDisplayState,
  buildFieldSalesWorkbenchSummary,
} from "./customers/workbench-summary.ts";
import type { FieldSales } from "./field-sales.ts";
import { t } from "./texts.ts";

const FIELD_SALES_VIEW_CONTEXT = {
  plan: "planContext",
  roster: "rosterContext",
  map: "mapContext",
  settings: "settingsContext",
} as const;

/** How far the user is, in one line above every tab. */
export function renderWorkbenchSummary({ data, tab }: FieldSales): TemplateResult {
  const summary = data && buildFieldSalesWorkbenchSummary(data);
  // The unread case is settled first, so undefined in this call can only stand for a failed read.
  const state = data === undefined ? t("preparing") : buildFieldSalesWorkbenchDisplayState(data ?? undefined).message;
  const notes = { "first-use": "firstUseNote", ready: "readyNote" } as const;
  const note = summary ? notes[summary.state] : data === null ? "failedNote" : "localNote";
  const count = (field: "accounts" | "located" | "plans", one: "oneAccount" | "located" | "onePlan") => {
    // A failed read shows a dash, since 0 would claim that there are no customers; unread data
    // shows 0. Exactly 1 takes the singular text.
    const number = summary?.[field] ?? (data === null ? "—" : 0);
    return html`<li><strong>${number}</strong> ${t(number === 1 ? one : field)}</li>`;
  };
  return html`<p class="field-context">${t(FIELD_SALES_VIEW_CONTEXT[tab])}</p>
    <div class="field-summary" data-state=${data === null ? "error" : (summary?.state ?? "unread")}>
      <p role="status" title=${t(note)}><strong>${state}</strong><span>${t(note)}</span></p>
      <ul>${count("accounts", "oneAccount")}${count("located", "located")}${count("plans", "onePlan")}</ul>
    </div>`;
}
