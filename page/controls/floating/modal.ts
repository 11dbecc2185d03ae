// What every modal dialog does. The browser makes the rest of the page inert, and gives the focus back afterwards.
import { html, render } from "lit-html";
import { defineTexts } from "../../texts/texts.ts";
import { holdSecondClicks } from "./double-click.ts";
import { holdEarlyPresses } from "./early-press.ts";

const t = defineTexts({
  discard: { "zh-CN": "放弃已输入的内容？", "en-US": "Discard what you've typed?" },
  keepEditing: { "zh-CN": "继续编辑", "en-US": "Keep editing" },
  discardIt: { "zh-CN": "放弃", "en-US": "Discard" },
});

/** Makes a dialog that its owner puts into the page, draws, opens and closes. */
export function createModal(className: string, dismiss: (cause: Event) => void): HTMLDialogElement {
  const dialog = Object.assign(document.createElement("dialog"), { className });
  bindModalDismiss(dialog, dismiss);
  return dialog;
}

export interface Opening {
  /** It opens by itself: at first it takes no press, and no button has the focus. */
  isUnasked?: boolean | undefined;
  /** Its answer costs the user something: at first it takes no key, as the user may be typing on. */
  isCostly?: boolean | undefined;
}

/** Shows a dialog for once: it leaves the page when it closes. */
export function showModalOnce(dialog: HTMLDialogElement, { isUnasked = false, isCostly = false }: Opening = {}): void {
  dialog.addEventListener("close", () => dialog.remove());
  document.body.append(dialog);
  dialog.showModal();
  if (isUnasked) dialog.focus();
  if (isUnasked || isCostly) holdEarlyPresses(dialog, { takesClicks: !isUnasked })(dialog);
}

/** Opens or closes a dialog as its flag in the state says; calling it again changes nothing. */
export function showModalWhile(dialog: HTMLDialogElement, open: boolean): void {
  if (open) showModal(dialog);
  else hideModal(dialog);
}

export function showModal(dialog: HTMLDialogElement): void {
  if (!dialog.open) dialog.showModal();
}

export function hideModal(dialog: HTMLDialogElement): void {
  if (dialog.open) dialog.close();
}

/**
 * Keeps focus and Tab inside a dialog. Escape, a press beside it and its buttons marked `data-dismiss` ask for its end,
 * which `dismiss` decides, once the user agrees to lose what was typed.
 */
export function bindModalDismiss(dialog: HTMLDialogElement, dismiss: (cause: Event) => void): void {
  const holdsTyping = watchTyping(dialog);
  typingIn.set(dialog, holdsTyping);
  const leave = (cause: Event) => (holdsTyping() ? askToDiscard(dialog, dismiss) : dismiss(cause));
  holdSecondClicks();
  dialog.addEventListener("cancel", (event) => event.preventDefault());
  dialog.addEventListener("keydown", wrapTabKey);
  dialog.addEventListener("keydown", (event) => {
    if (event.key !== "Escape" || event.isComposing || event.defaultPrevented) return;
    event.preventDefault();
    event.stopPropagation();
    leave(event);
  });
  let pressBeside: PointerEvent | undefined;
  dialog.addEventListener("pointerdown", (event) => {
    pressBeside = event.target === dialog && !isInside(dialog, event) ? event : undefined;
  });
  // Comes right after, unless the press is the second of a double click.
  dialog.addEventListener("mousedown", () => pressBeside && leave(pressBeside));
  dialog.addEventListener("click", (event) => {
    if (event.target instanceof Element && event.target.closest("[data-dismiss]")) leave(event);
  });
  holdFocus(dialog, () => dialog.open);
}

const typingIn = new WeakMap<Element, () => boolean>();

/** True while an open dialog holds a typed text that would go with the page. */
export const isTypingInDialog = (): boolean =>
  [...document.querySelectorAll("dialog[open]")].some((dialog) => typingIn.get(dialog)?.());

/** A search is no loss, and a dialog marks a field with `data-kept` if its text comes back or is saved anyway. */
const unwatched = ":read-only, [type=search], [role=combobox], [data-kept]";

/** Returns what tells whether a field of the dialog holds another text than before the user typed in it. */
function watchTyping(dialog: HTMLDialogElement): () => boolean {
  const earlier = new Map<HTMLInputElement | HTMLTextAreaElement, string>();
  dialog.addEventListener("beforeinput", ({ target }) => {
    const isField = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
    if (isField && !earlier.has(target)) earlier.set(target, target.value);
  });
  dialog.addEventListener("close", () => earlier.clear());
  return () =>
    [...earlier].some(([field, text]) => dialog.contains(field) && !field.matches(unwatched) && field.value !== text);
}

function askToDiscard(dialog: HTMLDialogElement, dismiss: (cause: Event) => void): void {
  const question = createModal("dialog", () => question.close());
  const discard = (event: Event) => {
    question.close();
    if (dialog.open) dismiss(event);
  };
  question.ariaLabel = t("discard");
  render(
    html`<h2>${t("discard")}</h2>
      <div class="actions">
        <button type="button" class="button danger" @click=${discard}>${t("discardIt")}</button>
        <button type="button" class="button primary" data-dismiss autofocus>${t("keepEditing")}</button>
      </div>`,
    question,
  );
  showModalOnce(question);
}

function isInside(dialog: HTMLElement, { clientX, clientY }: PointerEvent): boolean {
  const { left, right, top, bottom } = dialog.getBoundingClientRect();
  return clientX >= left && clientX <= right && clientY >= top && clientY <= bottom;
}

/** A control that is disabled or removed leaves the focus to the page, whose keys would then act behind the layer. */
export function holdFocus(layer: HTMLElement, isOpen: () => boolean): void {
  const changes = new MutationObserver(() => {
    const focused = document.activeElement;
    if (isOpen() && (focused === document.body || focused?.matches(":disabled, [inert] *"))) layer.focus();
  });
  changes.observe(layer, { subtree: true, childList: true, attributeFilter: ["disabled", "inert"] });
}

const inputs = "[contenteditable], button, input, select, textarea";
const focusable = `a[href], summary, iframe, [controls], [tabindex], ${inputs}`;

/** Leads Tab from the last control of the dialog that listens to its first one, and back. The browser would leave the page. */
export function wrapTabKey(event: KeyboardEvent): void {
  if (event.key !== "Tab" || event.isComposing || event.defaultPrevented) return;
  const dialog = event.currentTarget as Element;
  const stops = [...dialog.querySelectorAll<HTMLElement>(focusable)].filter((control) => isTabStop(control, dialog));
  if (event.shiftKey) stops.reverse();
  if (event.target !== dialog && event.target !== stops.at(-1)) return;
  event.preventDefault();
  // From the dialog itself the way to an answer doesn't lead over texts that only scroll.
  const next = event.target === dialog ? stops.find((control) => control.matches(inputs)) : undefined;
  (next ?? stops[0])?.focus();
}

function isTabStop(control: HTMLElement, dialog: Element): boolean {
  if (control.matches(':disabled, [tabindex="-1"]') || !control.checkVisibility({ visibilityProperty: true }))
    return false;
  if (!(control instanceof HTMLInputElement) || control.type !== "radio" || control.checked) return true;
  return !dialog.querySelector(`[name="${CSS.escape(control.name)}"]:checked`);
}
