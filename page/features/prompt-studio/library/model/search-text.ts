/*
 * Builds the one string of a case in which a query, normalized in the same way, is looked up as a
 * substring.
 */
import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";
import { isPromptLibraryTagCompatible } from "./model-names.ts";
import { taxonomySearchWords } from "./taxonomy.ts";

/** The publisher of the public library does the same with the texts of its search documents. */
export const normalizeSearchText = (text: string): string =>
  text.normalize("NFKC").toLowerCase().replace(/\s+/g, " ").trim();

/**
 * Held by case object, so a case changed in place after its first search would still be found by
 * its old words.
 */
const built = new WeakMap<PromptLibraryCase, string>();

export function promptLibrarySearchText(item: PromptLibraryCase): string {
  // Taken as it is, so it must already be normalized.
  if (item.searchText !== undefined) return item.searchText;
  const known = built.get(item);
  if (known !== undefined) return known;
  const words = [
    ...[item.title, item.summary, item.creator, item.source, item.promptFull],
    ...taxonomySearchWords(item),
    ...item.recommendedModels,
    ...Object.values(item.english ?? {}),
    ...item.tags.filter((tag) => isPromptLibraryTagCompatible(item.category, tag)),
  ];
  const text = normalizeSearchText(words.join(" "));
  built.set(item, text);
  return text;
}
