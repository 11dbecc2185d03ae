/**
 * A control that is disabled while its change is saved loses the focus. Returns the function to call after each drawing,
 * which gives it back.
 */
export function keepFocusInside(root: HTMLElement): () => void {
  let last: HTMLElement = root;
  root.addEventListener("focusin", ({ target }) => {
    last = target as HTMLElement;
  });
  return () => {
    if (document.activeElement === document.body) (last.isConnected ? last : root).focus({ preventScroll: true });
  };
}
