// The text field of a task's card. It is made once for each task and stays in the page for as long as the card does, since
// the user types in it while the studio draws the progress of other tasks.
import { isLockedTask } from "../generation/generate-button.ts";
import { mountPromptCorvantaPromptEditor, type PromptFieldEditor } from "../prompt-fields/field-editor.ts";
import {
  mountPromptCorvantaImageAiAssistant,
  unmountPromptCorvantaImageAiAssistant,
} from "../revision/image-assistant.ts";
import { type ImageStudio, notifyPromptCorvanta } from "../studio/image-studio.ts";
import { applyPromptCorvantaTaskExpansion, endHover, schedulePromptCorvantaTaskExpansion } from "./card-expansion.ts";
import { selectPromptCorvantaTask, updatePromptCorvantaTaskPrompt } from "./edit-tasks.ts";
import { type ImageTask, isPromptCorvantaTaskEditable } from "./image-task.ts";
import { t } from "./texts.ts";

export interface PromptField {
  /** Holds the field, the marks of its editor and the assistant. The card's template leaves it alone. */
  place: HTMLElement;
  textarea: HTMLTextAreaElement;
  editor: PromptFieldEditor | undefined;
}

export function promptFieldOf(studio: ImageStudio, taskId: string): PromptField {
  const existing = studio.promptCorvantaTaskPromptEditors.get(taskId);
  if (existing) return existing;
  const field = createField(studio, taskId);
  studio.promptCorvantaTaskPromptEditors.set(taskId, field);
  return field;
}

function createField(studio: ImageStudio, taskId: string): PromptField {
  const place = Object.assign(document.createElement("div"), { className: "task-prompt" });
  const textarea = Object.assign(document.createElement("textarea"), { rows: 1 });
  Object.assign(textarea.dataset, { promptTaskEditor: "", promptTaskId: taskId });
  textarea.addEventListener("input", () => updatePromptCorvantaTaskPrompt(studio, taskId, textarea.value));
  textarea.addEventListener("focus", () => textarea.readOnly || applyPromptCorvantaTaskExpansion(studio, taskId));
  place.addEventListener("pointerenter", () => schedulePromptCorvantaTaskExpansion(studio, taskId));
  place.addEventListener("pointerleave", () => endHover(studio, taskId));
  place.append(textarea);
  return { place, textarea, editor: undefined };
}

/** Call it when the card is in the page. */
export function followTask(studio: ImageStudio, task: ImageTask, position: number): void {
  const field = promptFieldOf(studio, task.id);
  const { textarea } = field;
  const isEditable = isPromptCorvantaTaskEditable(task) && !isLockedTask(studio, task);
  textarea.ariaLabel = t("promptLabel", { position });
  const placeholder = t("promptPlaceholder");
  // Setting it anew replaces a node, after which the browser undoes what is typed letter by letter.
  if (textarea.placeholder !== placeholder) textarea.placeholder = placeholder;
  textarea.readOnly = !isEditable;
  const isNewText = textarea.value !== task.prompt;
  if (isNewText) textarea.value = task.prompt;

  if (isEditable && !field.editor) {
    field.editor = mountPromptCorvantaPromptEditor({
      textarea,
      notify: (message) => notifyPromptCorvanta(studio, message),
      onReference: () => focusPromptCorvantaTaskSetupControl(studio, task.id, "reference"),
      onSetting: (setting) => focusPromptCorvantaTaskSetupControl(studio, task.id, setting),
    });
  } else if (!isEditable) {
    field.editor?.destroy();
    field.editor = undefined;
  } else if (isNewText) {
    field.editor?.update();
  }
  mountPromptCorvantaImageAiAssistant(studio, task, textarea);
}

/** For cards that are gone. */
export function removePromptFields(studio: ImageStudio, isGone: (taskId: string) => boolean): void {
  for (const [taskId, { editor }] of studio.promptCorvantaTaskPromptEditors) {
    if (!isGone(taskId)) continue;
    unmountPromptCorvantaImageAiAssistant(studio, taskId);
    editor?.destroy();
    studio.promptCorvantaTaskPromptEditors.delete(taskId);
  }
}

export function focusPromptCorvantaTaskEditor(studio: ImageStudio, taskId: string): void {
  studio.promptCorvantaTaskPromptEditors.get(taskId)?.textarea.focus();
}

/** Leads from a field of the prompt, such as "[ratio]", to the control that sets it. */
export function focusPromptCorvantaTaskSetupControl(studio: ImageStudio, taskId: string, setting: string): void {
  if (studio.panelState.creator.selectedTaskId !== taskId) selectPromptCorvantaTask(studio, taskId);
  const { creatorView, references } = studio.elements;
  const control = setting.startsWith("reference")
    ? references.querySelector<HTMLElement>("button:enabled")
    : creatorView.querySelector<HTMLElement>(`[data-prompt-setting="${CSS.escape(setting)}"] :is(:checked, select)`);
  control?.focus({ preventScroll: true });
  control?.scrollIntoView({ block: "nearest" });
}
