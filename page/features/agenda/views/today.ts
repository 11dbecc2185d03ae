/*
 * Renders today's view: a head that tells the next start and the totals, a notice about cards that
 * need attention, and the timeline or an empty state. `now` decides both what comes next and where
 * the timeline draws its line, so the two agree within one render.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { AgendaCard, AgendaSnapshot } from "../../../../shared/agenda/snapshot.ts";
import { statusBadge } from "../../../controls/content/badges.ts";
import { icon } from "../../../controls/icon.ts";
import { earliest, entryStart, isRouteGroup } from "../model/entries.ts";
import { dateHeading, timeLabel } from "./labels.ts";
import { addToDayButton, emptyView, viewHead } from "./rows.ts";
import { t } from "./texts.ts";
import { renderTimeline } from "./timeline.ts";

export function renderToday({ today }: AgendaSnapshot, now: string): TemplateResult {
  const { date, scheduled, needsAttention } = today;
  // Returning an empty array from `flatMap` drops entries without a start.
  const starts = scheduled.flatMap((entry) => entryStart(entry) ?? []);
  // Strictly later: with starts at 09:00, 13:00 and 15:30, at 13:00 just 15:30 is left.
  const next = earliest(starts.filter((start) => Date.parse(start) > Date.parse(now)));
  // Counts stops, not routes: routes of 3 and 2 stops make 5 places.
  const places = scheduled.filter(isRouteGroup).flatMap((route) => route.items).length;
  return html`${viewHead(
    t("today", { date: dateHeading(date) }),
    next ? t("nextAt", { time: timeLabel(next) }) : t("nothingNext"),
    [statusBadge(t("entries", { count: scheduled.length })), statusBadge(t("places", { count: places }))],
  )}
  ${attentionStrip(needsAttention)}
  ${
    scheduled.length > 0
      ? renderTimeline(today, now)
      : emptyView("sun", t("emptyToday"), t("emptyTodayHint"), addToDayButton(date))
  }`;
}

function attentionStrip(cards: AgendaCard[]): unknown {
  const [first] = cards;
  if (!first) return nothing;
  const conflictId = first.activeConflictId;
  // The notice counts all cards but names and opens the first alone. With a conflict the button
  // leads to resolving it; without one, `nothing` removes the conflict attribute altogether.
  return html`<div class="agenda-notice">
    ${icon("alarm")}<strong>${t("attentionCount", { count: cards.length })}</strong><span>${first.title}</span>
    <button type="button" class="button quiet small" data-agenda-action=${conflictId ? "conflict" : "edit"}
      data-agenda-id=${first.id} data-agenda-active-conflict-id=${conflictId ?? nothing}>${t("view")}</button>
  </div>`;
}
