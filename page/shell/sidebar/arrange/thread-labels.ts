import { displayNameForPath } from "../../../../shared/paths.ts";
import type { SessionLifecycleState } from "../../../../shared/session/progress/runtime-summary.ts";
import type { RecentSessionSummary } from "../../../../shared/session/recent-session.ts";
import { messageTimeLabel } from "../../../runtime/time-labels.ts";
import { currentLanguage } from "../../../texts/texts.ts";
import { t } from "../texts.ts";

export const lifecycleLabel = (state: SessionLifecycleState, isCancelled = false): string =>
  t(`lifecycle.${isCancelled ? "cancelled" : state}`);

/** The host names a thread by its folder until somebody finds a better title. */
export const threadTitle = ({ title, workspacePath }: { title: string; workspacePath: string }): string =>
  title === `New task for ${displayNameForPath(workspacePath)}` ? t("contextThread") : title;

/** The title without the phrase of courtesy and the long path with which a first prompt often begins. */
export function compactThreadTitle(title: string): string {
  const compact = title
    .replace(/^@?"?[a-z]:\\[^，。,.]{8,}/i, t("sidebar.localDocument"))
    .replace(/^\s*请?帮我/, "")
    .replace(/\s+/g, " ")
    .trim()
    .replace(/\.{3}$/, "")
    .trim();
  return compact || t("contextThread");
}

/** A name that the user gave is shown as it is. */
export const listedThreadTitle = (session: RecentSessionSummary): string =>
  session.isNamed ? session.title : compactThreadTitle(threadTitle(session));

const minute = 60_000;
const hour = 60 * minute;
const day = 24 * hour;

/** How long ago, up to a day; then the date. */
export function formatSessionTime(updatedAt: string, now = Date.now()): string {
  const time = Date.parse(updatedAt);
  if (Number.isNaN(time)) return "";
  const age = now - time;
  if (age < minute) return t("time.now");
  if (age < hour) return t("time.minutes", { count: Math.floor(age / minute) });
  if (age < day) return t("time.hours", { count: Math.floor(age / hour) });
  return dateFormat(new Date(time).getFullYear() === new Date(now).getFullYear()).format(time);
}

/** Made once, since making one takes longer than drawing the whole list. */
const dateFormats = new Map<string, Intl.DateTimeFormat>();

function dateFormat(isThisYear: boolean): Intl.DateTimeFormat {
  const language = currentLanguage();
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

export const formatFullSessionTime = (updatedAt: string): string =>
  Number.isNaN(Date.parse(updatedAt)) ? updatedAt : messageTimeLabel(updatedAt);
