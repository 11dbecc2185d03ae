// Takes a case of the library, or the words of a search, into a studio.
import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";
import { promptCorvantaBeginCreateFromCase } from "../../studio/case-into-creator.ts";
import {
  copiesOf,
  type ImageStudio,
  notifyPromptCorvanta,
  updateCreator,
  updateLibrary,
} from "../../studio/image-studio.ts";
import {
  createPromptCorvantaTask,
  PROMPT_CORVANTA_PENDING_TASK_LIMIT,
  promptCorvantaPendingTaskCount,
} from "../../tasks/image-task.ts";
import { appendPromptCorvantaTask } from "../../tasks/task-queue.ts";
import { loadPromptLibraryCasePrompt } from "../source/full-prompt.ts";
import { t } from "./texts.ts";

/** Makes an image task or a video draft of a case, whose full prompt may have to be fetched first. */
export async function handlePromptCorvantaCaseAction(studio: ImageStudio, item: PromptLibraryCase): Promise<void> {
  const { casesUnderWay } = studio.library;
  if (casesUnderWay.has(item.slug)) return;
  if (item.promptFull.trim() !== "") return create(studio, item);
  const account = studio.imageAccountGeneration;
  const { shownTab, visits } = studio.page.studios;
  const [tab, visit] = [shownTab(), visits()];
  casesUnderWay.add(item.slug);
  studio.render(false);
  const complete = await loadPromptLibraryCasePrompt(item).catch((error: unknown) => {
    console.warn("The prompt of a library case could not be read.", error);
  });
  casesUnderWay.delete(item.slug);
  if (account !== studio.imageAccountGeneration) return;
  studio.render(false);
  // The studio that the user is working in by now must not give way to the case.
  if (tab !== shownTab() || visit !== visits()) return;
  if (complete) create(studio, complete);
  else notifyPromptCorvanta(studio, t("promptFailed"));
}

function create(studio: ImageStudio, item: PromptLibraryCase): void {
  if (item.category === "video") {
    const refuse = () => notifyPromptCorvanta(studio, t("videoRefused"));
    const leave = () => updateLibrary(studio, { expandedSlug: null });
    studio.options.openVideoCase(item).then((isOpen) => (isOpen ? leave() : refuse()), refuse);
    return;
  }
  const { tasks } = studio.panelState.creator;
  const known = new Set(tasks.map(({ id }) => id));
  const next = promptCorvantaBeginCreateFromCase(studio.panelState, item);
  const isAdded = next.creator.tasks.some(({ id, inspiration }) => !known.has(id) || inspiration?.slug === item.slug);
  if (!isAdded && promptCorvantaPendingTaskCount(tasks) >= PROMPT_CORVANTA_PENDING_TASK_LIMIT) {
    notifyPromptCorvanta(studio, t("tasksFull"));
    return;
  }
  studio.panelState = { ...next, library: { ...next.library, expandedSlug: null } };
  studio.render();
}

/** The words of the search become the prompt of a new image task. */
export function createFromSearch(studio: ImageStudio): void {
  const prompt = studio.panelState.library.filters.query;
  const created = createPromptCorvantaTask({ prompt });
  const tasks = appendPromptCorvantaTask(studio.panelState.creator.tasks, created);
  // The new task may have taken the id of an empty draft.
  const task =
    tasks.find(({ id }) => id === created.id) ??
    tasks.find((kept) => kept.status === "draft" && kept.prompt === prompt && !kept.inspiration);
  if (!task) {
    notifyPromptCorvanta(studio, t("tasksFull"));
    return;
  }
  studio.panelState = { ...studio.panelState, activeView: "creator" };
  updateCreator(studio, { ...copiesOf(task), activeStep: "prompt", dirty: true, tasks, selectedTaskId: task.id });
  studio.render();
}
