// The editor's times are "YYYY-MM-DDTHH:MM" on the agenda's clock, whatever zone the machine is in.
import { AGENDA_TIMEZONE } from "../../../../shared/agenda/item.ts";
import { instantOfLocalTime, isoInZone, localDate, MINUTE_MS } from "../../../../shared/zoned-time.ts";

const HALF_HOUR_MS = 30 * MINUTE_MS;

const localInputAt = (instant: number) =>
  Number.isFinite(instant) ? isoInZone(instant, AGENDA_TIMEZONE).slice(0, 16) : null;

export const agendaIsoToLocalInput = (value: string | null | undefined): string | null =>
  localInputAt(Date.parse(value ?? ""));

export function agendaLocalDateTimeToIso(text: string | null | undefined): string | null {
  const [date = "", time = ""] = text?.split("T") ?? [];
  const instant = instantOfLocalTime(date, time, AGENDA_TIMEZONE);
  return instant === null ? null : isoInZone(instant, AGENDA_TIMEZONE);
}

export const dateInShanghai = (instant: string): string => localDate(Date.parse(instant), AGENDA_TIMEZONE);

/** The first full or half hour after the current minute. */
export const nextHalfHourLocalDateTime = (now: string): string | null =>
  localInputAt((Math.floor(Date.parse(now) / HALF_HOUR_MS) + 1) * HALF_HOUR_MS);
