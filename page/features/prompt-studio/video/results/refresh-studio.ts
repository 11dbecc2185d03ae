import type { VideoStudio } from "../studio.ts";
import { refreshCredits } from "./credits.ts";
import { readHistory } from "./read-history.ts";

/** Begins to read the balance and the history anew. Nothing waits for it. */
export function refreshStudio(studio: VideoStudio): void {
  void refreshCredits(studio);
  void readHistory(studio);
}
