// One card at a time is enlarged. The generate button then acts on its task alone.
import type { ImageStudio } from "../studio/image-studio.ts";
import { selectPromptCorvantaTask } from "./edit-tasks.ts";
import { isPromptCorvantaTaskEditable } from "./image-task.ts";

export const PROMPT_CORVANTA_TASK_EXPAND_DELAY_MS = 400;

/** The user has put the focus into a card's prompt, or has rested on it. */
export function applyPromptCorvantaTaskExpansion(studio: ImageStudio, taskId: string): void {
  const { creator } = studio.panelState;
  const task = creator.tasks.find(({ id }) => id === taskId);
  if (!task || !isPromptCorvantaTaskEditable(task) || studio.promptCorvantaExpandedTaskId === taskId) return;
  clearPromptCorvantaTaskExpandTimer(studio);
  studio.promptCorvantaExpandedTaskId = taskId;
  studio.promptCorvantaTaskExpandSuppressedId = null;
  if (creator.selectedTaskId === taskId) studio.render(false);
  else selectPromptCorvantaTask(studio, taskId);
}

/** The pointer has come onto a prompt. It must not take the place of the one that is being written. */
export function schedulePromptCorvantaTaskExpansion(studio: ImageStudio, taskId: string): void {
  const { promptCorvantaExpandedTaskId: expanded, promptCorvantaTaskExpandSuppressedId: suppressed } = studio;
  if (taskId === expanded || taskId === suppressed) return;
  clearPromptCorvantaTaskExpandTimer(studio);
  studio.promptCorvantaTaskExpandTimer = setTimeout(() => {
    const focused = document.activeElement;
    const isWriting = focused?.matches("textarea, input") && studio.elements.taskList.contains(focused);
    if (!isWriting) applyPromptCorvantaTaskExpansion(studio, taskId);
  }, PROMPT_CORVANTA_TASK_EXPAND_DELAY_MS);
}

/** The pointer has left a prompt. */
export function endHover(studio: ImageStudio, taskId: string): void {
  clearPromptCorvantaTaskExpandTimer(studio);
  if (studio.promptCorvantaTaskExpandSuppressedId === taskId) studio.promptCorvantaTaskExpandSuppressedId = null;
}

export function clearPromptCorvantaTaskExpandTimer(studio: ImageStudio): void {
  clearTimeout(studio.promptCorvantaTaskExpandTimer);
  studio.promptCorvantaTaskExpandTimer = undefined;
}

/** The pointer still lies on the card, which would enlarge it again at once. */
export function minimizeTask(studio: ImageStudio, taskId: string): void {
  studio.promptCorvantaTaskExpandSuppressedId = taskId;
  collapsePromptCorvantaExpandedTask(studio);
  // The button that had the focus is gone.
  const card = studio.elements.taskList.querySelector<HTMLElement>(`article[data-prompt-task-id="${taskId}"]`);
  if (document.activeElement === document.body) card?.focus({ preventScroll: true });
}

export function collapsePromptCorvantaExpandedTask(studio: ImageStudio): void {
  clearPromptCorvantaTaskExpandTimer(studio);
  if (studio.promptCorvantaExpandedTaskId === null) return;
  studio.promptCorvantaExpandedTaskId = null;
  studio.render(false);
}

const CONTROLS = `button, a, input, textarea, select, label, summary, [popover], [data-prompt-corvanta-ai-assistant],
  ${["button", "menu", "menuitem", "option", "listbox", "dialog"].map((role) => `[role=${role}]`).join()}`;

/** Whether a click in the creator hit nothing, and so makes the enlarged card small again. */
export function isPromptCorvantaCreatorBlankClick({ elements }: ImageStudio, target: EventTarget | null): boolean {
  if (!(target instanceof Element) || target.closest(CONTROLS) || getSelection()?.toString()) return false;
  const card = target.closest("[data-prompt-task-card]");
  if (card) return target === card || target.parentElement === card;
  return elements.creatorView.contains(target);
}
