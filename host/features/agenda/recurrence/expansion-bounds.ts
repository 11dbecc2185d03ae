// Estimates the work of an expansion before any of it is done.
import { DAY_MS } from "../../../../shared/zoned-time.ts";
import { membersOf } from "../items/contracts.ts";
import { expectOfRule, type ParsedRule, valuesOf } from "./parse-rule.ts";

/**
 * Used twice: as the limit for the estimate here, and for the count of steps while a series is
 * really expanded.
 */
export const MOST_ITERATIONS = 50_000;
const LONGEST_SPAN_MS = 30 * 366 * DAY_MS;

/** Both times are floating. */
export function assertBoundedPreWindowScan(rule: ParsedRule, seriesStart: number, windowEnd: number): void {
  // A window that ends before the series begins needs no scan, and a negative span would make the
  // estimate meaningless.
  if (windowEnd <= seriesStart) return;
  expectOfRule(windowEnd - seriesStart <= LONGEST_SPAN_MS);
  // Ten years of a daily rule with 24 hours listed come to about 3,650 × 24 = 87,600 candidates,
  // so such a rule is refused before the expansion starts.
  expectOfRule(
    recurrencePeriods(rule, new Date(seriesStart), new Date(windowEnd)) * candidatesPerPeriod(rule) <= MOST_ITERATIONS,
  );
}

/**
 * Rounds up so that partly covered periods count: 31 January to 1 March gives 2 + 2 = 4 months.
 * The interval is ignored.
 */
function recurrencePeriods({ frequency }: ParsedRule, start: Date, end: Date): number {
  const days = (end.getTime() - start.getTime()) / DAY_MS;
  const years = end.getUTCFullYear() - start.getUTCFullYear();
  return {
    DAILY: Math.ceil(days) + 1,
    WEEKLY: Math.ceil(days / 7) + 1,
    MONTHLY: years * 12 + end.getUTCMonth() - start.getUTCMonth() + 2,
    YEARLY: years + 2,
  }[frequency];
}

function candidatesPerPeriod({ frequency, options }: ParsedRule): number {
  const count = (option: unknown) => valuesOf(option).length;
  const { byhour, byminute, bysecond, byweekday, bymonthday, bymonth, byyearday, byweekno } = options;
  const timesADay = (count(byhour) || 1) * (count(byminute) || 1) * (count(bysecond) || 1);
  const namedDays = Math.max(weekdayExpansion(byweekday), count(bymonthday));
  const daysAMonth = namedDays || 1;
  // In a yearly rule, named days without a month recur in all twelve.
  const months = count(bymonth) || (namedDays > 0 ? 12 : 1);
  const days = {
    DAILY: 1,
    WEEKLY: count(byweekday) || 1,
    MONTHLY: daysAMonth,
    YEARLY: Math.max(count(byyearday), 7 * count(byweekno)) || months * daysAMonth,
  };
  return days[frequency] * timesADay;
}

/** A weekday without an ordinal occurs up to five times a month. */
function weekdayExpansion(weekdays: unknown): number {
  // MO,2TU counts as 5 + 1 = 6.
  return valuesOf(weekdays).reduce<number>((sum, day) => sum + (membersOf(day).n ? 1 : 5), 0);
}
