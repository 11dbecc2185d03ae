// What the entries into the creator have in common: a task takes the place of what was there, and the creator shows it.
import { defineTexts } from "../../../texts/texts.ts";
import { refreshPromptCorvantaCredits } from "../billing/balance.ts";
import { refreshPromptCorvantaImageHistory } from "../history/refresh-history.ts";
import { copiesOf, type ImageStudio, notifyPromptCorvanta, updateCreator, updateTask } from "../studio/image-studio.ts";
import {
  type ImageResultItem,
  type ImageTask,
  promptCorvantaHasActiveTasks,
  type ReferenceImage,
} from "../tasks/image-task.ts";

const t = defineTexts({
  full: { "zh-CN": "最多保留 4 个待处理任务", "en-US": "There is room for 4 tasks at most" },
});

export const notifyFull = (studio: ImageStudio): void => notifyPromptCorvanta(studio, t("full"));

/**
 * `selected` should be one of `tasks`, since the creator finds it there by its id.
 */
interface Shown {
  tasks: ImageTask[];
  selected: ImageTask;
  /** The picture that the task goes on from. */
  source: ImageResultItem | null;
  dirty: boolean;
}

/**
 * The view and the creator's state are complete before the render. The balance, the history and
 * the pictures are fetched after it without being awaited, so the task shows at once.
 */
export function showInCreator(studio: ImageStudio, { tasks, selected, source, dirty }: Shown): void {
  const { creator } = studio.panelState;
  // A picture that is already among the results is not added twice, and without a source nothing
  // is added.
  const isNew = source && creator.results.every(({ id }) => id !== source.id);
  studio.referenceTarget = undefined;
  studio.panelState = { ...studio.panelState, activeView: "creator" };
  updateCreator(studio, {
    activeStep: "prompt",
    ...copiesOf(selected),
    count: 1,
    outputLabel: "4K",
    dirty,
    hasResults: creator.hasResults || source !== null,
    isGenerating: promptCorvantaHasActiveTasks(tasks),
    regeneratingItemId: null,
    pendingReplacement: null,
    results: isNew ? [...creator.results, { ...source }] : [...creator.results],
    tasks,
    selectedTaskId: selected.id,
    history: { ...creator.history, view: "current" },
  });
  studio.render();
  void refreshPromptCorvantaCredits(studio);
  void refreshPromptCorvantaImageHistory(studio);
  void hydratePromptCorvantaContinuationReferences(studio, selected.referenceImages);
}

/** Reads the pictures of references that came as paths, one after another. */
export async function hydratePromptCorvantaContinuationReferences(
  studio: ImageStudio,
  references: readonly ReferenceImage[],
): Promise<void> {
  const account = studio.imageAccountGeneration;
  for (const { id, path } of references.filter(({ dataUrl }) => !dataUrl)) {
    // A failed read becomes null, which skips this reference further down, whereas an empty answer
    // ends the whole run.
    const dataUrl = await studio.page.api.readImageDataUrl(path).catch(() => null);
    if (account !== studio.imageAccountGeneration || dataUrl === "") return;
    // The holders are looked up after each read, since tasks can change during it. Several tasks
    // may hold the same reference, and one read then serves them all.
    const holders = studio.panelState.creator.tasks.filter((task) => task.referenceImages.some((one) => one.id === id));
    if (holders.length === 0) return;
    if (dataUrl === null) continue;
    for (const task of holders) {
      const referenceImages = task.referenceImages.map((one) => (one.id === id ? { ...one, dataUrl } : one));
      updateTask(studio, task.id, { referenceImages });
    }
    // Drawn after each picture, so that the first ones don't wait for the last.
    studio.render(false);
  }
}
