// Surfaces that are part of the page's markup and are open as long as a flag of the state says so.

const cameFrom = new WeakMap<Element, Element | null>();

/** Shows or hides an element; the focus goes into it and back where it came from. */
export function showWhile(floating: HTMLElement, open: boolean): void {
  floating.ariaHidden = String(!open);
  if (open !== floating.classList.contains("hidden")) return;
  // A control that was disabled meanwhile has left the focus to the document.
  const heldFocus = floating.contains(document.activeElement) || document.activeElement === document.body;
  if (open) cameFrom.set(floating, document.activeElement);
  floating.classList.toggle("hidden", !open);
  if (open) {
    floating.tabIndex = -1;
    floating.focus({ preventScroll: true });
  } else if (heldFocus) {
    (cameFrom.get(floating) as HTMLElement | null)?.focus({ preventScroll: true });
  }
}
