// A result becomes the start of a new task.
import { MAX_PROMPT_CORVANTA_REFERENCE_IMAGES } from "../../../../shared/media/reference-limits.ts";
import { displayNameForPath } from "../../../../shared/paths.ts";
import { renderPromptCorvantaStatus } from "../generation/status-line.ts";
import {
  editableTask,
  notifyPromptCorvantaReferenceFailure,
  whilePreparingReferences,
} from "../references/add-references.ts";
import {
  appendPromptCorvantaReferenceImages,
  buildPromptCorvantaContinuationDraft,
} from "../references/reference-image.ts";
import { materializePromptCorvantaReferenceFromPath } from "../references/take-in-files.ts";
import { openPromptCorvantaContinuation } from "../revision/continue-image.ts";
import { type ImageStudio, notifyPromptCorvanta, updateCreator, updateTask } from "../studio/image-studio.ts";
import { selectPromptCorvantaTaskWithState } from "../tasks/edit-tasks.ts";
import { createPromptCorvantaTask, type ImageResultItem, type ImageTask } from "../tasks/image-task.ts";
import { appendPromptCorvantaTask } from "../tasks/task-queue.ts";
import { t as taskTexts } from "../tasks/texts.ts";
import { t } from "./texts.ts";

/**
 * Opens a task for the result, then adds the picture to that task's references. If the result can
 * be continued, the continuation supplies the task; otherwise a new one is started with the
 * result's prompt. Either way may refuse by returning false, and then nothing more happens.
 */
export async function usePromptCorvantaResultAsReference(studio: ImageStudio, item: ImageResultItem): Promise<void> {
  const account = studio.imageAccountGeneration;
  const canContinue = buildPromptCorvantaContinuationDraft(item) !== null;
  if (!(canContinue ? openPromptCorvantaContinuation : startWithResult)(studio, item)) return;
  // Read only now, because the step before has selected the task that the picture is meant for.
  // The id is kept so that a change of selection during the wait doesn't send the picture
  // elsewhere.
  const taskId = studio.panelState.creator.selectedTaskId;
  const isCurrent = () => account === studio.imageAccountGeneration;
  // The same for each press, so that a task takes the picture only once.
  const referenceId = `result-reference-${item.id}`;
  if (editableTask(studio, taskId)?.referenceImages.some(({ id }) => id === referenceId)) {
    return renderPromptCorvantaStatus(studio, t("usedAsReference"));
  }
  const reference = await whilePreparingReferences(studio, () =>
    materializePromptCorvantaReferenceFromPath(
      studio.page.api,
      item.path,
      displayNameForPath(item.path),
      (name, reason) => isCurrent() && notifyPromptCorvantaReferenceFailure(studio, name, reason),
    ),
  );
  // Looked up again after the wait: the task may have been edited or removed meanwhile, and the
  // list of references read before it would be out of date.
  const task = editableTask(studio, taskId);
  if (!isCurrent() || !reference || !task) return;
  const { images, rejectedCount } = appendPromptCorvantaReferenceImages(task.referenceImages, [
    { ...reference, id: referenceId },
  ]);
  // The task counts as a draft again, and an earlier error no longer applies to its new contents.
  updateTask(studio, taskId, { referenceImages: images, status: "draft", errorMessage: null });
  updateCreator(studio, { activeStep: "prompt", dirty: true });
  const max = MAX_PROMPT_CORVANTA_REFERENCE_IMAGES;
  renderPromptCorvantaStatus(studio, rejectedCount > 0 ? t("referencesFull", { max }) : t("usedAsReference"));
}

function startWithResult(studio: ImageStudio, item: ImageResultItem): boolean {
  const { prompt = "", promptCorvanta } = item;
  const aspectRatio = promptCorvanta?.aspectRatio ?? studio.panelState.creator.aspectRatio;
  const inspiration = promptCorvanta?.inspiration ?? null;
  return startTask(studio, createPromptCorvantaTask({ prompt, aspectRatio, inspiration, result: item }));
}

function startTask(studio: ImageStudio, task: ImageTask): boolean {
  const tasks = appendPromptCorvantaTask(studio.panelState.creator.tasks, task);
  // The task is found by the identity of its result. If the list comes back without it, the user
  // is told of the limit and the panel stays as it was.
  const started = tasks.find(({ result }) => result === task.result);
  if (!started) {
    notifyPromptCorvanta(studio, taskTexts("taskLimit"));
    return false;
  }
  studio.panelState = { ...studio.panelState, activeView: "creator" };
  updateCreator(studio, { activeStep: "prompt" });
  selectPromptCorvantaTaskWithState(studio, tasks, started.id);
  return true;
}
