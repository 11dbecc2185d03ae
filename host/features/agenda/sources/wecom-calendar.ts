import type { AgendaCalendarProjection } from "../../../../shared/agenda/source-state.ts";
import { isNonBlank, isTimestamp } from "../../../../shared/rules.ts";
import { addDays, localDate } from "../../../../shared/zoned-time.ts";
import { membersOf } from "../items/contracts.ts";
import { askWecom, expectOfWecom, fromNativeTime, requireText, type WecomRead, wecomError } from "./wecom-ports.ts";

const WECOM_ZONE = "Asia/Shanghai";
const WECOM_OFFSET_SECONDS = 28_800;

/** From a week ago to two weeks ahead. Repeating schedules are left out, which makes the read partial. */
export async function readWecomCalendar(
  read: WecomRead,
): Promise<{ projections: AgendaCalendarProjection[]; isPartial: boolean }> {
  expectOfWecom(isTimestamp(read.fetchedAt), "clock");
  const today = localDate(Date.parse(read.fetchedAt), WECOM_ZONE);
  const window = { begin_time: `${addDays(today, -7)} 00:00:00`, end_time: `${addDays(today, 14)} 23:59:59` };
  const { schedule_list: list, schedule_list_count: count } = await askWecom(read, "calendar.schedules.list", window);
  expectOfWecom(Array.isArray(list), "calendar-list");
  expectOfWecom(count === list.length, "calendar-incomplete");
  const single = list.map(membersOf).filter((schedule) => membersOf(schedule.repeat_rule).is_repeat !== true);
  return {
    projections: single.map((schedule, position) => project(read, schedule, position)),
    isPartial: single.length < list.length,
  };
}

function project(
  { accountId, fetchedAt }: WecomRead,
  schedule: Record<string, unknown>,
  position: number,
): AgendaCalendarProjection {
  const zone = membersOf(schedule.timezone);
  if (
    (zone.timezone_id ?? WECOM_ZONE) !== WECOM_ZONE ||
    (zone.timezone_offset ?? WECOM_OFFSET_SECONDS) !== WECOM_OFFSET_SECONDS
  ) {
    throw wecomError("WECOM_AGENDA_TIMEZONE_UNSUPPORTED");
  }
  const eventId = requireText(schedule.schedule_id, `calendar-${position}-schedule`);
  const start = fromNativeTime(requireText(schedule.begin_time, `calendar-${position}-start`));
  const end = fromNativeTime(requireText(schedule.end_time, `calendar-${position}-end`));
  const title = requireText(schedule.subject, `calendar-${position}-subject`);
  expectOfWecom(end > start, "calendar-time-order");
  const calendarId = textOrNull(schedule.cal_id) ?? `wecom-readonly:${accountId}`;
  return {
    projectionId: `wecom_calendar:${accountId}:${calendarId}:${eventId}`,
    source: "wecom_calendar",
    accountId,
    calendarId,
    eventId,
    title,
    start,
    end,
    timezone: WECOM_ZONE,
    allDay: schedule.is_all_day === true,
    location: textOrNull(schedule.location),
    organizerLabel: textOrNull(schedule.creator_name),
    ownership: "external",
    remoteRevision: null,
    cacheState: "fresh",
    updatedAt: fetchedAt,
  };
}

const textOrNull = (value: unknown) => (isNonBlank(value) ? value : null);
