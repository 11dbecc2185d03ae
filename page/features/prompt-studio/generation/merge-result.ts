import { promptCorvantaReferenceImagePaths } from "../references/reference-image.ts";
import type { GatewayMarks, ImageResultInfo, ImageResultItem, ImageTask } from "../tasks/image-task.ts";

/** What a result carries when the gateway account pays for it. */
export function gatewayMarksOf({ billingMode, billingVersion, resolution }: GatewayMarks): GatewayMarks {
  return billingMode === "velmora" ? { billingMode, billingVersion, resolution: resolution ?? "4K" } : {};
}

/** The references of a task, as its result remembers them. */
export function referencesOf({ referenceImages }: ImageTask) {
  const paths = promptCorvantaReferenceImagePaths(referenceImages);
  return {
    referenceImagePath: paths[0] ?? null,
    referenceImageName: referenceImages[0]?.name ?? null,
    ...(paths.length > 1 && { referenceImagePaths: paths }),
  };
}

/** A task's result, brought up to date with what the host tells of it. */
export function promptCorvantaResultForTask(task: ImageTask, item: ImageResultItem, batchId: string): ImageResultItem {
  const news = item.promptCorvanta ?? {};
  // The picture that a task goes on from says nothing about the cost, the number or the references of the new order.
  const previous = task.result?.promptCorvanta?.batchId === (news.batchId ?? batchId) ? task.result : null;
  const sessionId = item.sessionId ?? task.continuationSessionId;
  const fallback: Partial<ImageResultInfo> = {
    ...gatewayMarksOf(task),
    batchId,
    taskId: task.id,
    aspectRatio: task.aspectRatio,
    ...referencesOf(task),
    inspiration: task.inspiration,
    model: task.model,
  };
  return {
    ...previous,
    ...item,
    prompt: item.prompt ?? task.prompt,
    ...(sessionId && { sessionId }),
    promptCorvanta: { ...fallback, ...present(previous?.promptCorvanta), ...present(news) },
  };
}

/** Without the members that hold nothing, which would hide what is known already. */
const present = (info: Partial<ImageResultInfo> = {}): Partial<ImageResultInfo> =>
  Object.fromEntries(Object.entries(info).filter(([, value]) => value !== null && value !== undefined));
