/*
 * Finds one job's entry in its thread or in the studio's history and puts that film on screen,
 * unless the current draft can't be left. Reading the entries and flushing the draft both take
 * time, so after each wait the navigation begun at the start must still be the current one. A
 * result that is already open only has its record renewed. Any other is restored over the state,
 * and the answer is then read from what the gallery shows.
 */
import { collectPromptCorvantaVideoHistoryForSession } from "../results/collect-history.ts";
import { readHistory } from "../results/read-history.ts";
import { type ResultAttention, restoreHistoryResult } from "../results/restore-result.ts";
import { jobIdOf, promptCorvantaVideoResultTargetForEntry, terminalHistoryEntry } from "../results/result-state.ts";
import { beginNavigation, videoDraftNavigationBlocked } from "../saved-drafts/draft-navigation.ts";
import { flushVideoDraft } from "../saved-drafts/save-draft.ts";
import type { VideoResultTarget, VideoStudio } from "../studio.ts";
import type { PromptCorvantaVideoHistoryEntry } from "../video-records.ts";

/** Shows exactly one job's result. Resolves to false if it isn't to be seen afterwards. */
export async function openPromptCorvantaVideoResult(
  studio: VideoStudio,
  target: { jobId: string; sessionId: VideoResultTarget["sessionId"] | null },
  attention?: ResultAttention,
): Promise<boolean> {
  const isCurrent = beginNavigation(studio);
  const entries = await entriesOf(studio, target.sessionId);
  if (!isCurrent() || !entries) return false;
  // A null session accepts the job in whichever thread it lies. If two threads hold the same job
  // id, there are two matches, and the call refuses rather than pick one.
  const matches = entries.filter(
    ({ sessionId, item }) =>
      item.promptCorvanta?.jobId === target.jobId && (target.sessionId === null || target.sessionId === sessionId),
  );
  const [entry] = matches;
  if (!entry || matches.length > 1) return false;

  // No flush is needed on this path: the draft's fields stay as they are, and just the result is
  // replaced by the entry that was read now.
  if (currentExactTerminalResultIsOpen(studio, entry)) {
    studio.state = { ...studio.state, result: entry.item };
    studio.renderGallery();
    const viewed = promptCorvantaVideoResultTargetForEntry(entry);
    if (viewed) studio.options.onResultViewed?.(viewed);
    return true;
  }
  // Checked on both sides of the flush, as navigation may become blocked during the wait.
  if (videoDraftNavigationBlocked(studio) || !(await flushVideoDraft(studio))) return false;
  if (!isCurrent() || videoDraftNavigationBlocked(studio)) return false;
  restoreHistoryResult(studio, entry, attention);
  return isOnDisplay(studio, entry);
}

async function entriesOf(
  studio: VideoStudio,
  sessionId: string | null,
): Promise<PromptCorvantaVideoHistoryEntry[] | null> {
  const { loadSession } = studio.options;
  if (!loadSession || sessionId === null) return readHistory(studio);
  // A thread that fails to load, or that comes back under another id, gives null, and the opening
  // ends with false.
  const session = await loadSession(sessionId).catch(() => null);
  return session?.id === sessionId ? collectPromptCorvantaVideoHistoryForSession(session) : null;
}

export function currentExactTerminalResultIsOpen(studio: VideoStudio, entry: PromptCorvantaVideoHistoryEntry): boolean {
  const { history, result } = studio.state;
  const { item } = entry;
  return (
    history.view === "current" &&
    terminalHistoryEntry(entry) &&
    result?.id === item.id &&
    result.path === item.path &&
    result.status === item.status &&
    jobIdOf(result) === jobIdOf(item) &&
    result.sessionId === entry.sessionId &&
    isOnDisplay(studio, entry)
  );
}

/** The gallery's marks tell what was really drawn. */
function isOnDisplay({ elements }: VideoStudio, { sessionId, item }: PromptCorvantaVideoHistoryEntry): boolean {
  const { gallery } = elements;
  return (
    gallery.dataset.currentPromptVideoJob === jobIdOf(item) &&
    gallery.dataset.currentPromptVideoSession === sessionId &&
    gallery.querySelector(".prompt-corvanta-video-result-card") !== null
  );
}
