// What the user does to the list of tasks.
import { isLockedTask } from "../generation/generate-button.ts";
import { dismissPromptCorvantaImageRevisionDraft } from "../revision/save-draft.ts";
import { copiesOf, type ImageStudio, notifyPromptCorvanta, updateCreator, updateTask } from "../studio/image-studio.ts";
import {
  createPromptCorvantaTask,
  type ImageTask,
  isActiveTask,
  isPendingTask,
  isPromptCorvantaTaskEditable,
  PROMPT_CORVANTA_PENDING_TASK_LIMIT,
  promptCorvantaPendingTaskCount,
} from "./image-task.ts";
import { t } from "./texts.ts";

const taskOf = ({ panelState }: ImageStudio, taskId: string): ImageTask | undefined =>
  panelState.creator.tasks.find(({ id }) => id === taskId);

/** Does nothing if the task is gone. */
export function selectPromptCorvantaTask(studio: ImageStudio, taskId: string): void {
  const task = taskOf(studio, taskId);
  if (!task) return;
  studio.panelState = { ...studio.panelState, activeView: "creator" };
  // The copies change in the same update as the id, so the creator's own members don't lag behind
  // the selected task.
  updateCreator(studio, { selectedTaskId: taskId, ...copiesOf(task), dirty: isPromptCorvantaTaskEditable(task) });
  studio.render();
}

/** Puts a list in place of the old one, and selects one of its tasks, or else the first. */
export function selectPromptCorvantaTaskWithState(
  studio: ImageStudio,
  tasks: readonly ImageTask[],
  taskId: string | undefined,
): void {
  const task = tasks.find(({ id }) => id === taskId) ?? tasks[0];
  // An empty list changes nothing, so the stored list and its selection stay valid.
  if (!task) return;
  const dirty = isPromptCorvantaTaskEditable(task);
  updateCreator(studio, { tasks: [...tasks], selectedTaskId: task.id, ...copiesOf(task), dirty });
  studio.render();
}

/** A failed task becomes a draft again with its first letter. */
export function updatePromptCorvantaTaskPrompt(studio: ImageStudio, taskId: string, prompt: string): void {
  const task = taskOf(studio, taskId);
  if (!task || !isPromptCorvantaTaskEditable(task) || isLockedTask(studio, task)) return;
  updateTask(studio, taskId, { prompt, status: "draft", errorMessage: null });
  updateCreator(studio, { dirty: true });
  // `false`, because typing must redraw the creator without opening a tab.
  studio.render(false);
}

/** Completed and failed tasks make room for the new one. */
export function addPromptCorvantaTask(studio: ImageStudio): void {
  const { tasks } = studio.panelState.creator;
  // Only pending tasks count here, so a long list of completed ones doesn't stop a new draft.
  if (promptCorvantaPendingTaskCount(tasks) >= PROMPT_CORVANTA_PENDING_TASK_LIMIT) {
    notifyPromptCorvanta(studio, t("taskLimit"));
    return;
  }
  const task = createPromptCorvantaTask();
  // Has to come before the call below, whose render opens the tab that `activeView` names.
  studio.panelState = { ...studio.panelState, activeView: "creator" };
  // With a limit of 4, three pending and two completed tasks become a list of four: the three and
  // the new one.
  selectPromptCorvantaTaskWithState(studio, [...tasks.filter(isPendingTask), task], task.id);
}

export function removePromptCorvantaTask(studio: ImageStudio, taskId: string): void {
  const task = taskOf(studio, taskId);
  // A task that is still active stays in the list, as does its card.
  if (!task || isActiveTask(task)) return;
  // Both ids are kept outside the list, so they would go on naming a card that is gone.
  if (studio.promptCorvantaExpandedTaskId === taskId) studio.promptCorvantaExpandedTaskId = null;
  if (studio.promptCorvantaTaskExpandSuppressedId === taskId) studio.promptCorvantaTaskExpandSuppressedId = null;
  const { tasks, selectedTaskId } = studio.panelState.creator;
  replaceTasks(
    studio,
    tasks.filter((kept) => kept !== task),
    selectedTaskId,
  );
  // Only a task that could still be edited has its revision draft dismissed, the same rule that
  // `clearPromptCorvantaDrafts` applies.
  if (isPromptCorvantaTaskEditable(task)) dismissPromptCorvantaImageRevisionDraft(studio, taskId);
}

/** Leaves what is being made. */
export function clearPromptCorvantaDrafts(studio: ImageStudio): void {
  const { tasks } = studio.panelState.creator;
  // Held in a variable because the ids are needed again once the tasks have left the list.
  const drafts = tasks.filter(isPromptCorvantaTaskEditable);
  // No preferred id is passed, so the last remaining task is selected.
  replaceTasks(
    studio,
    tasks.filter((task) => !drafts.includes(task)),
  );
  for (const { id } of drafts) dismissPromptCorvantaImageRevisionDraft(studio, id);
}

/** Selects the last task unless the preferred one is still there. */
function replaceTasks(studio: ImageStudio, kept: readonly ImageTask[], preferredId?: string): void {
  // Removing the only task puts a new one in its place, which keeps the list from becoming empty.
  const tasks = kept.length > 0 ? kept : [createPromptCorvantaTask()];
  // With a, b and c in the list and b selected, removing c keeps b, while removing b selects c.
  const next = tasks.find(({ id }) => id === preferredId) ?? tasks.at(-1);
  selectPromptCorvantaTaskWithState(studio, tasks, next?.id);
}
