import { html, render, type TemplateResult } from "lit-html";

export interface DialogOptions<Answer extends string> {
  title: string;
  text?: string;
  content?: TemplateResult;
  /** From left to right; the last one is the thing to do next. */
  actions: readonly { answer: Answer; label: string; danger?: boolean }[];
}

/** Asks the person something in a dialog of the page; Escape gives no answer. Focus goes back where it came from. */
export function askInDialog<Answer extends string>(options: DialogOptions<Answer>): Promise<Answer | undefined> {
  const dialog = document.createElement("dialog");
  dialog.className = "dialog";
  dialog.setAttribute("aria-label", options.title);
  const last = options.actions.length - 1;
  render(
    html`<h2>${options.title}</h2>
      ${options.text ? html`<p>${options.text}</p>` : null} ${options.content}
      <div class="actions">
        ${options.actions.map(
          ({ answer, label, danger }, index) =>
            html`<button
              type="button"
              class="button ${danger ? "danger" : index === last ? "primary" : ""}"
              ?autofocus=${index === last}
              @click=${() => dialog.close(answer)}
            >
              ${label}
            </button>`,
        )}
      </div>`,
    dialog,
  );
  document.body.append(dialog);
  dialog.showModal();
  return new Promise((resolve) => {
    dialog.addEventListener("close", () => {
      dialog.remove();
      resolve((dialog.returnValue || undefined) as Answer | undefined);
    });
  });
}
