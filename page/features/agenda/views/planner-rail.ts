/*
 * Draws the rail beside the agenda from today's part of the snapshot: cards that need attention,
 * then unscheduled ones, then the closeout button. Without a snapshot it renders as if both lists
 * were empty, so the frame and the button are there from the start.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { AgendaCard, AgendaSnapshot } from "../../../../shared/agenda/snapshot.ts";
import { statusBadge } from "../../../controls/content/badges.ts";
import { growingRows } from "../../../controls/content/growing-rows.ts";
import { icon } from "../../../controls/icon.ts";
import { detailLine, dueLabel, syncLabel, whenLabel } from "./labels.ts";
import {
  conflictButton,
  editButton,
  groupHead,
  isDone,
  localCheckButton,
  rowAction,
  viewHead,
  warningMark,
} from "./rows.ts";
import { t } from "./texts.ts";

export function renderPlannerRail(snapshot: AgendaSnapshot | null): TemplateResult {
  const overdue = snapshot?.today.needsAttention ?? [];
  const overdueIds = new Set(overdue.map((card) => card.id));
  // A card can be in both lists and is then kept under attention alone. With A and B needing
  // attention and B and C unscheduled, the second section shows C and the count is 3, not 4.
  const unscheduled = snapshot?.today.unscheduled.filter((card) => !overdueIds.has(card.id)) ?? [];
  const count = overdue.length + unscheduled.length;
  return html`<aside class="agenda-rail" aria-label=${t("planner")}>
    ${viewHead(t("planner"), t(count > 0 ? "plannerHint" : "plannerClear"), statusBadge(t("plannerCount", { count })))}
    <div class="agenda-rail-body">
      ${section(t("attention"), overdue, warningMark("alarm", t("overdue")))}${section(t("unscheduled"), unscheduled, nothing)}
    </div>
    <footer><button type="button" class="button" data-agenda-action="closeout">${icon("moon")}${t("closeout")}</button></footer>
  </aside>`;
}

/**
 * An empty list yields no heading either. The same `mark` is handed to every card of the section.
 */
function section(title: string, cards: AgendaCard[], mark: unknown): unknown {
  if (cards.length === 0) return nothing;
  return html`<section class="agenda-group" aria-label=${title}>
    ${groupHead(title, cards.length)}
    <ul class="agenda-rows">${growingRows(
      cards,
      (card) => card.id,
      (card) => renderCard(card, mark),
    )}</ul>
  </section>`;
}

/** The rail is narrow: the section says that a card is unscheduled, and its leading mark where it comes from. */
function renderCard(card: AgendaCard, mark: unknown): TemplateResult {
  // A planned start wins and hides the deadline. `whenLabel` is reached with no start but a
  // deadline, so it returns the due text; with neither, `detailLine` drops the empty value.
  const time = card.scheduledStart ? dueLabel(card.scheduledStart) : card.dueAt && whenLabel(card);
  const detail = detailLine(time, syncLabel(card));
  // Both the tick and the archive button are limited to local cards.
  return html`<li class="agenda-row" data-agenda-item=${card.id} ?data-done=${isDone(card)}>
    ${localCheckButton(card)}${editButton(card, detail)}
    ${conflictButton(card)}${card.source === "local" ? rowAction(card, "archive", "archive") : nothing}${mark}
  </li>`;
}
