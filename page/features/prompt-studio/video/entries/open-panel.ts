import { refreshCredits } from "../results/credits.ts";
import { refreshHistory } from "../results/refresh-history.ts";
import { deferVideoDraftNavigation } from "../saved-drafts/draft-navigation.ts";
import { createInitialState } from "../saved-drafts/initial-state.ts";
import type { VideoStudio } from "../studio.ts";
import { restorePromptCorvantaVideoRevisionDraft } from "./recover-draft.ts";

/** Shows the studio as the user left it; with `reset`, an empty one. */
export function openPromptCorvantaVideoPanel(studio: VideoStudio, { reset = false } = {}): void {
  if (reset) {
    const openAgain = () => {
      // Otherwise the draft that was just saved would come straight back.
      studio.promptCorvantaVideoRevisionRecoveryAttempted = true;
      openPromptCorvantaVideoPanel(studio, { reset });
    };
    if (deferVideoDraftNavigation(studio, openAgain)) return;
    studio.selectedJobCleanup?.();
    studio.promptCorvantaVideoExactOpenSequence++;
    studio.state = { ...createInitialState(), history: { ...studio.state.history, view: "current" } };
    studio.promptCorvantaVideoReferenceEpoch++;
  }
  studio.showView();
  studio.render();
  void refreshCredits(studio);
  // One after the other, or chance would decide which of them fills an empty studio.
  void restorePromptCorvantaVideoRevisionDraft(studio).then(() => refreshHistory(studio));
}
