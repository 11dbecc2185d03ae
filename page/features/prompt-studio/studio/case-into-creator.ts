import type { PromptLibraryCase } from "../../../../shared/media/library.ts";
import { safePromptSourceUrl } from "../library/case-addresses.ts";
import { orderedRatioOf } from "../library/model/media-ratios.ts";
import {
  createPromptCorvantaTask,
  isPromptCorvantaTaskEditable,
  promptCorvantaHasActiveTasks,
} from "../tasks/image-task.ts";
import { appendPromptCorvantaTask } from "../tasks/task-queue.ts";
import { copiesOf } from "./image-studio.ts";
import type { ImagePanelState } from "./panel-state.ts";

/**
 * The state in which a case of the library is a new task. A full list stays as it is: the caller finds out by looking for
 * the task.
 */
export function promptCorvantaBeginCreateFromCase(state: ImagePanelState, item: PromptLibraryCase): ImagePanelState {
  if (item.category !== "image") throw new Error("Prompt Corvanta creator requires an image case.");
  const sourceUrl = safePromptSourceUrl(item.sourceUrl);
  if (sourceUrl === undefined) throw new Error("Prompt Corvanta creator requires a safe source URL.");
  const { slug, title, posterUrl, mediaUrl, recommendedModels, promptFull } = item;
  const inspiration = {
    slug,
    title,
    previewUrl: posterUrl ?? mediaUrl,
    sourceUrl,
    recommendedModels: [...recommendedModels],
  };
  // The prompt may ask for a tall poster, and the order must not contradict it.
  const aspectRatio = orderedRatioOf(slug) ?? "1:1";
  const task = createPromptCorvantaTask({ prompt: promptFull, aspectRatio, inspiration });
  const tasks = appendPromptCorvantaTask(state.creator.tasks, task);
  const selected =
    tasks.find(({ prompt, inspiration }) => prompt === promptFull && inspiration?.slug === slug) ??
    tasks.at(-1) ??
    task;
  return {
    ...state,
    activeView: "creator",
    library: { ...state.library, filters: { ...state.library.filters } },
    creator: {
      ...state.creator,
      ...copiesOf(selected),
      activeStep: "prompt",
      count: 1,
      dirty: isPromptCorvantaTaskEditable(selected),
      isGenerating: promptCorvantaHasActiveTasks(tasks),
      tasks,
      selectedTaskId: selected.id,
      history: { ...state.creator.history, view: "current" },
    },
  };
}
