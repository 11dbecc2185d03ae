// Puts references into an image task. Account and task are looked up again after every wait: either may have changed.
import { MAX_PROMPT_CORVANTA_REFERENCE_IMAGES } from "../../../../shared/media/reference-limits.ts";
import { type ImageStudio, notifyPromptCorvanta, updateCreator, updateTask } from "../studio/image-studio.ts";
import type { ReferenceTarget } from "../studio/panel-state.ts";
import { type ImageTask, isPromptCorvantaTaskEditable, type ReferenceImage } from "../tasks/image-task.ts";
import { appendPromptCorvantaReferenceImages } from "./reference-image.ts";
import {
  looksLikePromptCorvantaReference,
  materializePromptCorvantaReferenceFromPath,
  type OnReferenceFailure,
  type ReferenceFailure,
  resolvePromptCorvantaReferenceFiles,
} from "./take-in-files.ts";
import { t } from "./texts.ts";
import { showPromptCorvantaReferenceTooLargeAlert } from "./too-large-dialog.ts";

const taskOf = ({ panelState }: ImageStudio, taskId: string): ImageTask | undefined =>
  panelState.creator.tasks.find(({ id }) => id === taskId);

export function editableTask(studio: ImageStudio, taskId: string): ImageTask | undefined {
  const task = taskOf(studio, taskId);
  return task && isPromptCorvantaTaskEditable(task) ? task : undefined;
}

/** A change by the user. Does nothing if the task is gone or no longer editable. */
export function changeReferences(
  studio: ImageStudio,
  taskId: string,
  change: (images: ReferenceImage[]) => ReferenceImage[],
): void {
  const task = editableTask(studio, taskId);
  if (!task) return;
  updateTask(studio, taskId, { referenceImages: change(task.referenceImages) });
  updateCreator(studio, { dirty: true });
  studio.render(false);
}

/** Resolves when the previews have been read as well; the references are in the task at once. */
export async function addPromptCorvantaReferenceImages(
  studio: ImageStudio,
  taskId: string,
  candidates: readonly ReferenceImage[],
): Promise<void> {
  const task = editableTask(studio, taskId);
  if (!task || candidates.length === 0) return;
  const { images, acceptedCount, rejectedCount } = appendPromptCorvantaReferenceImages(
    task.referenceImages,
    candidates,
  );
  changeReferences(studio, taskId, () => images);
  if (rejectedCount > 0) {
    const limits = { max: MAX_PROMPT_CORVANTA_REFERENCE_IMAGES, ignored: rejectedCount };
    notifyPromptCorvanta(studio, t("overflow", limits));
  }
  const unseen = candidates.slice(0, acceptedCount).filter(({ dataUrl }) => !dataUrl);
  await Promise.all(unseen.map((image) => readPreview(studio, taskId, image)));
}

async function readPreview(studio: ImageStudio, taskId: string, { id, path }: ReferenceImage): Promise<void> {
  const account = studio.imageAccountGeneration;
  // Without a picture the tile shows the name.
  const dataUrl = await studio.page.api.readImageDataUrl(path).catch(() => "");
  const task = taskOf(studio, taskId);
  if (!dataUrl || !task || account !== studio.imageAccountGeneration) return;
  const referenceImages = task.referenceImages.map((image) => (image.id === id ? { ...image, dataUrl } : image));
  updateTask(studio, taskId, { referenceImages });
  studio.render(false);
}

/** For files that the user picked, dropped or pasted. */
export async function handlePromptCorvantaReferenceFiles(
  studio: ImageStudio,
  files: readonly File[],
  { taskId, role }: ReferenceTarget,
): Promise<void> {
  if (files.length === 0) return;
  await takeIn(studio, taskId, async (onFailure) => {
    const pictures = files.filter(looksLikePromptCorvantaReference);
    if (pictures.length === 0) studio.referenceProblem = t("kinds");
    return resolvePromptCorvantaReferenceFiles(studio.page.api, pictures, onFailure, role);
  });
}

/** For pictures that lie on the disk, such as those attached to a chat's draft. */
export function takeInPictures(
  studio: ImageStudio,
  taskId: string,
  pictures: readonly { path: string; name: string }[],
): Promise<void> {
  const { api } = studio.page;
  return takeIn(studio, taskId, async (onFailure) => {
    const references = pictures.map(({ path, name }) =>
      materializePromptCorvantaReferenceFromPath(api, path, name, onFailure),
    );
    return (await Promise.all(references)).filter((reference) => reference !== null);
  });
}

/** For a paste without files: a program may have put a picture on the clipboard that only the host can read. */
export async function handlePromptCorvantaReferencePasteFallback(studio: ImageStudio, taskId: string): Promise<void> {
  const { api } = studio.page;
  await takeIn(studio, taskId, async (onFailure) => {
    const attachment = await api.readClipboardImageAttachment();
    if (!attachment) return [];
    const { path, name } = attachment;
    const reference = await materializePromptCorvantaReferenceFromPath(api, path, name, onFailure);
    return reference ? [reference] : [];
  });
}

async function takeIn(
  studio: ImageStudio,
  taskId: string,
  prepare: (onFailure: OnReferenceFailure) => Promise<ReferenceImage[]>,
): Promise<void> {
  const account = studio.imageAccountGeneration;
  const isCurrent = () => account === studio.imageAccountGeneration;
  studio.referenceProblem = "";
  const references = await whilePreparingReferences(studio, () =>
    prepare((fileName, reason) => {
      if (isCurrent()) notifyPromptCorvantaReferenceFailure(studio, fileName, reason);
    }),
  ).catch(() => undefined);
  if (!isCurrent()) return;
  if (!references) {
    studio.referenceProblem = t("unreadable");
    studio.render(false);
  }
  await addPromptCorvantaReferenceImages(studio, taskId, references ?? []);
}

/** Nothing can be ordered meanwhile: the user would pay for a picture that ignores the reference. */
export async function whilePreparingReferences<Result>(
  studio: ImageStudio,
  prepare: () => Promise<Result>,
): Promise<Result> {
  const account = studio.imageAccountGeneration;
  studio.referencesUnderWay++;
  studio.render(false);
  try {
    return await prepare();
  } finally {
    // A change of the account has set the count back.
    if (account === studio.imageAccountGeneration) {
      studio.referencesUnderWay--;
      studio.render(false);
    }
  }
}

export function notifyPromptCorvantaReferenceFailure(
  studio: ImageStudio,
  fileName: string,
  reason: ReferenceFailure,
): void {
  if (reason === "too_large") showPromptCorvantaReferenceTooLargeAlert(fileName);
  else notifyPromptCorvanta(studio, t("failed", { name: fileName }));
}
