import { safePromptSourceUrl } from "../library/case-addresses.ts";
import { buildPromptCorvantaContinuationDraft } from "../references/reference-image.ts";
import type { ImageStudio } from "../studio/image-studio.ts";
import {
  createPromptCorvantaTask,
  type ImageInspiration,
  type ImageResultItem,
  type ImageTask,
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
  const tasks = place(studio.panelState.creator.tasks, task, item);
  const selected = tasks.find(({ result }) => result?.id === item.id);
  if (!selected) {
    notifyFull(studio);
    return false;
  }
  showInCreator(studio, { tasks, selected, source: item, dirty: false });
  return true;
}

/** The task that made the picture, or already continues it, gives its place to the new one. */
function place(tasks: readonly ImageTask[], task: ImageTask, { id, promptCorvanta }: ImageResultItem): ImageTask[] {
  const pending = tasks.filter(({ status }) => status !== "completed");
  const own = pending.findIndex((kept) => kept.result?.id === id || kept.id === promptCorvanta?.taskId);
  return own < 0 ? appendPromptCorvantaTask(pending, task) : pending.with(own, task);
}

/** Stored results may hold any address. */
function safeInspiration(inspiration: ImageInspiration, { path }: ImageResultItem): ImageInspiration | null {
  const sourceUrl = safePromptSourceUrl(inspiration.sourceUrl);
  return sourceUrl === undefined ? null : { ...inspiration, sourceUrl, previewUrl: inspiration.previewUrl || path };
}
