/*
 * Draws the three dialogs that rename a thread, delete a thread or remove a project. Each is open
 * exactly while its target stands in `state`, so opening means setting the target and rendering,
 * and closing means clearing it and rendering. The buttons run the changes of `thread-changes.ts`,
 * which clear the target on success and leave it on failure. `whileBusy` keeps a button from
 * starting a change that is still running.
 */
import { render as draw, html, nothing, type TemplateResult } from "lit-html";
import { ref } from "lit-html/directives/ref.js";
import { bindModalDismiss, showModalWhile } from "../../../controls/floating/modal.ts";
import { el } from "../../elements.ts";
import { render } from "../../render.ts";
import { findSessionSummary } from "../../selectors.ts";
import { state } from "../../state.ts";
import { projectName } from "../arrange/projects.ts";
import { threadTitle } from "../arrange/thread-labels.ts";
import { t } from "../texts.ts";
import { handleDeleteThread, handleRemoveProject, handleRenameThread, projectThreads } from "./thread-changes.ts";

/** The caller renders. */
export function openRenameDialog(sessionId: string): void {
  // A thread that isn't in the list gets no dialog, and a target that was set before stays.
  if (findSessionSummary(sessionId)) state.threadRenameTargetId = sessionId;
}

export function listenToSidebarDialogs(): void {
  for (const dialog of [el.threadRenameModal, el.threadDeleteModal, el.projectRemoveModal]) {
    // Whichever dialog is dismissed, all three targets are cleared, and the render then closes it.
    bindModalDismiss(dialog, () => {
      state.threadRenameTargetId = null;
      state.threadDeleteTargetId = null;
      state.projectRemoveTargetPath = null;
      render();
    });
  }
}

export function drawSidebarDialogs(): void {
  // A target that is null passes through `&&` as null, which `drawDialog` takes as closed.
  const { threadRenameTargetId: renamed, threadDeleteTargetId: deleted, projectRemoveTargetPath: removed } = state;
  drawDialog(el.threadRenameModal, renamed && renameDialog(renamed));
  drawDialog(el.threadDeleteModal, deleted && deleteDialog(deleted));
  drawDialog(el.projectRemoveModal, removed && removeDialog(removed));
}

function drawDialog(dialog: HTMLDialogElement, content: TemplateResult | null | ""): void {
  // The content is drawn before the dialog opens. A closed dialog is emptied, so the next opening
  // starts with a new field and not with the text typed last time.
  draw(content || nothing, dialog);
  showModalWhile(dialog, Boolean(content));
}

function renameDialog(sessionId: string): TemplateResult {
  const rename = (event: SubmitEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    const title = new FormData(event.target as HTMLFormElement).get("title") as string;
    // The submitter is the button below the form, also when Enter is pressed in the field, so both
    // ways share one lock.
    void whileBusy(event.submitter, () => handleRenameThread(sessionId, title));
  };
  // The button stands outside the form and is tied to it by the form's id. `value` is set as an
  // attribute, which is only the default of the field, so a redraw doesn't overwrite what the user
  // has typed.
  return html`<h2>${t("thread.rename")}</h2>
    <form id="thread-rename-form" @submit=${rename}>
      <input
        class="input"
        name="title"
        aria-label=${t("dialog.threadTitle")}
        autocomplete="off"
        value=${titleOf(sessionId) ?? ""}
        ${ref(selectOnceShown)}
      />
    </form>
    <div class="actions">
      ${cancelButton()}
      <button class="button primary" form="thread-rename-form">${t("dialog.rename")}</button>
    </div>`;
}

function deleteDialog(sessionId: string): TemplateResult {
  // A thread that has left the list has no title, and the question is then asked without one.
  const title = titleOf(sessionId);
  return html`<h2>${t("thread.delete")}</h2>
    <p>${title === undefined ? t("dialog.deleteThread") : t("dialog.deleteNamedThread", { title })}</p>
    ${dangerousActions(t("dialog.delete"), () => handleDeleteThread(sessionId))}`;
}

function titleOf(sessionId: string): string | undefined {
  const thread = findSessionSummary(sessionId);
  return thread && threadTitle(thread);
}

/**
 * The threads are counted anew at each draw, so after a partial deletion the dialog names those
 * that are left.
 */
function removeDialog(path: string): TemplateResult {
  const values = {
    name: projectName(path),
    count: projectThreads(path).length,
  };
  return html`<h2>${t("project.remove")}</h2>
    <p>${t("dialog.removeProject", values)}</p>
    ${dangerousActions(t("dialog.remove"), () => handleRemoveProject(path))}`;
}

const dangerousActions = (label: string, act: () => Promise<void>): TemplateResult =>
  html`<div class="actions">
    ${cancelButton()}
    <button
      type="button"
      class="button danger"
      @click=${(event: MouseEvent) => whileBusy(event.currentTarget as HTMLElement, act)}
    >
      ${label}
    </button>
  </div>`;

const cancelButton = (): TemplateResult =>
  html`<button type="button" class="button" data-dismiss>${t("cancel")}</button>`;

/** A second press, also of Enter, can't start the same change again. */
async function whileBusy(button: HTMLElement | null, change: () => Promise<void>): Promise<void> {
  // The lock is the attribute on the button itself, so it holds across redraws that keep the
  // element.
  if (button?.ariaBusy) return;
  if (button) button.ariaBusy = "true";
  // The changes given here turn their failures into a notice and don't reject, so the button is
  // released after a failed one too.
  await change();
  if (button) button.ariaBusy = null;
}

function selectOnceShown(field: Element | undefined): void {
  // The ref is called while the template is drawn, before the dialog is shown. A hidden field
  // can't take the focus, hence the wait for the next frame.
  requestAnimationFrame(() => {
    if (!(field instanceof HTMLInputElement)) return;
    field.focus();
    field.select();
  });
}
