import { html, type TemplateResult } from "lit-html";
import {
  buildFieldSalesWorkbenchDisplayState,
  buildFieldSalesWorkbenchSummary,
} from "./customers/workbench-summary.ts";
import type { FieldSales } from "./field-sales.ts";
import { t } from "./texts.ts";

/** How far the user is, in one line above every tab. */
export function summaryStrip({ data, tab }: FieldSales): TemplateResult {
  const summary = data && buildFieldSalesWorkbenchSummary(data);
  const state = data === undefined ? t("preparing") : buildFieldSalesWorkbenchDisplayState(data ?? undefined).message;
  const notes = { "first-use": "firstUseNote", ready: "readyNote" } as const;
  const note = summary ? notes[summary.state] : data === null ? "failedNote" : "localNote";
  const count = (field: "accounts" | "located" | "plans") =>
    html`<li><strong>${summary?.[field] ?? (data === null ? "—" : 0)}</strong> ${t(field)}</li>`;
  return html`<p class="field-context">${t(`${tab}Context`)}</p>
    <div class="field-summary" data-state=${data === null ? "error" : (summary?.state ?? "unread")}>
      <p role="status" title=${t(note)}><strong>${state}</strong><span>${t(note)}</span></p>
      <ul>${count("accounts")}${count("located")}${count("plans")}</ul>
    </div>`;
}
