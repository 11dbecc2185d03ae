/*
 * Swaps the image studio's state for a blank one and returns a closure that can undo the swap.
 * What is to come back is noted first; then counters are raised, dialogs closed and timers
 * stopped, and only after that is fresh state put in and drawn. The closure works on the same
 * studio object, so it looks at what has happened there since before it restores anything.
 */
import { cancelPromptCorvantaGenerationConfirmation } from "../billing/confirm-generation.ts";
import { closePromptCorvantaRedeemDialog } from "../billing/redeem-dialog.ts";
import { applyPromptCorvantaImageProgress } from "../generation/apply-progress.ts";
import { resetImageLibrary } from "../library/screen/library-state.ts";
import { resetImagePictures } from "../references/pictures-state.ts";
import { createImageResultsState } from "../results/results-state.ts";
import { createImageRevisionState } from "../revision/revision-state.ts";
import { clearPromptCorvantaTaskExpandTimer } from "../tasks/card-expansion.ts";
import { removePromptFields } from "../tasks/prompt-field.ts";
import { closePromptCorvantaTaskRemoveDialog } from "../tasks/remove-dialog.ts";
import { isBlankTask } from "../tasks/task-queue.ts";
import type { ImageStudio } from "./image-studio.ts";
import { createInitialPromptCorvantaPanelState } from "./panel-state.ts";

/**
 * Empties the studio for another account: whatever is under way finds its counter moved, and touches nothing. The returned
 * function puts everything back, for the account's return.
 */
export function resetPromptCorvantaAccount(studio: ImageStudio): () => void {
  const replaced = studio.panelState;

  // Taken before the Object.assign below lays fresh revision state over the studio.
  const { promptCorvantaTaskAiCollaborations, promptCorvantaImageRevisionOrigins, hasTakenUpImageDrafts } = studio;
  const revisions = { promptCorvantaTaskAiCollaborations, promptCorvantaImageRevisionOrigins, hasTakenUpImageDrafts };

  studio.imageAccountGeneration++;
  studio.imageCreditSequence++;
  studio.imageHistoryLoadSequence++;
  studio.promptCorvantaImageExactOpenSequence++;
  resetImagePictures(studio);
  resetImageLibrary(studio);
  cancelPromptCorvantaGenerationConfirmation();
  closePromptCorvantaRedeemDialog(studio);
  closePromptCorvantaTaskRemoveDialog(studio);
  clearPromptCorvantaTaskExpandTimer(studio);
  // A save that is still waiting would otherwise run after the reset, when the drafts it was meant
  // for are gone from the studio.
  clearTimeout(studio.imageDraftSaveTimer);
  removePromptFields(studio, () => true);
  studio.promptCorvantaExpandedTaskId = null;
  // An account may come back long after its batch has ended.
  const { endedBatches } = studio;
  Object.assign(studio, createImageRevisionState(), createImageResultsState(), { endedBatches });
  // A new object takes the place of the old one, which stays intact in `replaced` for the return.
  studio.panelState = createInitialPromptCorvantaPanelState();
  studio.render(false);

  return () => {
    // Once a task in the new list has content, putting the old list back would erase it, so the
    // undo does nothing.
    if (!studio.panelState.creator.tasks.every(isBlankTask)) return;
    Object.assign(studio, revisions);
    studio.panelState = replaced;
    // The old panel state must be in place by now, as progress is applied to its tasks. A batch
    // that ended in the meantime has its items in endedBatches, which the reset carried over; a
    // batch without an entry is left as it was.
    for (const batchId of replaced.creator.activeBatchIds) {
      const items = studio.endedBatches.get(batchId);
      if (items) applyPromptCorvantaImageProgress(studio, { batchId, items });
    }
    studio.render(false);
  };
}
