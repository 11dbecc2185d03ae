import { html, nothing, render, type TemplateResult } from "lit-html";
import { whenDialogMayOpen } from "../../../controls/floating/dialog-moment.ts";
import { createModal, showModalOnce } from "../../../controls/floating/modal.ts";
import "./confirm-generation.css";

export interface PaymentConfirmation {
  title: string;
  /** What is ordered and what it costs. */
  content: unknown;
  cancelLabel: string;
  confirmLabel: string;
  /** Becomes a data attribute of the confirming button, by which others find it. */
  mark?: string;
}

/** As long as a press counts as the one that is answered. */
const TYPING_PAUSE_MS = 1000;

let finishOpen: ((confirmed: boolean) => void) | null = null;

/** Resolves to true if the user confirms. There is one dialog for the page: to a second request the answer is false. */
export function confirmPayment(options: PaymentConfirmation): Promise<boolean> {
  if (finishOpen) return Promise.resolve(false);
  const { title, content, cancelLabel, confirmLabel, mark } = options;
  const answer = Promise.withResolvers<boolean>();
  const dialog = createModal("dialog generation-confirmation", () => finish(false));
  dialog.role = "alertdialog";
  dialog.ariaLabel = title;

  function finish(confirmed: boolean): void {
    if (finishOpen !== finish) return;
    finishOpen = null;
    removeEventListener("keydown", takeEscape, { capture: true });
    dialog.close();
    answer.resolve(confirmed);
  }

  function takeEscape(event: KeyboardEvent): void {
    if (event.isComposing || event.key !== "Escape") return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (!dialog.ariaDisabled) finish(false);
  }

  render(
    html`<h2>${title}</h2>
      ${content}
      <div class="actions">
        <button type="button" class="button" @click=${() => finish(false)}>${cancelLabel}</button>
        <button type="button" class="button primary" autofocus @click=${() => finish(true)}>${confirmLabel}</button>
      </div>`,
    dialog,
  );
  if (mark) dialog.querySelector<HTMLElement>(".primary")!.dataset[mark] = "true";
  finishOpen = finish;
  // The price may have taken long to read, and the user may be writing the next prompt.
  void whenDialogMayOpen(TYPING_PAUSE_MS).then((isUnasked) => {
    if (finishOpen !== finish) return;
    addEventListener("keydown", takeEscape, { capture: true });
    showModalOnce(dialog, { isUnasked, isCostly: true });
  });
  return answer.promise;
}

/** Ends an open confirmation as if the user had cancelled it. */
export function cancelPaymentConfirmation(): void {
  finishOpen?.(false);
}

/** What will be sent, word for word, each under its heading. */
export function promptPreviews(
  prompts: readonly { heading: string; prompt: string }[],
): TemplateResult | typeof nothing {
  if (prompts.length === 0) return nothing;
  return html`<div class="generation-prompts">
    ${prompts.map(
      ({ heading, prompt }) =>
        html`<section>
          <h3>${heading}</h3>
          <pre tabindex="0" role="group" aria-label=${heading}>${prompt}</pre>
        </section>`,
    )}
  </div>`;
}
