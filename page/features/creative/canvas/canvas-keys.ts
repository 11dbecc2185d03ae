/**
 * Returns true if a key heard on the document is meant for this canvas: the canvas is shown, and the key was pressed neither
 * in a text field nor in a dialog or another region.
 */
export function isKeyForCanvas(event: KeyboardEvent, canvas: HTMLElement): boolean {
  if (event.isComposing || event.defaultPrevented || !canvas.checkVisibility()) return false;
  const { target } = event;
  if (!(target instanceof HTMLElement) || target === document.body) return !document.querySelector("dialog:modal");
  const region = canvas.closest(".plugin-panel");
  return (
    !target.isContentEditable && !target.matches("input, textarea, select") && (!region || region.contains(target))
  );
}
