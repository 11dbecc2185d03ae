/*
 * Turns threads into the words that the sidebar shows for them. The rules for titles lie in the
 * shared module; here they get the page's words for a new chat and a local document.
 */
import type { SessionLifecycleState } from "../../../../shared/session/progress/runtime-summary.ts";
import type { RecentSessionSummary } from "../../../../shared/session/recent-session.ts";
import * as titles from "../../../../shared/session/thread-title.ts";
import { messageTimeLabel } from "../../../runtime/time-labels.ts";
import { t } from "../texts.ts";

export const lifecycleLabel = (state: SessionLifecycleState, isCancelled = false): string =>
  t(`lifecycle.${isCancelled ? "cancelled" : state}`);

/**
 * Built anew for each title, so that a change of language takes effect at once.
 */
const titleWords = (): titles.TitleWords => ({
  newChat: t("contextThread"),
  localDocument: t("sidebar.localDocument"),
});

export const threadTitle = (thread: Parameters<typeof titles.threadTitle>[0]): string =>
  titles.threadTitle(thread, titleWords());

export const compactThreadTitle = (title: string): string => titles.compactThreadTitle(title, titleWords());

export const listedThreadTitle = (thread: RecentSessionSummary): string =>
  titles.listedThreadTitle(thread, titleWords());

/**
 * Ends in a blank, and is also put before a prompt to recognise the threads of a drama's shots.
 */
export const studioPrefix = "Prompt Corvanta · ";

/** What follows the studio's name in the title of a thread that it made; null for any other thread. */
export function orderedInStudio({ title, isNamed }: RecentSessionSummary): string | null {
  // False for a thread without the prefix or with a name of its own, and "" if nothing follows the
  // prefix; both end as null.
  const order = title.startsWith(studioPrefix) && !isNamed && title.slice(studioPrefix.length).trim();
  return order ? compactThreadTitle(order) : null;
}

export const formatFullSessionTime = (updatedAt: string): string =>
  Number.isNaN(Date.parse(updatedAt)) ? updatedAt : messageTimeLabel(updatedAt);
