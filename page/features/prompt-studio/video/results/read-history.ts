import type { PromptCorvantaVideoState, VideoStudio } from "../studio.ts";
import type { PromptCorvantaVideoHistoryEntry } from "../video-records.ts";
import { isVisibleTo, mergeHistory } from "./visible-history.ts";

/** Brings the list up to date. Returns what was read, or null if it failed or a later read has begun. */
export async function readHistory(studio: VideoStudio): Promise<PromptCorvantaVideoHistoryEntry[] | null> {
  const { loadHistory, loadAccountTasks } = studio.options;
  if (!loadHistory) return null;
  const sequence = ++studio.historyLoadSequence;
  const isLatest = () => sequence === studio.historyLoadSequence;
  update({ status: "loading" });
  try {
    const [entries, receipts] = await Promise.all([loadHistory(), loadAccountTasks?.().catch(() => []) ?? []]);
    if (!isLatest()) return null;
    const fresh = entries.filter((entry) => isVisibleTo(receipts, entry));
    update({ status: "ready", entries: mergeHistory(fresh, studio.state.history.entries, receipts) });
    return fresh;
  } catch {
    // The list says that it isn't available.
    if (isLatest()) update({ status: "unavailable" });
    return null;
  }

  function update(changes: Partial<PromptCorvantaVideoState["history"]>): void {
    const { state } = studio;
    studio.state = { ...state, history: { ...state.history, ...changes } };
    if (state.history.view === "history") studio.render();
  }
}
