/*
 * Fills marked elements with texts in the current language.
 */
import { el } from "../shell/elements.ts";
import { currentLanguage, t } from "./texts.ts";

/** Writes the catalogue's texts into the markup, again only when the language has changed. */
export function applyStaticI18n(): void {
  const language = currentLanguage();
  // The shell's `lang` records the language last written, so marked elements added later stay
  // untouched until the language changes.
  if (el.shell.lang === language) return;
  el.shell.lang = language;
  document.documentElement.lang = language;
  // Setting `textContent` replaces all children, so `data-text` belongs on elements that hold only
  // text.
  for (const element of document.querySelectorAll<HTMLElement>("[data-text]")) {
    element.textContent = t(element.dataset.text!);
  }
  for (const element of document.querySelectorAll<HTMLElement>("[data-label]")) {
    const text = t(element.dataset.label!);
    element.ariaLabel = text;
    if (element.matches(".icon-button")) element.dataset.tooltip = text;
  }
  for (const field of document.querySelectorAll<HTMLInputElement>("[data-hint]")) {
    field.placeholder = t(field.dataset.hint!);
  }
}
