import { html, nothing, render, type TemplateResult } from "lit-html";
import { errorReason } from "../../../shared/text/error-message.ts";
import { createModal, type Opening, showModalOnce } from "./modal.ts";

export interface DialogAction<Answer extends string> {
  answer: Answer;
  label: string;
  /** Replaces the label while `run` is under way. */
  busyLabel?: string;
  danger?: boolean;
  /** Asked again whenever a field changes. */
  disabled?(values: FormData): boolean;
  /**
   * Runs before the dialog closes; meanwhile the dialog is busy and can't be dismissed. To keep it open, return or throw
   * the reason, which is shown below the fields.
   */
  run?(values: FormData): string | void | Promise<string | undefined> | Promise<void>;
}

export interface DialogOptions<Answer extends string> extends Opening {
  title: string;
  text?: string;
  className?: string;
  /** Lies in a form: fields with a `name` reach the actions, and `required` or `pattern` hold the last action back. */
  content?: TemplateResult | (() => unknown);
  /** From left to right. The last one is the thing to do next, and what Enter in a field does. */
  actions: readonly DialogAction<Answer>[];
  /** Closes the dialog without an answer: a panel's `whileShown()`, for one. */
  signal?: AbortSignal;
}

export interface Dialog<Answer extends string> {
  readonly form: HTMLFormElement;
  /** Resolves when the dialog has closed: to undefined for Escape. */
  readonly answer: Promise<Answer | undefined>;
  /** Draws `content` again. That happens by itself after a field's "change" and around an action. */
  render(): void;
  close(answer?: Answer): void;
}

/** Asks the user something in a dialog of the page; Escape gives no answer. Focus goes back where it came from. */
export function askInDialog<Answer extends string>(options: DialogOptions<Answer>): Promise<Answer | undefined> {
  return openDialog(options).answer;
}

let lastId = 0;

/** Like `askInDialog`, for a caller that draws the dialog again or closes it. */
export function openDialog<Answer extends string>(options: DialogOptions<Answer>): Dialog<Answer> {
  const { title, text, className = "", content, actions, signal, isUnasked, isCostly } = options;
  const dialog = createModal(`dialog ${className}`, () => running || close());
  const form = Object.assign(document.createElement("form"), { id: `dialog-form-${++lastId}` });
  // A field named "id" would hide the form's own.
  const formId = form.id;
  const main = actions.at(-1);
  // Enter must not delete anything that the user hasn't gone to.
  const focused = isUnasked ? undefined : actions.findLast(({ danger }) => !danger);
  const answer = Promise.withResolvers<Answer | undefined>();
  let running: DialogAction<Answer> | undefined;
  let failure = "";

  const firstField = () => form.querySelector<HTMLElement>("input:not([type=hidden]), select, textarea");

  function close(given?: Answer): void {
    answer.resolve(given);
    signal?.removeEventListener("abort", closeUnanswered);
    dialog.close();
  }

  const closeUnanswered = () => close();

  async function act(action: DialogAction<Answer>): Promise<void> {
    const values = new FormData(form);
    if (running || action.disabled?.(values)) return;
    if (!action.run) return close(action.answer);
    const lastFocus = document.activeElement as HTMLElement | null;
    running = action;
    failure = "";
    draw();
    try {
      const refusal = await action.run(values);
      if (typeof refusal !== "string") return close(action.answer);
      failure = refusal;
    } catch (error) {
      failure = errorReason(error);
    }
    running = undefined;
    draw();
    (form.contains(lastFocus) ? lastFocus : (firstField() ?? lastFocus))?.focus();
  }

  function button(action: DialogAction<Answer>, values: FormData): TemplateResult {
    const isMain = action === main;
    const isRunning = action === running;
    return html`<button
      type=${isMain ? "submit" : "button"}
      form=${formId}
      class="button ${action.danger ? "danger" : isMain ? "primary" : ""}"
      aria-busy=${isRunning}
      ?autofocus=${action === focused && !firstField()}
      ?disabled=${running ? !isRunning : action.disabled?.(values)}
      @click=${() => isMain || act(action)}
    >
      ${(isRunning && action.busyLabel) || action.label}
    </button>`;
  }

  function draw(): void {
    const fields = typeof content === "function" ? content() : content;
    render(html`<fieldset ?disabled=${running !== undefined}>${fields}</fieldset>`, form);
    drawFrame();
  }

  function drawFrame(): void {
    const values = new FormData(form);
    render(
      html`<h2>${title}</h2>
        ${text ? html`<p>${text}</p>` : nothing} ${form}
        <p class="dialog-failure" role="alert">${failure}</p>
        <div class="actions">${actions.map((action) => button(action, values))}</div>`,
      dialog,
    );
  }

  dialog.ariaLabel = title;
  dialog.addEventListener("close", closeUnanswered);
  form.hidden = !content;
  // Not the fields yet: one that shows a stored choice would take the choice back before its own "change".
  form.addEventListener("input", drawFrame);
  form.addEventListener("change", draw);
  form.addEventListener("submit", (event) => {
    event.preventDefault();
    if (main) void act(main);
  });
  signal?.addEventListener("abort", closeUnanswered);
  draw();
  showModalOnce(dialog, { isUnasked, isCostly });
  if (signal?.aborted) close();
  return { form, answer: answer.promise, render: draw, close };
}
