// Wall clocks and calendar dates in IANA time zones. An instant is a number of milliseconds, a date is "YYYY-MM-DD".

export const MINUTE_MS = 60_000;
export const DAY_MS = 86_400_000;

/** What a clock on the wall shows; the month counts from 1. */
export interface WallTime {
  year: number;
  month: number;
  day: number;
  hour: number;
  minute: number;
  second: number;
  millisecond?: number;
}

/** Where a second reading of the same wall time can be, seen from the first. */
const CLOCK_CHANGES_MINUTES = [0, -120, -90, -60, -30, 30, 60, 90, 120];

const formatters = new Map<string, Intl.DateTimeFormat>();

function zonedFormatter(timeZone: string): Intl.DateTimeFormat {
  let formatter = formatters.get(timeZone);
  if (!formatter) {
    const numeric = "numeric";
    formatter = new Intl.DateTimeFormat("en-US", {
      timeZone,
      hourCycle: "h23",
      ...{ year: numeric, month: numeric, day: numeric, hour: numeric, minute: numeric, second: numeric },
    });
    formatters.set(timeZone, formatter);
  }
  return formatter;
}

export function isTimeZone(value: unknown): value is string {
  try {
    return typeof value === "string" && Boolean(zonedFormatter(value));
  } catch {
    return false;
  }
}

export function zonedParts(instant: number, zone: string): Required<WallTime> {
  const numbers = zonedFormatter(zone).format(instant).match(/\d+/g)?.map(Number);
  const [month = 0, day = 0, year = 0, hour = 0, minute = 0, second = 0] = numbers ?? [];
  return { year, month, day, hour, minute, second, millisecond: new Date(instant).getUTCMilliseconds() };
}

/** The wall time read as if it were UTC, which makes it a number to calculate with. */
export function floatingTime({ year, month, day, hour, minute, second, millisecond = 0 }: WallTime): number {
  const midnight = new Date(0).setUTCFullYear(year, month - 1, day);
  return midnight + ((hour * 60 + minute) * 60 + second) * 1000 + millisecond;
}

export const floatingTimeAt = (instant: number, zone: string): number => floatingTime(zonedParts(instant, zone));

/** East of UTC is positive. */
export function offsetMinutes(instant: number, zone: string): number {
  return Math.round((floatingTimeAt(instant, zone) - instant) / MINUTE_MS) || 0;
}

const utcDate = (instant: number) => new Date(instant).toISOString().slice(0, 10);

export const localDate = (instant: number, zone: string): string => utcDate(floatingTimeAt(instant, zone));

/**
 * Takes a wall time or its floating time. Returns null for one that a change of the clock skips; of one that occurs
 * twice, the instant with the preferred offset.
 */
export function wallTimeToInstant(wall: WallTime | number, zone: string, preferredOffset?: number): number | null {
  const floating = typeof wall === "number" ? wall : floatingTime(wall);
  const firstGuess = floating - offsetMinutes(floating, zone) * MINUTE_MS;
  const guess = floating - offsetMinutes(firstGuess, zone) * MINUTE_MS;
  const showsWallTime = (instant: number) => floatingTimeAt(instant, zone) === floating;
  const candidates = CLOCK_CHANGES_MINUTES.map((minutes) => guess + minutes * MINUTE_MS);
  if (preferredOffset !== undefined) candidates.unshift(floating - preferredOffset * MINUTE_MS);
  return candidates.find(showsWallTime) ?? null;
}

/** Such as "2026-03-09T09:00:00+08:00". The offset is never written as "Z". */
export function isoInZone(instant: number, zone: string, precision: "seconds" | "milliseconds" = "seconds"): string {
  const offset = offsetMinutes(instant, zone);
  const wall = new Date(instant + offset * MINUTE_MS).toISOString().slice(0, precision === "seconds" ? 19 : 23);
  const hoursAndMinutes = new Date(Math.abs(offset) * MINUTE_MS).toISOString().slice(11, 16);
  return `${wall}${offset < 0 ? "-" : "+"}${hoursAndMinutes}`;
}

/** The instant of "HH:mm" on a date, or null when either is invalid or the clock skips that time. */
export function instantOfLocalTime(date: string, time: string, zone: string): number | null {
  if (!isCalendarDate(date) || !/^([01]\d|2[0-3]):[0-5]\d$/.test(time)) return null;
  return wallTimeToInstant(Date.parse(`${date}T${time}:00Z`), zone);
}

export function isCalendarDate(value: unknown): value is string {
  if (typeof value !== "string" || !/^\d{4}-\d\d-\d\d$/.test(value)) return false;
  const midnight = Date.parse(value);
  return Number.isFinite(midnight) && utcDate(midnight) === value;
}

export const addDays = (date: string, days: number): string => utcDate(Date.parse(date) + days * DAY_MS);

export const daysBetween = (from: string, to: string): number => (Date.parse(to) - Date.parse(from)) / DAY_MS;

/** The Monday and the Sunday of the date's week. */
export function weekBounds(date: string): { first: string; last: string } {
  const first = addDays(date, 1 - (new Date(date).getUTCDay() || 7));
  return { first, last: addDays(first, 6) };
}
