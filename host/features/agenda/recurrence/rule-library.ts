import { createRequire } from "node:module";
import type * as rrule from "rrule";
import { DAY_MS } from "../../../../shared/zoned-time.ts";

export type RuleOptions = Partial<rrule.Options>;

/** The library gives up after this year, and at no other point unless it finds an occurrence. */
const LAST_YEAR = 9999;

const require = createRequire(import.meta.url);

/** Loaded when the first series is met. */
export const ruleLibrary = (): typeof rrule.RRule => (require("rrule") as typeof rrule).RRule;

/** Calls `visit` with each wall time of the rule from `from` to `to`, until it returns false. All times are floating. */
export function eachWallTime(
  options: RuleOptions,
  start: number,
  from: number,
  to: number,
  visit: (wall: number) => boolean,
): void {
  const RRule = ruleLibrary();
  const shift = shiftToLastYears(start, to);
  const rule = new RRule({ ...options, dtstart: new Date(start + shift), count: null, until: null, tzid: null }, true);
  rule.between(new Date(from + shift), new Date(to + shift), true, (wall) => visit(wall.getTime() - shift));
}

/**
 * A rule that never occurs, such as one for February 30, would be searched for eight thousand years while the host
 * waits. So the search is moved to the last years that have the same calendar.
 */
function shiftToLastYears(start: number, end: number): number {
  const newYear = (year: number) => Date.UTC(year, 0);
  const first = new Date(start).getUTCFullYear() - 1;
  const last = new Date(end).getUTCFullYear() + 1;
  const years = Array.from({ length: last - first + 2 }, (_, index) => first + index);
  for (let ahead = LAST_YEAR - last; ahead > 0; ahead--) {
    const shift = newYear(first + ahead) - newYear(first);
    if (shift % (7 * DAY_MS) === 0 && years.every((year) => newYear(year + ahead) - newYear(year) === shift))
      return shift;
  }
  return 0;
}
