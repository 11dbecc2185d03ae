import { safePromptSourceUrl } from "../library/case-addresses.ts";
import { buildPromptCorvantaContinuationDraft } from "../references/reference-image.ts";
import type { ImageStudio } from "../studio/image-studio.ts";
import {
  createPromptCorvantaTask,
  type ImageInspiration,
  type ImageResultItem,
  type ImageTask,
  isPromptCorvantaTaskEditable,
  type ReferenceImage,
} from "../tasks/image-task.ts";
import { appendPromptCorvantaTask } from "../tasks/task-queue.ts";
import { notifyFull, showInCreator } from "./show-in-creator.ts";

/** Makes a new draft of a generated picture. Returns false if it can't be continued, or if there is no room. */
export function openPromptCorvantaContinuation(studio: ImageStudio, item: ImageResultItem): boolean {
  const draft = buildPromptCorvantaContinuationDraft(item);
  if (!draft) return false;
  const { billingMode, billingVersion, resolution, model = "auto", inspiration, ...rest } = draft;
  const task = createPromptCorvantaTask({
    ...rest,
    model,
    ...(billingMode && {
      billingMode,
      ...(billingVersion && { billingVersion }),
      ...(resolution && { resolution }),
    }),
    inspiration: inspiration && safeInspiration(inspiration, item),
    result: { ...item },
  });
  const { tasks, selected } = place(studio.panelState.creator.tasks, task, item);
  if (!selected) {
    notifyFull(studio);
    return false;
  }
  showInCreator(studio, { tasks, selected, source: item, dirty: false });
  return true;
}

/**
 * The task that made the picture, or already continues it, gives its place to the new one. If the user has changed it, it
 * stays and is selected instead.
 */
function place(all: readonly ImageTask[], task: ImageTask, { id, promptCorvanta }: ImageResultItem) {
  const pending = all.filter(({ status }) => status !== "completed");
  const own = pending.find(
    (kept) => isPromptCorvantaTaskEditable(kept) && (kept.result?.id === id || kept.id === promptCorvanta?.taskId),
  );
  if (own && hasOwnWork(own, task)) return { tasks: pending, selected: own };
  const tasks = own ? pending.with(pending.indexOf(own), task) : appendPromptCorvantaTask(pending, task);
  return { tasks, selected: tasks.find(({ result }) => result === task.result) };
}

/** Whether a task holds anything of the user's that the new one lacks. A failed task is a draft again once it is edited. */
function hasOwnWork(kept: ImageTask, task: ImageTask): boolean {
  const isEdited =
    kept.status === "draft" &&
    (["prompt", "aspectRatio", "model", "resolution"] as const).some((name) => kept[name] !== task[name]);
  const isKnown = ({ path, role }: ReferenceImage) =>
    task.referenceImages.some((image) => image.path === path && image.role === role);
  return isEdited || !kept.referenceImages.every(isKnown);
}

/** Stored results may hold any address. */
function safeInspiration(inspiration: ImageInspiration, { path }: ImageResultItem): ImageInspiration | null {
  const sourceUrl = safePromptSourceUrl(inspiration.sourceUrl);
  return sourceUrl === undefined ? null : { ...inspiration, sourceUrl, previewUrl: inspiration.previewUrl || path };
}
