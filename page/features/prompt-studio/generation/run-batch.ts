import { FAILURE_ADVICE } from "../../../../shared/media/failure-words.ts";
import { errorReason } from "../../../../shared/text/error-message.ts";
import { finishPromptCorvantaImageBatch } from "../history/finish-batch.ts";
import { type ImageStudio, updateCreator } from "../studio/image-studio.ts";
import { type ImageTask, isActiveTask } from "../tasks/image-task.ts";
import { applyPromptCorvantaImageProgress } from "./apply-progress.ts";
import { derivePromptCorvantaGenerationResult, type GenerationOutcome } from "./batch-outcome.ts";
import { confirmOrder, type ImageOrder } from "./confirm-order.ts";
import { promptCorvantaFailureText } from "./failure-text.ts";
import { generateAction } from "./generate-button.ts";
import { promptCorvantaPendingItemsForTasks } from "./pending-items.ts";
import { renderPromptCorvantaOutcome, renderPromptCorvantaStatus } from "./status-line.ts";

/** Orders what the generate button names, after the user has confirmed the price. Resolves when all of it has ended. */
export async function runPromptCorvantaGeneration(studio: ImageStudio): Promise<void> {
  if (generateAction(studio).isDisabled) return;
  const confirmed = await confirmOrder(studio);
  if (!confirmed) return;

  const { request, tasks } = confirmed;
  const account = studio.imageAccountGeneration;
  registerBatch(studio, request.batchId, tasks);
  const { items, statusText } = await order(studio, request, tasks);
  const hasFailed = items.some(({ status }) => status === "failed");
  applyPromptCorvantaImageProgress(studio, { batchId: request.batchId, items });
  if (account !== studio.imageAccountGeneration) {
    studio.endedBatches.set(request.batchId, items);
    return;
  }
  renderPromptCorvantaOutcome(studio, statusText, hasFailed);
  await finishPromptCorvantaImageBatch(studio, request.batchId);
}

/** Before the order, so that its first report finds the batch. From here on nothing sends these tasks again. */
function registerBatch(studio: ImageStudio, batchId: string, ordered: readonly ImageTask[]): void {
  const { creator, credit } = studio.panelState;
  const pending = promptCorvantaPendingItemsForTasks(batchId, ordered);
  const tasks = creator.tasks.map((task) => {
    const status = pending.find(({ id }) => id === task.id)?.status;
    return status ? { ...task, status, errorMessage: null } : task;
  });
  const activeBatchIds = [...creator.activeBatchIds, batchId];
  // What has ended is in the history; what still runs stays in sight.
  const running = creator.results.filter(({ promptCorvanta }) =>
    creator.activeBatchIds.includes(promptCorvanta?.batchId ?? ""),
  );
  updateCreator(studio, {
    tasks,
    activeBatchIds,
    activeBatchId: activeBatchIds[0]!,
    batchTaskIds: new Map(creator.batchTaskIds).set(
      batchId,
      ordered.map(({ id }) => id),
    ),
    isGenerating: true,
    results: [...running, ...pending],
    hasResults: true,
    resultSource: null,
    history: { ...creator.history, view: "current" },
  });
  const activeGenerationCount = tasks.filter(isActiveTask).length;
  studio.panelState = { ...studio.panelState, credit: { ...credit, activeGenerationCount } };
  studio.batchStarts.set(batchId, Date.now());
  renderPromptCorvantaStatus(studio, "");
}

/** Resolves to how every picture has ended. It never rejects, or the tasks would stay locked. */
async function order(
  studio: ImageStudio,
  request: ImageOrder["request"],
  tasks: readonly ImageTask[],
): Promise<GenerationOutcome> {
  const allFailed = (error: string): GenerationOutcome => ({
    items: tasks.map(({ id }) => ({ id, path: "", status: "failed", error })),
    statusText: promptCorvantaFailureText(error),
  });
  try {
    const answer = await studio.page.api.runPromptCorvantaImageGen(request, (progress) =>
      applyPromptCorvantaImageProgress(studio, progress),
    );
    const outcome = derivePromptCorvantaGenerationResult(answer);
    // A refused order is answered for the batch as a whole.
    return answer.promptCorvantaBatch?.items.length ? outcome : allFailed(outcome.items[0]?.error ?? "");
  } catch (error) {
    const reason = errorReason(error);
    if (reason !== "velmora_session_deleted") return allFailed(reason);
    return { items: [], statusText: FAILURE_ADVICE.velmora_session_deleted };
  }
}
