import type { ImageResultItem, ImageTask } from "../tasks/image-task.ts";
import { gatewayMarksOf, referencesOf } from "./merge-result.ts";

/** The host draws so many pictures at a time. */
const DRAWN_AT_ONCE = 2;

/** What the gallery shows of a batch until the host reports on it. */
export function promptCorvantaPendingItemsForTasks(batchId: string, tasks: readonly ImageTask[]): ImageResultItem[] {
  return tasks.map((task, index) => ({
    id: task.id,
    path: "",
    label: `${task.id}.png`,
    prompt: task.prompt,
    status: index < DRAWN_AT_ONCE ? "generating" : "queued",
    ...(task.continuationSessionId && { sessionId: task.continuationSessionId }),
    promptCorvanta: {
      batchId,
      batchItemIndex: index,
      taskId: task.id,
      aspectRatio: task.aspectRatio,
      ...referencesOf(task),
      inspiration: task.inspiration,
      model: task.model,
      ...gatewayMarksOf(task),
    },
  }));
}
