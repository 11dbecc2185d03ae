// Times as the panel shows them, in the local time zone.
import { t } from "./texts.ts";

function localParts(value: string): { day: string; time: string } | null {
  const date = new Date(value);
  if (Number.isNaN(date.getTime())) return null;
  const local = new Date(date.getTime() - date.getTimezoneOffset() * 60_000).toISOString();
  return { day: local.slice(0, 10), time: local.slice(11, 16) };
}

/** "MM-DD HH:mm" */
export function shortTime(value: string): string | null {
  const parts = localParts(value);
  return parts && `${parts.day.slice(5)} ${parts.time}`;
}

export const llmWikiPopularDateKey = (updated: string): string => localParts(updated)?.day ?? "unknown";

export const formatLlmWikiDisplayDate = (value: string): string => localParts(value)?.day ?? t("unknownTime");

export const formatLlmWikiRecentWriteTime = (isoDate: string): string => shortTime(isoDate) ?? t("unknownTime");

/** An unreadable time counts as the oldest. */
export const sortTime = (value: string): number => Date.parse(value) || 0;
