// The rules of the list of tasks.
import { draftSessionId } from "../../../../shared/media/revision/identity.ts";
import {
  createPromptCorvantaTask,
  createPromptCorvantaTaskId,
  hasPrompt,
  type ImageTask,
  isPendingTask,
  isPromptCorvantaTaskEditable,
  PROMPT_CORVANTA_PENDING_TASK_LIMIT,
} from "./image-task.ts";

/**
 * Returns the pending tasks and the new one, which takes the place and the id of a draft that the user has put nothing
 * into. A full list comes back without it.
 */
export function appendPromptCorvantaTask(tasks: readonly ImageTask[], task: ImageTask): ImageTask[] {
  const pending = tasks.filter(isPendingTask);
  const blank = pending.findIndex(isBlankTask);
  if (blank >= 0) return pending.with(blank, { ...task, id: pending[blank]!.id });
  return pending.length < PROMPT_CORVANTA_PENDING_TASK_LIMIT ? [...pending, task] : pending;
}

export const promptCorvantaSubmittableTasks = (tasks: readonly ImageTask[]): ImageTask[] =>
  tasks.filter((task) => isPromptCorvantaTaskEditable(task) && hasPrompt(task));

/** An enlarged card narrows the scope to its task. */
export const promptCorvantaSubmittableTasksInScope = (
  tasks: readonly ImageTask[],
  focusedTaskId: string | null,
): ImageTask[] =>
  promptCorvantaSubmittableTasks(tasks).filter(({ id }) => focusedTaskId === null || id === focusedTaskId);

/** Whether clearing the drafts would take anything away. */
export const hasPromptCorvantaDraftContent = (tasks: readonly ImageTask[]): boolean =>
  tasks.some(
    (task) =>
      task.status === "failed" ||
      (task.status === "draft" &&
        (hasPrompt(task) || task.inspiration || task.referenceImages.length > 0 || goesOnFromThread(task))),
  );

/** The thread in which the host keeps the draft itself says nothing. */
const goesOnFromThread = ({ id, continuationSessionId }: ImageTask) =>
  continuationSessionId !== null && continuationSessionId !== draftSessionId("image", id);

/** True for a draft that the user has put nothing into. */
export const isBlankTask = (task: ImageTask): boolean =>
  !hasPromptCorvantaDraftContent([task]) && task.status === "draft" && !task.result;

/** The creator's copies of the preferred task, or else of the first. The model isn't among them. */
export function promptCorvantaSelectionForTasks(tasks: readonly ImageTask[], preferredTaskId: string) {
  const task = tasks.find(({ id }) => id === preferredTaskId) ?? tasks[0] ?? createPromptCorvantaTask();
  const { id, prompt, aspectRatio, referenceImages, inspiration, continuationSessionId } = task;
  const dirty = isPromptCorvantaTaskEditable(task);
  return { selectedTaskId: id, prompt, aspectRatio, referenceImages, inspiration, continuationSessionId, dirty };
}

/**
 * The list after a batch has ended, and the new ids in it. Completed tasks leave; failed ones stay, to be edited and sent
 * again. The host keeps what an id has ordered, so a task in `spent` can only be sent under a new one.
 */
export function promptCorvantaTaskQueueAfterSettlement(
  tasks: readonly ImageTask[],
  spent: ReadonlySet<string>,
): { tasks: ImageTask[]; renamed: Map<string, string> } {
  const renamed = new Map([...spent].map((id) => [id, createPromptCorvantaTaskId()]));
  const kept = tasks
    .filter(({ status }) => status !== "completed")
    .map((task) => ({ ...task, id: renamed.get(task.id) ?? task.id }));
  return { tasks: kept.length > 0 ? kept : [createPromptCorvantaTask()], renamed };
}
