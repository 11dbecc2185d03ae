import { el } from "./elements.ts";

// Dialogs that stand in the page's markup. The browser keeps the focus inside them and takes it back afterwards.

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

/** Escape, a press beside the dialog and its buttons marked `data-dismiss` ask for its end, which `dismiss` decides. */
export function bindModalDismiss(dialog: HTMLDialogElement, dismiss: () => void): void {
  // The state alone decides whether a dialog is open.
  dialog.addEventListener("cancel", (event) => event.preventDefault());
  dialog.addEventListener("keydown", (event) => {
    if (event.key !== "Escape" || event.isComposing) return;
    // A menu inside the dialog goes first, by itself.
    if (dialog.querySelector(":popover-open")) return;
    event.preventDefault();
    dismiss();
  });
  dialog.addEventListener("pointerdown", (event) => {
    if (event.target === dialog && !isInside(dialog, event)) dismiss();
  });
  dialog.addEventListener("click", (event) => {
    if (event.target instanceof Element && event.target.closest("[data-dismiss]")) dismiss();
  });
}

function isInside(dialog: HTMLElement, { clientX, clientY }: PointerEvent): boolean {
  const { left, right, top, bottom } = dialog.getBoundingClientRect();
  return clientX >= left && clientX <= right && clientY >= top && clientY <= bottom;
}

/** True while a dialog or the login gate covers the workbench, whose shortcuts then rest. */
export function isWorkbenchCovered(): boolean {
  return el.shell.inert || document.querySelector("dialog:modal:not(#command-palette)") !== null;
}

/** A control that is disabled or removed leaves the focus to the page, whose keys would then act behind the dialog. */
export function keepFocusInside(dialog: HTMLDialogElement): void {
  const focused = document.activeElement;
  if (dialog.open && (focused === document.body || focused?.matches(":disabled"))) dialog.focus();
}

/** Leads Tab from the last control of the dialog that listens to its first one, and back. */
export function wrapTabKey(event: KeyboardEvent): void {
  if (event.key !== "Tab" || event.isComposing) return;
  const all = (event.currentTarget as Element).querySelectorAll<HTMLElement>("summary, :is(button, input):enabled");
  const controls = [...all].filter((control) => control.checkVisibility());
  if (event.shiftKey) controls.reverse();
  if (event.target !== controls.at(-1)) return;
  event.preventDefault();
  controls[0]?.focus();
}
