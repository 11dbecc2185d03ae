// What every modal dialog does. The browser makes the rest of the page inert, and gives the focus back afterwards.
import { holdSecondClicks } from "./double-click.ts";
import { holdEarlyPresses } from "./early-press.ts";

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
 * which `dismiss` decides.
 */
export function bindModalDismiss(dialog: HTMLDialogElement, dismiss: (cause: Event) => void): void {
  holdSecondClicks();
  dialog.addEventListener("cancel", (event) => event.preventDefault());
  dialog.addEventListener("keydown", wrapTabKey);
  dialog.addEventListener("keydown", (event) => {
    if (event.key !== "Escape" || event.isComposing || event.defaultPrevented) return;
    event.preventDefault();
    event.stopPropagation();
    dismiss(event);
  });
  let pressBeside: PointerEvent | undefined;
  dialog.addEventListener("pointerdown", (event) => {
    pressBeside = event.target === dialog && !isInside(dialog, event) ? event : undefined;
  });
  // Comes right after, unless the press is the second of a double click.
  dialog.addEventListener("mousedown", () => pressBeside && dismiss(pressBeside));
  dialog.addEventListener("click", (event) => {
    if (event.target instanceof Element && event.target.closest("[data-dismiss]")) dismiss(event);
  });
  holdFocus(dialog, () => dialog.open);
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
