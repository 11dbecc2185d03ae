/*
 * Asks for confirmation in a modal before full access is allowed. Opening it paints the content
 * and shows it; after that the caller repaints it whenever the contexts change. The
 * acknowledgement lives in the closure and so survives these repaints, while busy, failure and
 * mode state is read afresh each time. The dialog changes no permission itself: the confirming
 * button only calls back to the caller.
 */
import { html, render } from "lit-html";
import { createModal, showModalOnce } from "../../controls/floating/modal.ts";
import type { AccessContexts } from "./access-contexts.ts";
import { t } from "./texts.ts";

export interface FullAccessDialog {
  paint(): void;
  remove(): void;
}

interface DialogOptions {
  contexts: AccessContexts;
  allow(): void;
  dismiss(): void;
}

/**
 * Each subject yields two text keys, such as confirm.files and confirm.files.detail. The const
 * assertion keeps the subjects literal, so these keys stay exact types.
 */
const consequences = [
  ["ti ti-folder", "files"],
  ["ti ti-terminal-2", "commands"],
  ["ti ti-world", "network"],
] as const;

/** The only way to full access: it says what the agent may then do, and starts on Cancel. */
export function openFullAccessDialog({ contexts, allow, dismiss }: DialogOptions): FullAccessDialog {
  const dialog = createModal("dialog full-access-dialog", dismiss);
  dialog.dataset.permissionFullConfirmation = "";
  // Both ids must match the heading and the paragraph in the template, or the dialog loses its
  // accessible name and description.
  dialog.setAttribute("aria-labelledby", "full-access-title");
  dialog.setAttribute("aria-describedby", "full-access-description");
  let acknowledged = true;

  // Repaints at once because the confirming button is enabled only while the box is checked.
  function acknowledge(event: Event): void {
    acknowledged = (event.target as HTMLInputElement).checked;
    paint();
  }

  function paint(): void {
    // A status is shown only together with a running or failed request, so a plain saved leaves
    // the live region empty.
    const { busy, failed, readFailed, status } = contexts.current;
    // Remembered before the render, which may disable this very element; the check for that has to
    // follow the render.
    const focused = document.activeElement;
    render(
      html`<h2 id="full-access-title">
          <i class="ti ti-shield-exclamation" aria-hidden="true"></i>${t("confirm.title")}
        </h2>
        <p id="full-access-description">${t("confirm.description")}</p>
        <ul>
          ${consequences.map(
            ([icon, subject]) =>
              html`<li>
                <i class=${icon} aria-hidden="true"></i>
                <strong>${t(`confirm.${subject}`)}</strong>
                <span>${t(`confirm.${subject}.detail`)}</span>
              </li>`,
          )}
        </ul>
        <label>
          <input
            type="checkbox"
            data-permission-risk-ack
            .checked=${acknowledged}
            ?disabled=${busy || contexts.changingMode}
            @change=${acknowledge}
          />${t("confirm.acknowledgement")}
        </label>
        <p aria-live="polite" data-permission-full-status>${status && (busy || failed || readFailed) ? t(`status.${status}`) : ""}</p>
        <div class="actions">
          <button type="button" class="button" autofocus data-dismiss data-permission-cancel-full>${t("cancel")}</button>
          <button
            type="button"
            class="button danger"
            data-permission-confirm-full
            ?disabled=${!acknowledged || !contexts.canChangeMode}
            @click=${allow}
          >
            ${t("allowFullAccess")}
          </button>
        </div>`,
      dialog,
    );
    // Cancel is what remains to be done.
    if (focused?.matches(":disabled")) dialog.querySelector<HTMLElement>("[data-dismiss]")?.focus();
  }

  // The content, with its autofocus on Cancel, has to be in place before the dialog is shown.
  paint();
  showModalOnce(dialog);
  return { paint, remove: () => dialog.remove() };
}
