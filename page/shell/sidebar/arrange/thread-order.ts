import { commandWorkspaceKey } from "../../../../shared/paths.ts";
import type { RecentSessionSummary } from "../../../../shared/session/recent-session.ts";
import type { ThreadMeta } from "../../state/sidebar.ts";
import { state } from "../../state.ts";
import { persistThreadMeta, placeOf, threadMeta } from "../marks-store.ts";
import { promoteId } from "./moved-ids.ts";

/**
 * Pinned threads come first, archived ones last. Threads that the user never moved come before the others, in
 * the host's order.
 */
export function sortedThreadSessions(threads: readonly RecentSessionSummary[]): RecentSessionSummary[] {
  const group = ({ pinned, archived }: ThreadMeta) => (pinned ? 0 : 2) + (archived ? 1 : 0);
  const place = (mark: ThreadMeta) => placeOf(mark, Number.NEGATIVE_INFINITY);
  return threads.toSorted((left, right) => {
    const [one, other] = [threadMeta(left.id), threadMeta(right.id)];
    // Two threads without a place differ by no number at all.
    return group(one) - group(other) || place(one) - place(other) || 0;
  });
}

/** Puts a thread first in its workspace, as after work in it. The caller draws. */
export function promoteSidebarSessionToWorkspaceTop(workspacePath: string, sessionId: string): void {
  const { recentSessions = [], defaultWorkspacePath = "" } = state.bootstrap ?? {};
  const groupOf = (path: string) => commandWorkspaceKey(path) || commandWorkspaceKey(defaultWorkspacePath);
  const threads = recentSessions.filter((thread) => groupOf(thread.workspacePath) === groupOf(workspacePath));
  const ids = sortedThreadSessions(threads).map(({ id }) => id);
  if (!ids.includes(sessionId)) ids.push(sessionId);
  const promoted = promoteId(ids, sessionId);
  if (promoted) reorderSidebarSessions(promoted);
}

/** A workspace's threads as a drop counts them: those that were never moved come last. */
export function threadsInDropOrder(workspacePath: string): string[] {
  const place = (id: string) => placeOf(threadMeta(id), Number.MAX_SAFE_INTEGER);
  return (state.bootstrap?.recentSessions ?? [])
    .filter((thread) => thread.workspacePath === workspacePath)
    .map(({ id }) => id)
    .sort((one, other) => place(one) - place(other));
}

/** Makes the given sequence the saved one. The caller draws. */
export function reorderSidebarSessions(ids: readonly string[]): void {
  const ordered = ids.map((id, order) => [id, { ...threadMeta(id), order }]);
  state.threadMeta = { ...state.threadMeta, ...Object.fromEntries(ordered) };
  persistThreadMeta();
}
