import type { Language } from "../preferences/desktop-preferences.ts";

/** The texts of a subject, in both languages; `{name}` stands for a value given when the text is read. */
export type TextCatalogue<Key extends string = string> = Readonly<Record<Key, Readonly<Record<Language, string>>>>;

export type TextReader<Key extends string> = (key: Key, values?: Readonly<Record<string, string | number>>) => string;

export function textReader<Key extends string>(texts: TextCatalogue<Key>, language: () => Language): TextReader<Key> {
  return (key, values = {}) =>
    texts[key][language()].replace(/\{(\w+)\}/g, (whole, name: string) => String(values[name] ?? whole));
}
