/*
 * Fills elements marked with data-text, data-label or data-hint from the catalogue, as content,
 * accessible name or placeholder.
 */
import { type shellTexts, t } from "../texts/shell-texts.ts";
import { currentLanguage } from "../texts/texts.ts";
import { el } from "./elements.ts";

/** Writes the catalogue's texts into the markup, again only when the language has changed. */
export function applyStaticI18n(): void {
  const language = currentLanguage();
  // The shell's lang attribute remembers which language was written last. Markup added later in
  // that same language isn't filled by another call.
  if (el.shell.lang === language) return;
  el.shell.lang = language;
  document.documentElement.lang = language;
  for (const element of document.querySelectorAll<HTMLElement>("[data-text]")) {
    element.textContent = textOf(element.dataset.text);
  }
  for (const element of document.querySelectorAll<HTMLElement>("[data-label]")) {
    const text = textOf(element.dataset.label);
    element.ariaLabel = text;
    if (element.matches(".icon-button")) element.dataset.tooltip = text;
  }
  for (const field of document.querySelectorAll<HTMLInputElement>("[data-hint]")) {
    field.placeholder = textOf(field.dataset.hint);
  }
}

/**
 * The cast vouches for keys from the markup, which the compiler can't check.
 */
const textOf = (key: string | undefined) => t(key as keyof typeof shellTexts);
