import { isNonBlank, isOneOf } from "../../../../shared/rules.ts";
import type { AnswerOf } from "../client/command-table.ts";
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

type ListedCalendar = NonNullable<AnswerOf<"calendar.list">["data"]["calendar_list"]>[number];

/** The calendars whose events the account may read, the primary ones first. */
export async function discoverCalendars(runner: LarkCliCommandRunner): Promise<CalendarListEntry[]> {
  const found = new Map<string, CalendarListEntry>();
  const tokens: string[] = [];
  while (tokens.length < MAX_PAGES) {
    const args = { pageSize: PAGE_SIZE, pageToken: tokens.at(-1) };
    const { ok, identity, data } = await runner.run({ command: "calendar.list", args, timeoutMs: CALENDAR_TIMEOUT_MS });
    if (!ok || (identity !== "user" && identity !== "bot")) throw schemaError("calendar-list-schema");
    for (const entry of data.calendar_list?.flatMap(parseCalendar) ?? []) {
      const earlier = found.get(entry.calendarId) ?? entry;
      if (JSON.stringify(earlier) !== JSON.stringify(entry)) throw schemaError("calendar-list-duplicate");
      found.set(entry.calendarId, entry);
    }
    if (!data.has_more) {
      return [...found.values()].sort(
        (one, other) => Number(other.primary) - Number(one.primary) || byText(one.calendarId, other.calendarId),
      );
    }
    if (!data.page_token || tokens.includes(data.page_token)) throw schemaError("calendar-list-cursor");
    tokens.push(data.page_token);
  }
  throw schemaError("calendar-list-page-cap");
}

function parseCalendar({ calendar_id, type, role, ...calendar }: ListedCalendar): CalendarListEntry[] {
  if (!isOneOf(TYPES)(type) || !(isOneOf(ROLES)(role) || role === "free_busy_reader"))
    throw schemaError("calendar-list-schema");
  if (calendar.is_deleted || role === "free_busy_reader") return [];
  const label = [calendar.summary_alias, calendar.summary].find(isNonBlank) ?? "Calendar";
  const writable = role !== "reader" && !calendar.is_third_party;
  return [{ calendarId: calendar_id, label, type, role, primary: type === "primary", writable }];
}
