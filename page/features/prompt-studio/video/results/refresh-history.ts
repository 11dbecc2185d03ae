/*
 * Joins reading the history with restoring a result from it. A failed or overtaken read gives
 * null, which passes through to the caller and restores nothing.
 */
import { promptCorvantaVideoCreatorIsBlank } from "../saved-drafts/initial-state.ts";
import type { VideoStudio } from "../studio.ts";
import type { PromptCorvantaVideoHistoryEntry } from "../video-records.ts";
import { readHistory } from "./read-history.ts";
import { restoreHistoryResult } from "./restore-result.ts";
import { terminalHistoryEntry } from "./result-state.ts";

/** Reads the history, and shows its newest settled result if the studio is empty. */
export async function refreshHistory(studio: VideoStudio): Promise<PromptCorvantaVideoHistoryEntry[] | null> {
  const fresh = await readHistory(studio);
  const newest = fresh?.find(terminalHistoryEntry);
  // Checked after the read, because the user may have begun a draft or opened the list meanwhile.
  if (newest && studio.state.history.view === "current" && promptCorvantaVideoCreatorIsBlank(studio)) {
    restoreHistoryResult(studio, newest);
  }
  return fresh;
}
