import type { MaterializedReference } from "../../../../shared/media/library.ts";
import {
  MAX_PROMPT_CORVANTA_REFERENCE_IMAGES,
  PROMPT_CORVANTA_REFERENCE_MAX_BYTES,
} from "../../../../shared/media/reference-limits.ts";
import type { ImageStudio } from "../studio/image-studio.ts";
import { addPromptCorvantaReferenceImages, editableTask, whilePreparingReferences } from "./add-references.ts";
import { createReferenceImage } from "./reference-image.ts";

export interface ReadyMadePicture {
  /** The same for each use of the picture, so that a task takes it only once. */
  referenceId: string;
  /** Has the host write the file. Undefined for an answer about another picture. */
  prepare(): Promise<MaterializedReference | undefined>;
  /** Whether the caller still wants the picture. */
  isCurrent(): boolean;
}

/** "added" and "present" mean that the task has the picture; "left" that the user has gone on to something else. */
export type ReadyMadeOutcome = "added" | "present" | "full" | "unusable" | "no-task" | "left";

/** Adds a picture of the library to the selected task. Rejects if the host can't provide it. */
export async function addReadyMadePicture(
  studio: ImageStudio,
  { referenceId, prepare, isCurrent }: ReadyMadePicture,
): Promise<ReadyMadeOutcome> {
  const { imageAccountGeneration: account } = studio;
  const taskId = studio.panelState.creator.selectedTaskId;
  const currentTask = () => {
    const isSame = account === studio.imageAccountGeneration && taskId === studio.panelState.creator.selectedTaskId;
    return isSame && isCurrent() ? editableTask(studio, taskId) : undefined;
  };
  const obstacle = (path?: string): ReadyMadeOutcome | undefined => {
    const references = currentTask()?.referenceImages;
    if (!references) return "left";
    if (references.some((image) => image.id === referenceId || image.path === path)) return "present";
    return references.length >= MAX_PROMPT_CORVANTA_REFERENCE_IMAGES ? "full" : undefined;
  };

  if (!currentTask()) return "no-task";
  const early = obstacle();
  if (early) return early;
  const picture = await whilePreparingReferences(studio, prepare).catch((error: unknown) => {
    if (currentTask()) throw error;
  });
  if (!currentTask()) return "left";
  if (!picture || !isUsable(picture)) return "unusable";
  const { path, name } = picture;
  const late = obstacle(path);
  if (late) return late;
  const reference = createReferenceImage(path, { id: referenceId, name, role: "subject" });
  // The preview follows by itself.
  void addPromptCorvantaReferenceImages(studio, taskId, [reference]);
  return currentTask()?.referenceImages.includes(reference) ? "added" : "left";
}

const isUsable = ({ path, mimeType, sizeBytes }: MaterializedReference): boolean =>
  path !== "" && mimeType.startsWith("image/") && sizeBytes > 0 && sizeBytes < PROMPT_CORVANTA_REFERENCE_MAX_BYTES;
