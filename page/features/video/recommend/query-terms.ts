import { cameraWords, phraseAliases, proofRules, stopWords, synonyms } from "./word-tables.ts";

const latinWords = (text: string): string[] => text.match(/[a-z0-9]+(?:-[a-z0-9]+)*/g) ?? [];
const withParts = (word: string): string[] => [word, ...word.split("-")];

/** Latin words, and Chinese runs as overlapping pairs of characters. */
function tokensFor(text: string): string[] {
  const lowered = text.normalize("NFKC").toLowerCase();
  const pairs = Array.from(lowered.matchAll(/(?=(\p{Script=Han}{2}))/gu), ([, pair]) => pair!);
  return [...latinWords(lowered).flatMap(withParts), ...pairs].filter(
    (token) => token.length >= 2 && !stopWords.has(token),
  );
}

export function queryTerms(intent: string): Set<string> {
  const added = [...phraseAliases, ...proofRules].flatMap(([pattern, terms]) =>
    pattern.test(intent) ? terms.split(" ") : [],
  );
  const terms = new Set([...tokensFor(intent), ...added].flatMap((term) => synonyms.get(term) ?? term));
  if (!cameraWords.test(intent)) for (const term of ["camera", "deep"]) terms.delete(term);
  return terms;
}

/** How many of the terms occur in the values: Latin ones as whole words, Chinese ones anywhere. */
export function overlap(terms: ReadonlySet<string>, values: readonly string[]): number {
  const text = values.join(" ").toLowerCase();
  const words = new Set(latinWords(text).flatMap(withParts));
  return [...terms].filter((term) => (/^[a-z0-9]/.test(term) ? words.has(term) : text.includes(term))).length;
}
