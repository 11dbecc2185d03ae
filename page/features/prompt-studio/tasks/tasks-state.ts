import type { PromptField } from "./prompt-field.ts";

/** What the image studio keeps of its cards beside the panel's state. */
export interface ImageTasksState {
  /** The one task whose card is enlarged. */
  promptCorvantaExpandedTaskId: string | null;
  /** The task that the user has just made small: it stays so until the pointer leaves. */
  promptCorvantaTaskExpandSuppressedId: string | null;
  promptCorvantaTaskExpandTimer: ReturnType<typeof setTimeout> | undefined;
  taskRemoveDialog: HTMLDialogElement | undefined;
  /** The text fields of the cards, by task. */
  promptCorvantaTaskPromptEditors: Map<string, PromptField>;
}

export const createImageTasksState = (): ImageTasksState => ({
  promptCorvantaExpandedTaskId: null,
  promptCorvantaTaskExpandSuppressedId: null,
  promptCorvantaTaskExpandTimer: undefined,
  taskRemoveDialog: undefined,
  promptCorvantaTaskPromptEditors: new Map(),
});
