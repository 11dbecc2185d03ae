import { type ImageStudio, updateCreator } from "../studio/image-studio.ts";
import type { CreatorSlice } from "../studio/panel-state.ts";
import { promptCorvantaHasActiveTasks } from "../tasks/image-task.ts";
import { isBlankTask } from "../tasks/task-queue.ts";
import {
  type ImageAttention,
  type ImageBatch,
  promptCorvantaImageBatchIsTerminal,
  promptCorvantaImageHistoryBatches,
  promptCorvantaImageResultSourceFor,
  promptCorvantaImageResultTargetForBatch,
} from "./result-batches.ts";

/** Shows a finished batch as the current results. */
export function restorePromptCorvantaImageBatch(
  studio: ImageStudio,
  batch: ImageBatch,
  attention?: ImageAttention,
): void {
  const { history } = studio.panelState.creator;
  studio.panelState = { ...studio.panelState, activeView: "creator" };
  updateCreator(studio, {
    activeStep: "results",
    hasResults: true,
    results: itemsOf(batch),
    resultSource: promptCorvantaImageResultSourceFor(batch, attention),
    history: { ...history, view: "current" },
  });
  studio.render();
  reportViewed(studio, batch);
}

export const itemsOf = ({ entries }: ImageBatch) => entries.map(({ item }) => ({ ...item }));

export function reportViewed(studio: ImageStudio, batch: ImageBatch): void {
  const target = promptCorvantaImageResultTargetForBatch(batch);
  if (target) studio.options.onResultViewed(target);
}

/** Takes up the newest finished batch while the user looks at a creator that holds nothing. Returns true if there was one. */
export function restoreNewestPromptCorvantaImageBatchIfEligible(studio: ImageStudio): boolean {
  const { activeView, creator } = studio.panelState;
  const isShown = activeView === "creator" && !studio.page.whileShown().aborted;
  if (!isShown || creator.history.view !== "current" || !promptCorvantaImageRecoveryEligible(creator)) return false;
  const newest = promptCorvantaImageHistoryBatches(creator.history.entries).find(promptCorvantaImageBatchIsTerminal);
  if (newest) restorePromptCorvantaImageBatch(studio, newest);
  return newest !== undefined;
}

/** True while the creator holds neither results nor anything that the user has put into it. */
export const promptCorvantaImageRecoveryEligible = ({ results, tasks }: CreatorSlice): boolean =>
  results.length === 0 && tasks.every(isBlankTask);

export const promptCorvantaImageWorkIsActive = ({ panelState: { creator } }: ImageStudio): boolean =>
  creator.batchTaskIds.size > 0 || promptCorvantaHasActiveTasks(creator.tasks);
