import type { Language } from "../../shared/preferences/desktop-preferences.ts";

/** The texts of a subject, in both languages; `{name}` stands for a value given to `t`. */
export type TextCatalogue = Readonly<Record<string, Readonly<Record<Language, string>>>>;

const catalogue = new Map<string, Readonly<Record<Language, string>>>();
let language: Language = "zh-CN";

/** Adds a subject's texts; two subjects can't use one key. */
export function registerTexts(texts: TextCatalogue): void {
  for (const [key, entry] of Object.entries(texts)) {
    if (catalogue.has(key)) throw new Error(`The text ${key} is registered twice`);
    catalogue.set(key, entry);
  }
}

export function setLanguage(chosen: Language): void {
  language = chosen;
}

export const currentLanguage = (): Language => language;

export function t(key: string, values: Readonly<Record<string, string | number>> = {}): string {
  const text = catalogue.get(key)?.[language];
  if (text === undefined) throw new Error(`There is no text ${key}`);
  return text.replace(/\{(\w+)\}/g, (whole, name: string) => String(values[name] ?? whole));
}

/** Returns the function that reads a subject's texts in the current language. The compiler checks its keys. */
export function defineTexts<Key extends string>(texts: Readonly<Record<Key, Readonly<Record<Language, string>>>>) {
  return (key: Key, values: Readonly<Record<string, string | number>> = {}): string =>
    texts[key][language].replace(/\{(\w+)\}/g, (whole, name: string) => String(values[name] ?? whole));
}
