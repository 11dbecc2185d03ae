import { displayNameForPath } from "../../../../shared/paths.ts";
import type { SessionLifecycleState } from "../../../../shared/session/progress/runtime-summary.ts";
import type { RecentSessionSummary } from "../../../../shared/session/recent-session.ts";
import { messageTimeLabel } from "../../../runtime/time-labels.ts";
import { t } from "../texts.ts";

export const lifecycleLabel = (state: SessionLifecycleState, isCancelled = false): string =>
  t(`lifecycle.${isCancelled ? "cancelled" : state}`);

/** The host names a thread by its folder until somebody finds a better title: its first prompt, which may call a skill. */
export const threadTitle = ({ title, workspacePath }: { title: string; workspacePath: string }): string =>
  title === `New task for ${displayNameForPath(workspacePath)}`
    ? t("contextThread")
    : title.replace(/^\/[a-z][\w-]*\s+(?=\S)/i, "");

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

const studioPrefix = "Prompt Corvanta · ";

/** What follows the studio's name in the title of a thread that it made; null for any other thread. */
export function orderedInStudio({ title, isNamed }: RecentSessionSummary): string | null {
  const order = title.startsWith(studioPrefix) && !isNamed && title.slice(studioPrefix.length).trim();
  return order ? compactThreadTitle(order) : null;
}

export const formatFullSessionTime = (updatedAt: string): string =>
  Number.isNaN(Date.parse(updatedAt)) ? updatedAt : messageTimeLabel(updatedAt);
