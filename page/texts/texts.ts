import type { Language } from "../../shared/preferences/desktop-preferences.ts";
import { type TextCatalogue, type TextReader, textReader } from "../../shared/text/texts.ts";

export type { TextCatalogue };

let language: Language = "zh-CN";

export function setLanguage(chosen: Language): void {
  language = chosen;
}

export const currentLanguage = (): Language => language;

/** Returns the function that reads a subject's texts in the current language. The compiler checks its keys. */
export const defineTexts = <Key extends string>(texts: TextCatalogue<Key>): TextReader<Key> =>
  textReader(texts, currentLanguage);

/** Returns a check for every drawing. It calls `change` once after the language has changed. */
export function languageWatch(change: () => void): () => void {
  let known = language;
  return () => {
    if (known === language) return;
    known = language;
    change();
  };
}
