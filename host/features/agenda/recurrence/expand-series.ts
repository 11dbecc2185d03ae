// Rules run in wall time, so that a daily 09:00 stays at 09:00 over a change of the clock.
import { type AgendaRecurrence, isAgendaTimestamp } from "../../../../shared/agenda/item.ts";
import { DAY_MS, floatingTimeAt, isoInZone, offsetMinutes, wallTimeToInstant } from "../../../../shared/zoned-time.ts";
import { assertBoundedPreWindowScan, MOST_ITERATIONS } from "./expansion-bounds.ts";
import { expectOfRule, parseRule } from "./parse-rule.ts";
import { eachWallTime } from "./rule-library.ts";

export const MOST_OCCURRENCES = 1000;

export interface ExpansionRequest {
  recurrence: Pick<AgendaRecurrence, "rrule" | "timezone">;
  originalStart: string;
  /** The start is part of the window, the end is not. */
  windowStart: string;
  windowEnd: string;
  maxResults: number;
}

/** Returns the instant. */
export function parseIsoWithOffset(text: string, label: string): number {
  if (isAgendaTimestamp(text)) return Date.parse(text);
  const hasOffset = /T.*(?:Z|[+-]\d\d:\d\d)$/.test(text);
  throw new Error(
    `${label} must be ${hasOffset ? "a valid ISO timestamp" : "an ISO timestamp with an explicit offset"}.`,
  );
}

/** Returns the starts in their canonical form: the zone's wall time to the second, with its offset. */
export function expandRecurrence({
  recurrence,
  originalStart,
  windowStart,
  windowEnd,
  maxResults,
}: ExpansionRequest): string[] {
  const { timezone } = recurrence;
  const rule = parseRule(recurrence.rrule);
  const start = Math.floor(parseIsoWithOffset(originalStart, "originalStart") / 1000) * 1000;
  const from = parseIsoWithOffset(windowStart, "windowStart");
  const to = parseIsoWithOffset(windowEnd, "windowEnd");
  if (from >= to) throw new Error("Recurrence window end must be after its start.");
  const until = rule.options.until?.getTime() ?? Number.POSITIVE_INFINITY;
  const count = rule.options.count ?? Number.POSITIVE_INFINITY;
  if (until < from || start >= to) return [];

  const startWall = floatingTimeAt(start, timezone);
  assertBoundedPreWindowScan(rule, startWall, floatingTimeAt(to, timezone));
  const preferredOffset = offsetMinutes(start, timezone);
  const starts: string[] = [];
  let iterations = 0;
  let counted = 0;
  // No zone is a day away from UTC, so this covers the window also where the clock changes at its edge.
  eachWallTime(rule.options, startWall, rule.options.count ? startWall : from - DAY_MS, to + DAY_MS, (wall) => {
    expectOfRule(++iterations <= MOST_ITERATIONS);
    const instant = wallTimeToInstant(wall, timezone, preferredOffset);
    // A time that the clock skips doesn't use up the count.
    if (instant === null) return true;
    if (instant > until || ++counted > count) return false;
    if (instant >= from && instant < to) starts.push(isoInZone(instant, timezone));
    return starts.length < maxResults;
  });
  return starts;
}
