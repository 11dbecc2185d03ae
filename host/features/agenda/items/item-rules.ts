// Rules that hold for an item in its file as well as in a patch.
import { type AgendaItem, isAgendaTimestamp, REMINDER_OFFSETS } from "../../../../shared/agenda/item.ts";
import { isOneOf, isText } from "../../../../shared/rules.ts";
import { offsetMinutes } from "../../../../shared/zoned-time.ts";

/**
 * Matches one part of an upper-cased rule. `BYHOUR=9` fits no alternative, so
 * `FREQ=DAILY;BYHOUR=9` isn't editable and the reader marks it read-only.
 */
const EDITABLE_RULE_PART = /^(?:FREQ=(?:DAILY|WEEKLY|MONTHLY|YEARLY)|(?:INTERVAL|BYDAY|COUNT|UNTIL)=.+)$/;

export const isReminderOffset = isOneOf(REMINDER_OFFSETS);

export const isOptionalText = (value: unknown): value is string | null => value === null || isText(value);

export const isOptionalTimestamp = (value: unknown): value is string | null =>
  value === null || isAgendaTimestamp(value);

export function isEditableRrule(rule: string): boolean {
  const parts = rule
    .trim()
    .toUpperCase()
    .replace(/^RRULE:/, "")
    .split(";");
  // A trailing semicolon leaves an empty part, which fails the pattern and makes the whole rule
  // count as not editable.
  return parts.some((part) => part.startsWith("FREQ=")) && parts.every((part) => EDITABLE_RULE_PART.test(part));
}

/** An end needs a start, and may not come before it. */
export function endFitsStart({
  scheduledStart,
  scheduledEnd,
}: Pick<AgendaItem, "scheduledStart" | "scheduledEnd">): boolean {
  // Compares instants, so the two may be written with different offsets, and an end equal to the
  // start passes.
  return !scheduledEnd || (scheduledStart !== null && Date.parse(scheduledStart) <= Date.parse(scheduledEnd));
}

export function writtenOffsetMinutes(timestamp: string): number {
  // `+08:00` gives 480 and `-03:30` gives -210. A timestamp ending in `Z` doesn't match and falls
  // back to 0.
  const [, sign, hours = 0, minutes = 0] = /([+-])(\d\d):(\d\d)$/.exec(timestamp) ?? [];
  return (sign === "-" ? -1 : 1) * (Number(hours) * 60 + Number(minutes));
}

export function hasZoneOffset(timestamp: string, zone: string): boolean {
  // The zone's offset is taken at the timestamp's own instant, because it may change in the course
  // of a year.
  return writtenOffsetMinutes(timestamp) === offsetMinutes(Date.parse(timestamp), zone);
}

export function areExcludedStarts(value: unknown, zone: string): value is string[] {
  // Duplicates are found by comparing the values as written, not as instants.
  if (!Array.isArray(value) || new Set(value).size !== value.length) return false;
  return value.every((start) => isAgendaTimestamp(start) && hasZoneOffset(start, zone));
}
