/*
 * Brings a choice of calendars into one canonical list, so that equal choices compare as equal,
 * and refuses a choice that breaks the limits.
 */
import { z } from "zod";
import { nonEmptyText } from "../../../../shared/schemas.ts";
import { invalidInput } from "../errors.ts";

const MAX_CALENDARS = 50;

/**
 * Goes by code units, not by locale: "B" against "a" gives 0 - 1 = -1.
 */
export const byText = (one: string, other: string): number => Number(one > other) - Number(one < other);

export const selectionError = (diagnosticsId: string) => invalidInput("agenda.invalidCalendarSelection", diagnosticsId);

/** Calendar ids in canonical form: sorted, and each once. */
export const CalendarIds = z
  .array(nonEmptyText.max(1024))
  .max(MAX_CALENDARS)
  .refine((ids) => ids.every((id, index) => index === 0 || (ids[index - 1] ?? "") < id));

/**
 * Repeats go before the limit of 50 is applied. The default sort() orders strings as `<` does,
 * which the schema demands.
 */
export function canonicalSelection(calendarIds: readonly string[]): string[] {
  const selection = CalendarIds.safeParse([...new Set(calendarIds)].sort()).data;
  if (!selection) throw selectionError("calendar-selection");
  return selection;
}
