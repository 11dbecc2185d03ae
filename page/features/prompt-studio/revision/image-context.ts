/*
 * Describes a picture task to the revision assistant and finds the collaboration that belongs to
 * it. The context is the full record for the host; the key is a string of just those parts whose
 * change ends a running revision. `ensurePromptCorvantaImageAiCollaboration` compares through that
 * key and keeps one slot per task id in the studio.
 */
import { gatewayBilling } from "../../../../shared/account/media-billing.ts";
import { draftSessionId } from "../../../../shared/media/revision/identity.ts";
import type { ImageRevisionContext, ImageSettings } from "../../../../shared/media/revision/records.ts";
import type { ImageStudio } from "../studio/image-studio.ts";
import { type ImageTask, promptCorvantaTaskUsesVelmoraBilling } from "../tasks/image-task.ts";
import type { PromptCorvantaAiCollaboration } from "./collaboration.ts";
import { followContext } from "./revision-slot.ts";

export function promptCorvantaImageAiContext(
  task: ImageTask,
  contextVersion: number,
  preservedConstraints: readonly string[],
): ImageRevisionContext {
  // The default shows up only in a context with Velmora billing, since `resolution` is left out of
  // the settings otherwise.
  const { id, prompt, aspectRatio, model, resolution = "4K", referenceImages } = task;
  return {
    schemaVersion: 1,
    contextVersion,
    mediaType: "image",
    sessionId: draftSessionId("image", id),
    taskId: id,
    prompt,
    settings: {
      aspectRatio: aspectRatio as ImageSettings["aspectRatio"],
      model,
      ...(promptCorvantaTaskUsesVelmoraBilling(task) && { resolution, ...gatewayBilling }),
    },
    references: referenceImages.map(({ id, name, role }) => ({ id, name, kind: "image", role })),
    preservedConstraints: [...preservedConstraints],
  };
}

/** Changes with the settings and references, but not with the prompt or the constraints. */
export function promptCorvantaImageAiContextKey(task: ImageTask): string {
  const { id, aspectRatio, model, resolution, billingMode, billingVersion, referenceImages } = task;
  // The key takes the raw task values, without the "4K" default. `JSON.stringify` drops an
  // undefined resolution, so setting "4K" explicitly changes the key.
  return JSON.stringify({
    sessionId: draftSessionId("image", id),
    settings: { aspectRatio, model, resolution, billingMode, billingVersion },
    references: referenceImages.map(({ id, name, role }) => ({ id, name, role })),
  });
}

export function ensurePromptCorvantaImageAiCollaboration(
  { promptCorvantaTaskAiCollaborations: slots }: ImageStudio,
  task: ImageTask,
): PromptCorvantaAiCollaboration {
  const slot = followContext(slots.get(task.id), {
    contextKey: promptCorvantaImageAiContextKey(task),
    prompt: task.prompt,
    build: (version, constraints) => promptCorvantaImageAiContext(task, version, constraints),
  });
  // The slot must be stored back, or the next call would start from the old one and its key.
  slots.set(task.id, slot);
  return slot.collaboration;
}
