/*
 * Puts a question between the wish to remove tasks and the operations that do it. The id decides
 * the check at the start, the wording and the operation run on confirmation. The dialog is kept on
 * the studio, so that a new question first closes the old one.
 */
import { html, render } from "lit-html";
import { createModal, showModalOnce } from "../../../controls/floating/modal.ts";
import type { ImageStudio } from "../studio/image-studio.ts";
import { clearPromptCorvantaDrafts, removePromptCorvantaTask } from "./edit-tasks.ts";
import { isActiveTask } from "./image-task.ts";
import { hasPromptCorvantaDraftContent } from "./task-queue.ts";
import { t } from "./texts.ts";

/** Asks before a task goes, or without one before all drafts do. */
export function openPromptCorvantaTaskRemoveDialog(studio: ImageStudio, taskId: string | null): void {
  const { tasks } = studio.panelState.creator;
  const task = tasks.find(({ id }) => id === taskId);
  const clearsAll = taskId === null;
  // An unknown or active task opens no question, nor does clearing a list that holds just a blank
  // draft.
  if (clearsAll ? !hasPromptCorvantaDraftContent(tasks) : !task || isActiveTask(task)) return;
  closePromptCorvantaTaskRemoveDialog(studio);

  const dialog = createModal("dialog task-removal", () => dialog.close());
  dialog.role = clearsAll ? "alertdialog" : "dialog";
  dialog.ariaLabel = t(clearsAll ? "clearTitle" : "removeTitle");
  // What would be removed may have been sent while the question was open; the operations ask again.
  const confirm = () => {
    dialog.close();
    if (clearsAll) clearPromptCorvantaDrafts(studio);
    else removePromptCorvantaTask(studio, taskId);
    // The button that opened the question may have gone with its card, so the first prompt field
    // takes the focus.
    studio.elements.taskList.querySelector("textarea")?.focus();
  };
  render(
    html`<small>${t("queue")}</small>
      <h2>${dialog.ariaLabel}</h2>
      <p>${t(clearsAll ? "clearText" : "removeText")}</p>
      <div class="actions">
        <button type="button" class="button" autofocus data-dismiss>${t("cancel")}</button>
        <button type="button" class="button danger" @click=${confirm}>${t(clearsAll ? "clearDrafts" : "removeTask")}</button>
      </div>`,
    dialog,
  );
  studio.taskRemoveDialog = dialog;
  // The content is rendered by now, so the autofocus on the cancel button can take effect.
  showModalOnce(dialog);
}

/**
 * The reference outlives a dialog that its own buttons have closed; closing it a second time does
 * nothing.
 */
export function closePromptCorvantaTaskRemoveDialog(studio: ImageStudio): void {
  studio.taskRemoveDialog?.close();
  studio.taskRemoveDialog = undefined;
}
