import { z } from "zod";
import { nonEmptyText } from "../../../../shared/schemas.ts";
import { isCalendarDate } from "../../../../shared/zoned-time.ts";

/** Whole seconds since the epoch, which the client takes and prints as text. */
export const seconds = z
  .string()
  .regex(/^\d{1,12}$/)
  .transform(Number);

const absent = z.literal("").nullish();

/** The start or end of a calendar event: a day, which counts from midnight UTC, or an instant. */
export const timeInfo = z.union([
  z
    .object({ date: z.string().refine(isCalendarDate), timestamp: absent, timezone: z.literal("UTC").optional() })
    .transform(({ date }) => ({ allDay: true, instant: Date.parse(date), timezone: "UTC" })),
  z
    .object({ date: absent, timestamp: seconds, timezone: nonEmptyText.optional() })
    .transform(({ timestamp, timezone }) => ({ allDay: false, instant: timestamp * 1000, timezone })),
]);

type TimeInfo = z.infer<typeof timeInfo>;

export const eventTimes = { start_time: timeInfo, end_time: timeInfo };

export const endsAfterStart = ({ start_time: start, end_time: end }: Record<keyof typeof eventTimes, TimeInfo>) =>
  start.allDay === end.allDay && end.instant > start.instant;
