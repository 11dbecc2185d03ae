/*
 * Reads the account's calendar list page by page and reduces it to the entries the agenda can
 * offer for selection. Each page is parsed into entries, which are gathered by calendar id, and
 * the sorted list is returned once the service reports no further page. A list that contradicts
 * itself or doesn't end is refused as a whole, so callers don't get a partial one.
 */
import { z } from "zod";
import { isNonBlank } from "../../../../shared/rules.ts";
import { nonEmptyText } from "../../../../shared/schemas.ts";
import type { LarkCliCommandRunner } from "../client/runner.ts";
import { schemaError } from "../errors.ts";
import { CALENDAR_TIMEOUT_MS } from "./adapter.ts";
import { byText } from "./selection.ts";

const PAGE_SIZE = 100;
const MAX_PAGES = 20;
const TYPES = ["primary", "shared", "resource"] as const;
const ROLES = ["reader", "writer", "owner"] as const;

export interface CalendarListEntry {
  calendarId: string;
  label: string;
  type: (typeof TYPES)[number];
  role: (typeof ROLES)[number];
  primary: boolean;
  writable: boolean;
}

/**
 * The fields typed as unknown can't fail the check, so an odd name doesn't cost the user the
 * calendar. An unlisted type or role does leave it out.
 */
const Calendar = z.object({
  calendar_id: nonEmptyText,
  summary: z.unknown().optional(),
  summary_alias: z.unknown().optional(),
  type: z.enum(TYPES),
  role: z.enum(ROLES),
  is_deleted: z.unknown().optional(),
  is_third_party: z.unknown().optional(),
});

/** The calendars whose events the account may read, the primary ones first. */
export async function discoverCalendars(runner: LarkCliCommandRunner): Promise<CalendarListEntry[]> {
  const found = new Map<string, CalendarListEntry>();
  const tokens: string[] = [];
  // Each token stands for one further page, and the first request has none. This allows 20
  // requests; if the twentieth still reports more, the loop ends in the error below.
  while (tokens.length < MAX_PAGES) {
    const args = { pageSize: PAGE_SIZE, pageToken: tokens.at(-1) };
    const { data } = await runner.run({ command: "calendar.list", args, timeoutMs: CALENDAR_TIMEOUT_MS });
    for (const entry of data.calendar_list?.flatMap(parseCalendar) ?? []) {
      // A calendar may turn up again on a later page if nothing about it differs. Comparing the
      // JSON works because parseCalendar builds the members in a fixed order.
      const earlier = found.get(entry.calendarId) ?? entry;
      if (JSON.stringify(earlier) !== JSON.stringify(entry)) throw schemaError("calendar-list-duplicate");
      found.set(entry.calendarId, entry);
    }
    if (!data.has_more) {
      return [...found.values()].sort(
        (one, other) => Number(other.primary) - Number(one.primary) || byText(one.calendarId, other.calendarId),
      );
    }
    // A token seen before would lead round in a circle, and a missing one would start again at the
    // first page.
    if (!data.page_token || tokens.includes(data.page_token)) throw schemaError("calendar-list-cursor");
    tokens.push(data.page_token);
  }
  throw schemaError("calendar-list-page-cap");
}

/** Returns none for a calendar whose events can't be read, such as one of another provider. */
function parseCalendar(listed: unknown): CalendarListEntry[] {
  const calendar = Calendar.safeParse(listed).data;
  if (!calendar || calendar.is_deleted) return [];
  const { calendar_id: calendarId, type, role } = calendar;
  // The user's alias wins over the calendar's own name, and a blank one is skipped: an alias of "
  // " with the summary "Team" gives "Team".
  const label = [calendar.summary_alias, calendar.summary].find(isNonBlank) ?? "Calendar";
  const writable = role !== "reader" && !calendar.is_third_party;
  return [{ calendarId, label, type, role, primary: type === "primary", writable }];
}
