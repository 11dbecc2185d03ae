import { AGENDA_TIMEZONE } from "../../../../shared/agenda/item.ts";
import type { AgendaCard, AgendaScheduledEntry } from "../../../../shared/agenda/snapshot.ts";
import { isoInZone, localDate } from "../../../../shared/zoned-time.ts";
import { currentLanguage } from "../../../texts/texts.ts";
import { entryStart, isProjection } from "../model/entries.ts";
import { t } from "./texts.ts";

/** Making a formatter costs far more than using it, and every row needs one. */
function dateFormat(options: Intl.DateTimeFormatOptions): (date: string) => string {
  const formats: Record<string, Intl.DateTimeFormat> = {};
  return (date) => {
    const language = currentLanguage();
    formats[language] ??= new Intl.DateTimeFormat(language, { ...options, timeZone: "UTC" });
    return formats[language].format(Date.parse(date));
  };
}

export const dateLabel = dateFormat({ month: "short", day: "numeric" });
export const weekdayLabel = dateFormat({ weekday: "short" });
export const shortDateLabel = (date: string): string => String(Number(date.slice(8)));
export const dateHeading = dateFormat({ month: "short", day: "numeric", weekday: "short" });

export const timeLabel = (instant: string, timezone = AGENDA_TIMEZONE): string =>
  isoInZone(Date.parse(instant), timezone).slice(11, 16);

export const dueLabel = (instant: string, timezone = AGENDA_TIMEZONE): string =>
  `${dateLabel(localDate(Date.parse(instant), timezone))} ${timeLabel(instant, timezone)}`;

/** An end on another day than the start is shown with its date. */
export function untilLabel(start: string | null, end: string): string {
  const dayOf = (instant: string) => localDate(Date.parse(instant), AGENDA_TIMEZONE);
  return t("until", { time: start && dayOf(start) === dayOf(end) ? timeLabel(end) : dueLabel(end) });
}

/** On the given day, which may not be the entry's first. */
export function startLabel(entry: AgendaScheduledEntry, date: string): string {
  const start = entryStart(entry);
  if (!start) return t(isProjection(entry) ? "allDay" : "noTime");
  return localDate(Date.parse(start), AGENDA_TIMEZONE) < date ? t("ongoing") : timeLabel(start);
}

/** A deadline may be a day without a time. */
export const deadlineLabel = (dueAt: string, isDueAllDay = false): string =>
  isDueAllDay ? dateLabel(localDate(Date.parse(dueAt), AGENDA_TIMEZONE)) : dueLabel(dueAt);

export const cardDueLabel = ({ dueAt, isDueAllDay }: AgendaCard): string =>
  dueAt ? t("due", { time: deadlineLabel(dueAt, isDueAllDay) }) : "";

/** When a card is planned and due, with the dates, for lists that span several days. */
export function whenLabel(card: AgendaCard): string {
  const parts = detailLine(card.scheduledStart && dueLabel(card.scheduledStart), cardDueLabel(card));
  return parts || t("unscheduled");
}

export const syncLabel = ({ syncState }: AgendaCard): string =>
  syncState === "local_only" || syncState === "synced" ? "" : t(syncState);

export const detailLine = (...parts: (string | null | false)[]): string => parts.filter(Boolean).join(" · ");

export const listOf = (names: Iterable<string>): string => [...names].join(t("listSeparator"));
