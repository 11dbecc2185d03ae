/** The frame that the field editor has put around a prompt box, or the box itself. */
export const promptEditorOf = (textarea: HTMLTextAreaElement): HTMLElement =>
  textarea.closest<HTMLElement>("[data-prompt-customization-editor]") ?? textarea;

/** Says below the prompt why there is no assistant. */
export function showUnavailableReason(textarea: HTMLTextAreaElement, reason: string | null | undefined): void {
  const editor = promptEditorOf(textarea);
  const shown = editor.nextElementSibling;
  const hint = shown?.matches("[data-velmora-revision-unavailable]") ? shown : undefined;
  if (!reason) {
    hint?.remove();
    return;
  }
  const text = hint ?? document.createElement("p");
  text.setAttribute("data-velmora-revision-unavailable", "");
  text.textContent = reason;
  if (!hint) editor.after(text);
}
