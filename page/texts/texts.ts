import type { Language } from "../../shared/preferences/desktop-preferences.ts";

/** The texts of a subject, in both languages; `{name}` stands for a value given when the text is read. */
export type TextCatalogue = Readonly<Record<string, Readonly<Record<Language, string>>>>;

let language: Language = "zh-CN";

export function setLanguage(chosen: Language): void {
  language = chosen;
}

export const currentLanguage = (): Language => language;

/** Returns the function that reads a subject's texts in the current language. The compiler checks its keys. */
export function defineTexts<Key extends string>(texts: Readonly<Record<Key, Readonly<Record<Language, string>>>>) {
  return (key: Key, values: Readonly<Record<string, string | number>> = {}): string =>
    texts[key][language].replace(/\{(\w+)\}/g, (whole, name: string) => String(values[name] ?? whole));
}
