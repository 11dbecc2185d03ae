import { AGENDA_TIMEZONE, type AgendaItem, isDueAllDay } from "../../../../shared/agenda/item.ts";
import type { AgendaPatch } from "../../../../shared/agenda/mutations.ts";
import { DAY_MS, daysBetween, isoInZone } from "../../../../shared/zoned-time.ts";
import {
  agendaIsoToLocalInput,
  agendaLocalDateTimeToIso,
  dateInShanghai,
  nextHalfHourLocalDateTime,
} from "./local-times.ts";

export const TIME_FIELDS = ["scheduledStart", "dueAt"] as const;
export type TimeField = (typeof TIME_FIELDS)[number];

/** What the editor edits. A time is a local date-time text, or half of one while the user is choosing it. */
export interface AgendaEditorFields extends Record<TimeField, string | null> {
  title: string;
}

export function emptyAgendaEditorFields(date: string | null, now: string): AgendaEditorFields {
  const soon = date === dateInShanghai(now) ? nextHalfHourLocalDateTime(now) : null;
  return { title: "", scheduledStart: date && (soon ?? `${date}T09:00`), dueAt: null };
}

/** A deadline that is a day has no time in its field either. */
export const editorFieldsOf = (item: AgendaItem): AgendaEditorFields => ({
  title: item.title,
  scheduledStart: agendaIsoToLocalInput(item.scheduledStart),
  dueAt: item.dueAt && isDueAllDay(item) ? `${dateInShanghai(item.dueAt)}T` : agendaIsoToLocalInput(item.dueAt),
});

export const haveSameFields = (one: AgendaEditorFields, other: AgendaEditorFields): boolean =>
  (Object.keys(one) as (keyof AgendaEditorFields)[]).every((field) => one[field]?.trim() === other[field]?.trim());

/** The date of a deadline that is a day without a time. */
export const dueDayOf = (item: AgendaItem | null, { dueAt }: AgendaEditorFields): string | null =>
  (item && isDueAllDay(item) && /^(\d{4}-\d\d-\d\d)T$/.exec(dueAt ?? "")?.[1]) || null;

/** A time that the user left alone isn't sent, and so keeps its seconds and its offset. */
export function patchFromFields(fields: AgendaEditorFields, item: AgendaItem | null): AgendaPatch {
  const patch: AgendaPatch = { title: fields.title.trim() };
  const before = item && editorFieldsOf(item);
  for (const field of TIME_FIELDS) {
    if (fields[field] !== (before?.[field] ?? null)) patch[field] = agendaLocalDateTimeToIso(fields[field]);
  }
  const dueDay = dueDayOf(item, fields);
  if (patch.dueAt === null && item?.dueAt && dueDay) {
    const moved = daysBetween(dateInShanghai(item.dueAt), dueDay) * DAY_MS;
    patch.dueAt = isoInZone(Date.parse(item.dueAt) + moved, AGENDA_TIMEZONE);
    patch.isDueAllDay = true;
  }
  // The end has no field, and may not lie before the start: it moves along.
  if (patch.scheduledStart !== undefined && item?.scheduledStart && item.scheduledEnd) {
    const duration = Date.parse(item.scheduledEnd) - Date.parse(item.scheduledStart);
    patch.scheduledEnd = patch.scheduledStart && isoInZone(Date.parse(patch.scheduledStart) + duration, item.timezone);
  }
  return patch;
}
