// The ways into the image studio.
import type { ImageAspectRatio } from "../../../../shared/media/image-sizes.ts";
import { refreshPromptCorvantaCredits } from "../billing/balance.ts";
import { reportShownResult } from "../history/name-results.ts";
import { refreshPromptCorvantaImageHistory } from "../history/refresh-history.ts";
import { readFavoritesOfVisit, readPromptCorvantaFavorites } from "../library/favourites.ts";
import { DEFAULT_PROMPT_CORVANTA_EXPLORE_STATE } from "../library/model/filters.ts";
import { restorePromptCorvantaImageRevisionDrafts } from "../revision/restore-image-drafts.ts";
import { selectPromptCorvantaTaskWithState } from "../tasks/edit-tasks.ts";
import {
  createPromptCorvantaTask,
  hasPrompt,
  type ImageTask,
  PROMPT_CORVANTA_PENDING_TASK_LIMIT,
} from "../tasks/image-task.ts";
import { focusPromptCorvantaTaskEditor } from "../tasks/prompt-field.ts";
import { isBlankTask } from "../tasks/task-queue.ts";
import { type ImageStudio, notifyPromptCorvanta, updateCreator, updateLibrary } from "./image-studio.ts";
import { t } from "./texts.ts";

/** So many orders of the recommended cases take turns. */
const RECOMMENDATION_SEEDS = 16;

/** For the library, when the panel comes into sight again: it begins anew, with other recommendations. */
export function beginExploreSession(studio: ImageStudio): void {
  const { recommendationSeed } = studio.panelState.library;
  updateLibrary(studio, {
    favoriteSlugs: readPromptCorvantaFavorites(studio),
    expandedSlug: null,
    scrollTop: 0,
    visibleLimit: DEFAULT_PROMPT_CORVANTA_EXPLORE_STATE.visibleLimit,
    recommendationSeed: studio.promptLibraryHasOpened ? (recommendationSeed + 1) % RECOMMENDATION_SEEDS : 0,
    anchor: null,
  });
  studio.promptLibraryHasOpened = true;
}

/** The creator comes into sight, with the tasks and results that it had. Each reading tells of its own failure. */
export function openPromptCorvantaPanel(studio: ImageStudio): void {
  const { credit } = studio.panelState;
  studio.panelState = { ...studio.panelState, activeView: "creator", credit: { ...credit, status: "loading" } };
  readFavoritesOfVisit(studio);
  void refreshPromptCorvantaCredits(studio);
  // The drafts first: a creator that has taken up an earlier batch is no longer free for them.
  void restorePromptCorvantaImageRevisionDrafts(studio).then(() => refreshPromptCorvantaImageHistory(studio));
  reportShownResult(studio);
}

/** Puts a prompt into a draft of its own. Returns null, and says why, if it can't. The caller shows the studio. */
export function openPromptCorvantaDraftPrompt(
  studio: ImageStudio,
  prompt: string,
  aspectRatio?: ImageAspectRatio,
): ImageTask | null {
  const { tasks } = studio.panelState.creator;
  const blank = tasks.find(isBlankTask);
  const task = createPromptCorvantaTask({
    prompt,
    ...(aspectRatio && { aspectRatio }),
    ...(blank && { id: blank.id }),
  });
  if (!hasPrompt(task)) return null;
  const isFull = tasks.filter(({ status }) => status !== "completed").length >= PROMPT_CORVANTA_PENDING_TASK_LIMIT;
  if (!blank && isFull) {
    notifyPromptCorvanta(studio, t("tasksFull"));
    return null;
  }
  studio.panelState = { ...studio.panelState, activeView: "creator" };
  studio.promptCorvantaExpandedTaskId = task.id;
  studio.promptCorvantaTaskExpandSuppressedId = null;
  const { history } = studio.panelState.creator;
  updateCreator(studio, { activeStep: "prompt", count: 1, history: { ...history, view: "current" } });
  const changed = blank ? tasks.map((kept) => (kept === blank ? task : kept)) : [...tasks, task];
  selectPromptCorvantaTaskWithState(studio, changed, task.id);
  focusPromptCorvantaTaskEditor(studio, task.id);
  return task;
}
