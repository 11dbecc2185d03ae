import { currentLanguage } from "../../texts/texts.ts";

/** Month, day, hour and minute in the user's language; null for what is no time. */
export function shortTime(value: string | null): string | null {
  const time = new Date(value ?? "");
  if (Number.isNaN(time.getTime())) return null;
  return time.toLocaleString(currentLanguage(), {
    month: "2-digit",
    day: "2-digit",
    hour: "2-digit",
    minute: "2-digit",
  });
}
