import type { AgendaItem } from "../../../../shared/agenda/item.ts";
import type { AgendaPatch } from "../../../../shared/agenda/mutations.ts";
import { addDays, instantOfLocalTime, isoInZone, isTimeZone, localDate } from "../../../../shared/zoned-time.ts";
import { invalidInput } from "../refusals.ts";

const PREFIX = "/todo";
const QUERY = /^\s+query\s+(.+)$/is;
// A text ends with a visible character, so that a long gap is scanned once and not from each of its blanks.
const UPDATE = /^\s+update\s+(\S.*?)(?<=\S)\s+->\s+(\S.*)$/is;
const TOMORROW = /^\s+(\S.*?)(?<=\S)\s+tomorrow\s+(\d\d:\d\d)$/is;
const CREATE = /^(?:\s+create)?\s+(\S.*)$/is;
/**
 * Matches only at the end of the words. "买 菜 @ 2026-03-09" gives the date, no time, and the index
 * of the blank before "@", which is where the title stops.
 */
const SCHEDULE = /(?<=\S)\s+@\s+(\d{4}-\d\d-\d\d)(?:\s+(\d\d:\d\d))?$/;

export type TodoClarificationKey =
  "agenda.todoAmbiguous" | "agenda.todoNoMatches" | "agenda.todoMultipleMatches" | "agenda.todoInvalidDate";

/** What the command would write: a new item, or a new title for `item`. */
export interface TodoChange {
  item: AgendaItem | null;
  patch: AgendaPatch & { title: string };
}

export interface TodoReading {
  change: TodoChange | null;
  matches: AgendaItem[];
  clarificationKey: TodoClarificationKey | null;
}

export interface TodoContext {
  now: string;
  timezone: string;
  items: readonly AgendaItem[];
}

const clarification = (clarificationKey: TodoClarificationKey | null, matches: AgendaItem[] = []): TodoReading => ({
  change: null,
  matches,
  clarificationKey,
});

export function parseTodoCommand(text: string, { now, timezone, items }: TodoContext): TodoReading {
  if (!isTimeZone(timezone)) throw invalidInput("agenda.invalidTimezone", "agenda-todo-parse");
  const command = text.trim();
  if (!command.startsWith(PREFIX)) return clarification("agenda.todoAmbiguous");
  const rest = command.slice(PREFIX.length);

  function change(item: AgendaItem | null, title: string, date?: string, time = "09:00"): TodoReading {
    if (!item && title.toLowerCase() === "create") return clarification("agenda.todoAmbiguous");
    const start = date ? instantOfLocalTime(date, time, timezone) : undefined;
    // Undefined means that no date was given, null that the date or time doesn't exist, such as 30
    // February or 24:00.
    if (start === null) return clarification("agenda.todoInvalidDate");
    const patch = { title, ...(start !== undefined && { scheduledStart: isoInZone(start, timezone, "milliseconds") }) };
    return { change: { item, patch }, matches: [], clarificationKey: null };
  }

  function changeWithSchedule(item: AgendaItem | null, words: string): TodoReading {
    const schedule = SCHEDULE.exec(words);
    // Without a schedule the index is undefined and slice keeps all the words. A missing time
    // falls back to the default of 09:00.
    return change(item, words.slice(0, schedule?.index), schedule?.[1], schedule?.[2]);
  }

  const [, query] = QUERY.exec(rest) ?? [];
  if (query) {
    const matches = findMatches(items, query);
    return clarification(matches.length > 0 ? null : "agenda.todoNoMatches", matches);
  }
  // The first arrow divides the line: "周报 -> 交 -> 周报" looks for "周报" and sets the title "交 -> 周报".
  const [, search, newTitle] = UPDATE.exec(rest) ?? [];
  if (search && newTitle) {
    const matches = findMatches(items, search);
    if (matches.length > 1) return clarification("agenda.todoMultipleMatches", matches);
    return matches[0] ? changeWithSchedule(matches[0], newTitle) : clarification("agenda.todoNoMatches");
  }
  const [, title, time] = TOMORROW.exec(rest) ?? [];
  // The day is counted in the user's zone: 17:00 UTC on 5 March is already 6 March in Shanghai, so
  // tomorrow is 7 March.
  if (title) return change(null, title, addDays(localDate(Date.parse(now), timezone), 1), time);
  const [, words] = CREATE.exec(rest) ?? [];
  return words ? changeWithSchedule(null, words) : clarification("agenda.todoAmbiguous");
}

function findMatches(items: readonly AgendaItem[], search: string): AgendaItem[] {
  const wanted = search.toLowerCase();
  return items.filter((item) => item.canonicalStatus === "active" && item.title.toLowerCase().includes(wanted));
}
