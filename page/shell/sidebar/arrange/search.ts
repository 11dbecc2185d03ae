import type { SessionLifecycleState } from "../../../../shared/session/progress/runtime-summary.ts";
import type { RecentSessionSummary } from "../../../../shared/session/recent-session.ts";
import { state } from "../../state.ts";
import { lifecycleLabel, threadTitle } from "./thread-labels.ts";

/** What the list and the full record of a thread have in common, and what only one of them knows. */
export interface SearchableThread {
  title: string;
  summary?: string;
  workspaceName?: string;
  workspacePath: string;
  updatedAt?: string;
  lifecycleState: SessionLifecycleState;
}

/** While the user searches, every workspace is unfolded and lists all the threads that match. */
export const isSearching = (): boolean => state.threadSearchQuery.trim() !== "";

export function buildThreadSearchHaystack(thread: SearchableThread): string {
  const { summary = "", workspaceName = "", workspacePath, updatedAt = "", lifecycleState } = thread;
  return [threadTitle(thread), summary, workspaceName, workspacePath, updatedAt, lifecycleLabel(lifecycleState)]
    .join(" ")
    .toLowerCase();
}

/** The threads whose list entry or messages hold every word of the query. */
export function threadsThatMatch(threads: readonly RecentSessionSummary[]): RecentSessionSummary[] {
  const words = state.threadSearchQuery.toLowerCase().split(/\s+/);
  const found = new Set(state.threadSearchFoundIds);
  return threads.filter((thread) => {
    if (found.has(thread.id)) return true;
    const haystack = buildThreadSearchHaystack(thread);
    return words.every((word) => haystack.includes(word));
  });
}
