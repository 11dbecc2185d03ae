/*
 * Reads one account's WeCom schedules in a window around the day of the read and turns them into
 * calendar projections. The reply is checked as a whole first, and a failure there rejects the
 * read. Then project checks each schedule that doesn't repeat, and a domain error costs only that
 * event. Two flags tell the caller what was left out.
 */
import { AgendaDomainError } from "../../../../shared/agenda/errors.ts";
import { AGENDA_TIMEZONE } from "../../../../shared/agenda/item.ts";
import { type AgendaCalendarProjection, UNTITLED_EVENT } from "../../../../shared/agenda/source-state.ts";
import { isNonBlank, isTimestamp } from "../../../../shared/rules.ts";
import { addDays, isTimeZone, localDate } from "../../../../shared/zoned-time.ts";
import { membersOf } from "../items/contracts.ts";
import { providerSchemaInvalid } from "../refusals.ts";
import { askWecom, expectOfWecom, fromNativeTime, requireText, type WecomRead } from "./wecom-ports.ts";

const BEIJING_OFFSET_SECONDS = 28_800;

interface WecomCalendar {
  projections: AgendaCalendarProjection[];
  /** Repeating schedules are left out. */
  hasRepeating: boolean;
  /** So is one that can't be read: an odd invitation must not cost the user the whole calendar. */
  hasUnreadable: boolean;
}

export const unreadableEvents = () => providerSchemaInvalid("wecom-agenda-calendar-event");

/** From a week ago to two weeks ahead. */
export async function readWecomCalendar(read: WecomRead): Promise<WecomCalendar> {
  // The window and the updatedAt of the projections rest on this time, so it is checked before
  // anything is asked.
  expectOfWecom(isTimestamp(read.fetchedAt), "clock");
  const today = localDate(Date.parse(read.fetchedAt), AGENDA_TIMEZONE);
  // A read at 2026-03-05T17:00Z falls on 6 March at +08:00, so it asks from 2026-02-27 00:00:00 to
  // 2026-03-20 23:59:59.
  const window = { begin_time: `${addDays(today, -7)} 00:00:00`, end_time: `${addDays(today, 14)} 23:59:59` };
  const { schedule_list: list, schedule_list_count: count } = await askWecom(read, "calendar.schedules.list", window);
  expectOfWecom(Array.isArray(list), "calendar-list");
  // Events missing from a short list would vanish from the agenda as if they had been cancelled.
  expectOfWecom(count === list.length, "calendar-incomplete");
  const single = list.map(membersOf).filter((schedule) => membersOf(schedule.repeat_rule).is_repeat !== true);
  const projections = single.flatMap((schedule) => {
    try {
      return project(read, schedule);
    } catch (error) {
      // Only a domain error says that the event is unreadable; anything else fails the whole read.
      if (error instanceof AgendaDomainError) return [];
      throw error;
    }
  });
  // Each schedule gives one projection or none, so a shorter list means that some were dropped.
  const hasUnreadable = projections.length < single.length;
  // Then it isn't one odd event: WeCom answers otherwise than it did, and the old events are better than none.
  if (projections.length === 0 && hasUnreadable) throw unreadableEvents();
  return { projections, hasRepeating: single.length < list.length, hasUnreadable };
}

function project({ accountId, fetchedAt }: WecomRead, schedule: Record<string, unknown>): AgendaCalendarProjection {
  const timezone = zoneOf(schedule);
  const eventId = requireText(schedule.schedule_id, "calendar-schedule");
  const start = fromNativeTime(requireText(schedule.begin_time, "calendar-start"), timezone);
  const end = fromNativeTime(requireText(schedule.end_time, "calendar-end"), timezone);
  // Equal times pass, so an event may last no time at all.
  expectOfWecom(Date.parse(end) >= Date.parse(start), "calendar-time-order");
  // The calendar id is part of the projectionId, so an event without one still gets an id that
  // stays the same between reads.
  const calendarId = textOrNull(schedule.cal_id) ?? `wecom-readonly:${accountId}`;
  return {
    projectionId: `wecom_calendar:${accountId}:${calendarId}:${eventId}`,
    source: "wecom_calendar",
    accountId,
    calendarId,
    eventId,
    title: textOrNull(schedule.subject) ?? UNTITLED_EVENT,
    start,
    end,
    timezone,
    allDay: schedule.is_all_day === true,
    location: textOrNull(schedule.location),
    organizerLabel: textOrNull(schedule.creator_name),
    ownership: "external",
    remoteRevision: null,
    cacheState: "fresh",
    updatedAt: fetchedAt,
  };
}

function zoneOf(schedule: Record<string, unknown>): string {
  const { timezone_id: id, timezone_offset: offset = BEIJING_OFFSET_SECONDS } = membersOf(schedule.timezone);
  // A named zone wins over the offset. Without a name, an offset of 28800, which is also the
  // default, gives AGENDA_TIMEZONE, while 3600 gives false and fails the check below: an offset
  // alone doesn't tell which zone is meant.
  const zone = id ?? (offset === BEIJING_OFFSET_SECONDS && AGENDA_TIMEZONE);
  expectOfWecom(isTimeZone(zone), "calendar-timezone");
  return zone;
}

const textOrNull = (value: unknown) => (isNonBlank(value) ? value : null);
