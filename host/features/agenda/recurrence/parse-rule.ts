/*
 * Turns the text of a recurrence rule into checked options, or refuses it with a single kind of
 * error. The text is first checked part by part for size, names and duplicates, and only then read
 * by the rule library, whose result is checked again for ranges. Expansion and its estimate build
 * on the result and share expectOfRule for their own limits.
 */
import { isAgendaTimestamp } from "../../../../shared/agenda/item.ts";
import { isOneOf, isRecord, isSafeInteger } from "../../../../shared/rules.ts";
import { invalidInput } from "../refusals.ts";
import { type RuleOptions, ruleLibrary } from "./rule-library.ts";

const MOST_CHARACTERS = 512;
const MOST_PARTS = 12;
const MOST_VALUES = 64;
const FREQUENCIES = ["DAILY", "WEEKLY", "MONTHLY", "YEARLY"] as const;

/** The names of RFC 5545. The start and the zone come from the item, never from the rule. */
const PART =
  /^(FREQ|INTERVAL|COUNT|UNTIL|WKST|BY(?:SETPOS|MONTHDAY|YEARDAY|WEEKNO|MONTH|DAY|HOUR|MINUTE|SECOND))=([-+,\w]+)$/;

/** Where negative values are allowed, 0 is not. */
const ranges = {
  interval: [1, Number.MAX_SAFE_INTEGER],
  count: [1, Number.MAX_SAFE_INTEGER],
  bysetpos: [-366, 366],
  bymonthday: [-31, 31],
  byyearday: [-366, 366],
  byweekno: [-53, 53],
  bymonth: [1, 12],
  byhour: [0, 23],
  byminute: [0, 59],
  bysecond: [0, 60],
} as const;

export interface ParsedRule {
  frequency: (typeof FREQUENCIES)[number];
  options: RuleOptions;
}

export function expectOfRule(holds: unknown): asserts holds {
  if (!holds) throw invalidInput("agenda.invalidRecurrenceRule", "agenda-recurrence-rule");
}

/**
 * Options may be absent, a single value or a list; callers can treat all three as a list.
 */
export const valuesOf = (option: unknown): unknown[] =>
  option === undefined || option === null ? [] : [option].flat();

export function parseRule(text: string): ParsedRule {
  const rule = text
    .trim()
    .toUpperCase()
    .replace(/^RRULE:/, "");
  expectOfRule(rule.length <= MOST_CHARACTERS);
  const parts = new Map<string, string>();
  for (const part of rule.split(";")) {
    // A part that doesn't match leaves the name undefined and is refused below. That includes the
    // empty part after a trailing semicolon.
    const [, name, value] = PART.exec(part) ?? [];
    expectOfRule(
      name && value && !parts.has(name) && value.split(",").length <= (name.startsWith("BY") ? MOST_VALUES : 1),
    );
    parts.set(name, value);
  }
  const frequency = parts.get("FREQ");
  const until = parts.get("UNTIL");
  expectOfRule(parts.size <= MOST_PARTS && isOneOf(FREQUENCIES)(frequency));
  // A rule ends by count or by date, not both.
  expectOfRule(!until || (!parts.has("COUNT") && isUtcTime(until)));
  const options = readOptions(rule);
  expectOfRule(options && hasValidOptions(options) && (!parts.has("WKST") || options.wkst));
  // The library yields a day's times in the order in which they are listed.
  for (const name of ["byhour", "byminute", "bysecond"] as const) {
    // BYHOUR=18,9,9 becomes 9, 18. The comparison is needed because a plain sort goes by text and
    // would put 18 first.
    if (Array.isArray(options[name])) options[name] = [...new Set(options[name])].sort((one, other) => one - other);
  }
  return { frequency, options };
}

function isUtcTime(value: string): boolean {
  // 20260305T150000Z becomes 2026-03-05T15:00:00Z, which the timestamp check can judge. Text in
  // another form is passed on as it is.
  return isAgendaTimestamp(value.replace(/^(\d{4})(\d\d)(\d\d)T(\d\d)(\d\d)(\d\d)Z$/, "$1-$2-$3T$4:$5:$6Z"));
}

function readOptions(rule: string): RuleOptions | null {
  try {
    return ruleLibrary().parseString(rule);
  } catch {
    // A rule that the library can't read ends in the same refusal as one with values out of range.
    return null;
  }
}

function isWithin(value: unknown, [least, most]: readonly [number, number]): boolean {
  // Zero passes only where the range starts at it: hour 0 is midnight, but there is no day 0 of a
  // month.
  return isSafeInteger(value) && value >= least && value <= most && (value !== 0 || least === 0);
}

function hasValidOptions(options: RuleOptions): boolean {
  // A weekday without an ordinal counts as 1 here, so that it passes the range that excludes 0.
  const isWeekday = (day: unknown) => isRecord(day) && isWithin(day.weekday, [0, 6]) && isWithin(day.n ?? 1, [-53, 53]);
  return (
    valuesOf(options.byweekday).every(isWeekday) &&
    Object.entries(ranges).every(([name, range]) =>
      valuesOf(options[name as keyof typeof ranges]).every((value) => isWithin(value, range)),
    )
  );
}
