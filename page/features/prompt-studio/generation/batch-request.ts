/*
 * Builds the request for a batch from the studio's tasks. The order dialog builds it again after
 * each wait and compares the two as JSON, so unchanged tasks must give equal output. That is why
 * the batch id is passed in and not created while building.
 */
import { gatewayBilling } from "../../../../shared/account/media-billing.ts";
import type { PromptCorvantaImageRequest, PromptCorvantaImageTask } from "../../../../shared/media/generation.ts";
import type { ImageStudio } from "../studio/image-studio.ts";
import type { ImageTask } from "../tasks/image-task.ts";
import { referencesOf } from "./merge-result.ts";

export const createBatchId = (): string => `prompt-corvanta-${crypto.randomUUID()}`;

/** The model that a task names is the one that is asked for. */
export const promptCorvantaSubmittedImageModel = (model: string): string => model;

export function batchRequest(studio: ImageStudio, batchId: string, tasks: readonly ImageTask[]) {
  // Without billing, neither these fields nor a task's resolution are part of the request.
  const billing = studio.options.imageBilling ? gatewayBilling : {};
  return {
    batchId,
    tasks: tasks.map((task) => taskRequest(studio, task)),
    ...billing,
  } satisfies PromptCorvantaImageRequest;
}

function taskRequest(studio: ImageStudio, task: ImageTask): PromptCorvantaImageTask {
  const { referenceImagePath, referenceImagePaths } = referencesOf(task);
  // Pictures with a blank path contribute no role.
  const roles = task.referenceImages.filter(({ path }) => path.trim()).map(({ role }) => role);
  // A task without a collaboration sends an empty list of constraints.
  const { collaboration } = studio.promptCorvantaTaskAiCollaborations.get(task.id) ?? {};
  // The conditional spreads leave a key out instead of setting it to undefined.
  return {
    taskId: task.id,
    prompt: task.prompt.trim(),
    aspectRatio: task.aspectRatio,
    referenceImagePath,
    ...(referenceImagePaths && { referenceImagePaths }),
    ...(roles.length > 0 && { referenceImageRoles: roles }),
    preservedConstraints: collaboration?.snapshot().constraints ?? [],
    continuationSessionId: task.continuationSessionId,
    // The library's record is wider than the request's.
    inspiration: task.inspiration && { ...task.inspiration },
    model: promptCorvantaSubmittedImageModel(task.model),
    ...(studio.options.imageBilling && { resolution: task.resolution ?? "4K" }),
  };
}
