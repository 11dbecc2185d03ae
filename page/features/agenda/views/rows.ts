// The pieces that the rows of every view are made of.
import { html, nothing, type TemplateResult } from "lit-html";
import type { AgendaCard } from "../../../../shared/agenda/snapshot.ts";
import { icon } from "../../../controls/icon.ts";
import { type SourceKey, sourceLabel } from "../model/entries.ts";
import { t } from "./texts.ts";

/**
 * The `Record` type demands a glyph for every `SourceKey`, so a new source does not compile until
 * it has one here.
 */
const sourceIcons: Record<SourceKey, string> = {
  local: "device-laptop",
  "feishu-task": "list-check",
  "feishu-calendar": "calendar-event",
  "wecom-calendar": "calendar-user",
  route: "route",
  "wecom-todo": "checklist",
};

/**
 * The icon stands without visible text, so the name of the source goes into both the label and the
 * tooltip.
 */
export const sourceIcon = (source: SourceKey): TemplateResult =>
  html`<span class="agenda-lead agenda-source-icon" data-source=${source} role="img" aria-label=${sourceLabel(source)}
    data-tooltip=${sourceLabel(source)}>${icon(sourceIcons[source])}</span>`;

/**
 * A dot has no name of its own: whoever uses it must give the source in words nearby or in the
 * label of the enclosing control.
 */
export const sourceDot = (source: SourceKey): TemplateResult =>
  html`<span class="agenda-dot" data-source=${source}></span>`;

export const renderTimelineSource = (source: SourceKey): TemplateResult =>
  html`<span class="agenda-source">${sourceDot(source)}${sourceLabel(source)}</span>`;

export const isDone = (card: AgendaCard): boolean => card.agendaStatus === "completed";

/**
 * The space between the spans keeps title and detail apart where the row's text is read as one
 * string.
 */
export const rowText = (title: string, detail: string): TemplateResult =>
  html`<span class="agenda-row-title">${title}</span> <span class="agenda-row-detail">${detail}</span>`;

export const editButton = (card: AgendaCard, detail: string): TemplateResult =>
  html`<button type="button" class="agenda-row-main" data-agenda-action="edit" data-agenda-id=${card.id}>${rowText(card.title, detail)}</button>`;

/**
 * One template value serves all rows, as a lit template is a description that can be rendered in
 * many places. It is no button, so it offers no action.
 */
export const doneMark = html`<span class="agenda-lead agenda-check" data-checked>${icon("check")}</span>`;

/**
 * A completed card gets the plain mark, so `complete` cannot be asked for again from its row.
 */
export function checkButton(card: AgendaCard): TemplateResult {
  if (isDone(card)) return doneMark;
  return html`<button type="button" class="agenda-lead agenda-check" data-agenda-action="complete" data-agenda-id=${card.id}
    aria-label="${t("complete")} ${card.title}">${icon("check")}</button>`;
}

/** Outside the backlog, only a local item is completed from its row. */
export const localCheckButton = (card: AgendaCard): TemplateResult =>
  card.source === "local" ? checkButton(card) : sourceIcon("feishu-task");

/**
 * `action` is both the name sent to the handler and the key of the label, so widening the union
 * calls for a text under the same key.
 */
export const rowAction = (card: AgendaCard, action: "edit" | "archive", glyph: string): TemplateResult =>
  html`<button type="button" class="icon-button small agenda-row-action" data-agenda-action=${action} data-agenda-id=${card.id}
    aria-label="${t(action)} ${card.title}" data-tooltip=${t(action)}>${icon(glyph)}</button>`;

/**
 * The button carries the id of the conflict, not that of the card, and vanishes when there is no
 * conflict.
 */
export function conflictButton({ activeConflictId, title }: AgendaCard): unknown {
  if (!activeConflictId) return nothing;
  return html`<button type="button" class="icon-button small agenda-warning" data-agenda-action="conflict"
    data-agenda-active-conflict-id=${activeConflictId} aria-label="${t("resolve")} ${title}" data-tooltip=${t("resolve")}>${icon("git-compare")}</button>`;
}

/**
 * The entry is identified by kind and projection id together; `data-agenda-id` is not set, as
 * these entries are not cards.
 */
export const wecomDraftButton = (
  kind: "todo" | "calendar",
  entry: { projectionId: string; title: string },
): TemplateResult =>
  html`<button type="button" class="icon-button small" data-agenda-action="wecom-draft" data-wecom-kind=${kind}
    data-wecom-projection-id=${entry.projectionId} aria-label="${t("inChat")} ${entry.title}" data-tooltip=${t("inChat")}>${icon("message-circle")}</button>`;

/**
 * The label is the sole wording of the mark, so it must say what the warning is about.
 */
export const warningMark = (glyph: string, label: string): TemplateResult =>
  html`<span class="agenda-warning agenda-mark" role="img" aria-label=${label} data-tooltip=${label}>${icon(glyph)}</span>`;

/**
 * `count` is the caller's total and may exceed the rows below: a collapsed backlog group of 8 says
 * 8 above 5 rows.
 */
export const groupHead = (title: string, count: number, extra: unknown = nothing): TemplateResult =>
  html`<header class="agenda-group-head"><h3>${title}</h3><span data-agenda-backlog-count>${t("items", { count })}</span>${extra}</header>`;

export const viewHead = (title: string, line: string, tools: unknown): TemplateResult =>
  html`<header class="agenda-view-head"><div><h3>${title}</h3><p>${line}</p></div>${tools}</header>`;

/**
 * A missing or empty `text` leaves out the paragraph, and without `action` nothing follows it.
 */
export const emptyView = (glyph: string, heading: string, text?: string, action: unknown = nothing): TemplateResult =>
  html`<div class="empty agenda-empty">${icon(glyph)}<h3>${heading}</h3>${text ? html`<p>${text}</p>` : nothing}${action}</div>`;

/**
 * The date travels with the button, so the new entry can be meant for a day other than today.
 */
export const addToDayButton = (date: string): TemplateResult =>
  html`<button type="button" class="button primary" data-agenda-action="week-add-schedule" data-agenda-date=${date}>${icon("plus")}${t("addToDay")}</button>`;
