/*
 * Turns a session's timestamp into a short label in the current language: an age in whole minutes
 * or hours under a day, otherwise a date from a cached formatter.
 */
import { currentLanguage, defineTexts } from "./texts.ts";

const t = defineTexts({
  now: { "zh-CN": "刚刚", "en-US": "now" },
  minutes: { "zh-CN": "{count}分钟", "en-US": "{count}m" },
  hours: { "zh-CN": "{count}小时", "en-US": "{count}h" },
});

const minute = 60_000;
const hour = 60 * minute;
const day = 24 * hour;

/** How long ago, up to a day; then the date. */
export function formatSessionTime(updatedAt: string, now = Date.now()): string {
  const time = Date.parse(updatedAt);
  if (Number.isNaN(time)) return "";
  const age = now - time;
  // A time in the future has a negative age, so it also reads as now.
  if (age < minute) return t("now");
  if (age < hour) return t("minutes", { count: Math.floor(age / minute) });
  if (age < day) return t("hours", { count: Math.floor(age / hour) });
  return dateFormat(new Date(time).getFullYear() === new Date(now).getFullYear()).format(time);
}

/** Made once, since making one takes longer than drawing the whole list. */
const dateFormats = new Map<string, Intl.DateTimeFormat>();

function dateFormat(isThisYear: boolean): Intl.DateTimeFormat {
  const language = currentLanguage();
  // The language is part of the key, so a switch of language can't return a formatter made for the
  // previous one.
  const key = `${language} ${isThisYear}`;
  const format =
    dateFormats.get(key) ??
    new Intl.DateTimeFormat(
      language,
      isThisYear ? { month: "short", day: "numeric" } : { year: "numeric", month: "numeric", day: "numeric" },
    );
  dateFormats.set(key, format);
  return format;
}
