/*
 * Selects the open WeCom to-dos for a view and renders them as a read-only group. `wecomTasksOf`
 * is the one place that decides which to-dos belong where; the backlog calls it too, to know
 * whether it is empty, so the list and that check cannot drift apart.
 */
import { html, nothing } from "lit-html";
import type { AgendaSnapshot } from "../../../../shared/agenda/snapshot.ts";
import type { AgendaReadonlyTask } from "../../../../shared/agenda/source-state.ts";
import { localDate } from "../../../../shared/zoned-time.ts";
import { statusBadge } from "../../../controls/content/badges.ts";
import { growingRows } from "../../../controls/content/growing-rows.ts";
import { type AgendaView, type BacklogFilter, shouldShowAgendaBacklogRow } from "../model/backlog-filter.ts";
import { sourceLabel } from "../model/entries.ts";
import { dateLabel, detailLine, dueLabel } from "./labels.ts";
import { groupHead, rowText, sourceIcon, wecomDraftButton } from "./rows.ts";
import { t } from "./texts.ts";

/**
 * A plain due date is taken as it is; an instant becomes the day it falls on in the given
 * timezone. For example, 17:00 UTC is already the next day at UTC+8. With neither, the result is
 * falsy.
 */
const taskDate = ({ dueDate, dueAt }: AgendaReadonlyTask, timezone: string) =>
  dueDate ?? (dueAt && localDate(Date.parse(dueAt), timezone));

/** The open to-dos that belong to a view. Only the backlog is filtered. */
export function wecomTasksOf(snapshot: AgendaSnapshot, view: AgendaView, filter: BacklogFilter): AgendaReadonlyTask[] {
  function taskMatchesView(task: AgendaReadonlyTask): boolean {
    const date = taskDate(task, snapshot.timezone);
    // Today also takes to-dos that are overdue or have no date. Comparing strings works as long as
    // both are year-month-day with leading zeros.
    if (view === "today") return !date || date <= snapshot.today.date;
    // A to-do without a date equals no day and so stays out of the week.
    if (view === "week") return snapshot.week.days.some((day) => day.date === date);
    // The name of the source is part of the searched text, so typing it finds these to-dos as
    // well.
    return shouldShowAgendaBacklogRow(filter, `${task.title} ${sourceLabel("wecom-todo")}`, "wecom-todo");
  }
  // A snapshot without `readonlyTasks` gives an empty list.
  return snapshot.readonlyTasks?.filter((task) => !task.completed && taskMatchesView(task)) ?? [];
}

export function renderWecomReadonlyTasks(snapshot: AgendaSnapshot, view: AgendaView, filter: BacklogFilter): unknown {
  const tasks = wecomTasksOf(snapshot, view, filter);
  if (tasks.length === 0) return nothing;
  const row = (task: AgendaReadonlyTask) =>
    html`<li class="agenda-row">
      ${sourceIcon("wecom-todo")}
      <div class="agenda-row-main">${rowText(task.title, taskDetail(task, snapshot.timezone))}</div>
      ${wecomDraftButton("todo", task)}
    </li>`;
  return html`<section class="agenda-group" aria-label=${sourceLabel("wecom-todo")}>
    ${groupHead(sourceLabel("wecom-todo"), tasks.length, statusBadge(t("readOnly")))}
    <ul class="agenda-rows">${growingRows(tasks, (task) => task.projectionId, row)}</ul>
  </section>`;
}

function taskDetail({ dueDate, dueAt, cacheState }: AgendaReadonlyTask, timezone: string): string {
  // A due date is shown without a time; an instant is shown with one, in the same timezone that
  // assigned it to a view.
  const time = dueDate ? dateLabel(dueDate) : dueAt && dueLabel(dueAt, timezone);
  return detailLine(time ? t("due", { time }) : t("noDeadline"), cacheState === "stale" && t("stale"));
}
