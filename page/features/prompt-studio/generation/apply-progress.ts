/*
 * Brings the host's reports about a batch into the studio's state and onto the screen. A batch
 * that the creator still tracks updates its tasks, and the results, queue, selection and credit
 * count are derived from them; another batch only patches results already shown. Once its items
 * have ended, a batch is no longer tracked and some tasks may get new ids, so what is looked up by
 * the old ids has to be done before the renaming.
 */
import { FAILURE_ADVICE } from "../../../../shared/media/failure-words.ts";
import { namePromptCorvantaImageResults } from "../history/name-results.ts";
import { hasEnded } from "../history/result-batches.ts";
import { dismissSettledPromptCorvantaImageRevisionDrafts } from "../revision/save-draft.ts";
import { type ImageStudio, updateCreator } from "../studio/image-studio.ts";
import {
  type ImageResultItem,
  type ImageTask,
  isActiveTask,
  promptCorvantaHasActiveTasks,
} from "../tasks/image-task.ts";
import { promptCorvantaSelectionForTasks, promptCorvantaTaskQueueAfterSettlement } from "../tasks/task-queue.ts";
import { promptCorvantaImageCompletionText } from "./batch-outcome.ts";
import { isSubmissionUncertain, wasChargedWithoutImage } from "./failure-text.ts";
import { promptCorvantaResultForTask } from "./merge-result.ts";
import { renderPromptCorvantaStatus } from "./status-line.ts";
import { t } from "./texts.ts";

export interface BatchProgress {
  batchId: string;
  /** In the order of the batch. An item whose thread was deleted is missing. */
  items: readonly ImageResultItem[];
}

/**
 * A settled batch is removed from batchTaskIds, so a later report about it takes the second path
 * and leaves the tasks alone.
 */
export function applyPromptCorvantaImageProgress(studio: ImageStudio, progress: BatchProgress): void {
  const taskIds = studio.panelState.creator.batchTaskIds.get(progress.batchId);
  if (taskIds) applyToTasks(studio, progress, taskIds);
  else patchResults(studio, progress);
}

/** A batch of an earlier visit: only what is on screen of it changes. */
function patchResults(studio: ImageStudio, { batchId, items }: BatchProgress): void {
  const { results } = studio.panelState.creator;
  const patched = results.map((result) => {
    if (result.promptCorvanta?.batchId !== batchId) return result;
    // The check for undefined keeps two pictures without a task id from matching each other.
    const item = items.find(({ id, promptCorvanta }) => {
      const taskId = promptCorvanta?.taskId;
      return id === result.id || (taskId !== undefined && taskId === result.promptCorvanta?.taskId);
    });
    // The inner record is merged separately, so that fields which the report leaves out survive.
    return item ? { ...result, ...item, promptCorvanta: { ...result.promptCorvanta, ...item.promptCorvanta } } : result;
  });
  // Results without a matching item keep their identity, so a report that concerns nothing on
  // screen causes no render.
  if (patched.every((result, index) => result === results[index])) return;
  updateCreator(studio, { results: patched });
  studio.render(false);
}

function applyToTasks(studio: ImageStudio, { batchId, items }: BatchProgress, taskIds: readonly string[]): void {
  const { creator, credit } = studio.panelState;
  // Also true for an empty list: if the threads of the whole batch were deleted, it counts as
  // settled.
  const isSettled = items.every(hasEnded);
  /** Tasks whose ids have ordered something, which the host will not order again. */
  const spent = new Set<string>();
  const tasks = creator.tasks.map((task) => {
    const position = taskIds.indexOf(task.id);
    if (position < 0) return task;
    const item = itemOf(task.id, position, items, taskIds);
    if (!item) {
      // While other items are still running, a missing one changes nothing; only the settled batch
      // turns its task into a failure.
      if (!isSettled) return task;
      spent.add(task.id);
      return withoutThread(task);
    }
    // A failure that was billed uses up the task's id. One whose submission is uncertain is left
    // out of the set.
    if (item.status === "failed" && item.promptCorvanta?.billing && !isSubmissionUncertain(item.error)) {
      spent.add(task.id);
    }
    // The error message follows the item's status, not the task's, so a task that was charged
    // without a picture is completed and still carries its message.
    return {
      ...task,
      // What was paid for goes on from its result: as a draft it would be paid for again by the next press.
      status: wasChargedWithoutImage(item) ? "completed" : item.status,
      result: promptCorvantaResultForTask(task, item, batchId),
      continuationSessionId:
        item.error === FAILURE_ADVICE.invalid_velmora_continuation
          ? null
          : (item.sessionId ?? task.continuationSessionId),
      errorMessage: item.status === "failed" ? item.error || "generation failed" : null,
      batchId: isSettled ? task.batchId : batchId,
    };
  });

  // The batch's old results are dropped and its current ones appended in task order, so repeated
  // reports don't pile up. This uses the tasks before renaming, because taskIds holds their old
  // ids.
  const results = [
    ...creator.results.filter(({ id, promptCorvanta }) => !taskIds.includes(promptCorvanta?.taskId ?? id)),
    ...tasks.flatMap(({ id, result }) => (taskIds.includes(id) && result ? [{ ...result }] : [])),
  ];
  dismissSettledPromptCorvantaImageRevisionDrafts(
    studio,
    tasks.filter(({ id }) => taskIds.includes(id)),
  );
  // Ids change only at settlement; until then the tasks pass through with an empty map of renames.
  const queue = isSettled ? promptCorvantaTaskQueueAfterSettlement(tasks, spent) : { tasks, renamed: new Map() };
  const activeBatchIds = creator.activeBatchIds.filter((id) => !isSettled || id !== batchId);
  // Copied, so that the deletion doesn't alter the map in the current state.
  const batchTaskIds = new Map(creator.batchTaskIds);
  if (isSettled) batchTaskIds.delete(batchId);
  followRenamed(studio, queue.renamed);
  // If the selected task was renamed, the selection goes with it.
  const selectedTaskId = queue.renamed.get(creator.selectedTaskId) ?? creator.selectedTaskId;
  const selection = promptCorvantaSelectionForTasks(queue.tasks, selectedTaskId);
  updateCreator(studio, {
    tasks: queue.tasks,
    activeBatchIds,
    activeBatchId: activeBatchIds[0] ?? null,
    batchTaskIds,
    isGenerating: promptCorvantaHasActiveTasks(queue.tasks),
    regeneratingItemId: null,
    results,
    hasResults: results.length > 0,
    ...selection,
    imageModel: queue.tasks.find(({ id }) => id === selection.selectedTaskId)?.model ?? creator.imageModel,
  });
  // Counts the tasks of other batches too, and is taken after the queue has been settled.
  const activeGenerationCount = queue.tasks.filter(isActiveTask).length;
  studio.panelState = { ...studio.panelState, credit: { ...credit, activeGenerationCount } };
  // Before the notice of the batch arrives: it then sees that its results are on screen.
  if (isSettled) namePromptCorvantaImageResults(studio, batchId);
  const status = statusOf(queue.tasks, results);
  renderPromptCorvantaStatus(studio, status.text, status.tone);
}

/** An item that names another task of the batch is that task's, whatever its position. */
function itemOf(
  taskId: string,
  position: number,
  items: readonly ImageResultItem[],
  taskIds: readonly string[],
): ImageResultItem | undefined {
  // Example: tasks a and b were ordered and only b's item is left, now at position 0. Task a finds
  // no item of its name, and the one at its position names b, so a gets nothing. Position decides
  // only for an item that names no task of the batch.
  const nameOf = ({ id, promptCorvanta }: ImageResultItem) => promptCorvanta?.taskId ?? id;
  const named = items.find((item) => nameOf(item) === taskId);
  const placed = items[position];
  return named ?? (placed && !taskIds.includes(nameOf(placed)) ? placed : undefined);
}

/** The user has deleted the thread of a picture that was being made, so the next one needs a thread of its own. */
const withoutThread = (task: ImageTask): ImageTask => ({
  ...task,
  status: "failed",
  result: null,
  continuationSessionId: null,
  errorMessage: FAILURE_ADVICE.velmora_session_deleted,
});

/** What belongs to a task stays with it under its new id. */
function followRenamed(studio: ImageStudio, renamed: ReadonlyMap<string, string>): void {
  for (const [from, to] of renamed) {
    if (studio.promptCorvantaExpandedTaskId === from) studio.promptCorvantaExpandedTaskId = to;
    if (studio.promptCorvantaTaskExpandSuppressedId === from) studio.promptCorvantaTaskExpandSuppressedId = to;
    // Requests look up the collaboration by task id, so without this move the next order would
    // lose its preserved constraints.
    move(studio.promptCorvantaTaskAiCollaborations, from, to);
    move(studio.promptCorvantaImageRevisionOrigins, from, to);
  }
}

/**
 * The old key goes even if it held nothing, and no undefined value is stored under the new one.
 */
function move<Value>(map: Map<string, Value>, from: string, to: string): void {
  const value = map.get(from);
  if (value !== undefined) map.set(to, value);
  map.delete(from);
}

/**
 * The text stays empty while a task is active, even if others have failed. After that, failures go
 * before completed pictures. Both counts cover what is in the creator, not just the batch
 * reported.
 */
function statusOf(tasks: readonly ImageTask[], results: readonly ImageResultItem[]) {
  const failed = tasks.filter(({ status }) => status === "failed").length;
  if (promptCorvantaHasActiveTasks(tasks)) return { text: "" };
  if (failed > 0) return { text: t("failedCount", { count: failed }), tone: "warning" } as const;
  const hasCompleted = results.some(({ status }) => status === "completed");
  return { text: hasCompleted ? promptCorvantaImageCompletionText(results) : "" };
}
