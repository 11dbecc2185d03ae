import { askingWordsOf } from "./asking-words.ts";
import { spacedWords } from "./query-terms.ts";

export function normalizeForStrongMatch(text: string): string {
  return text
    .normalize("NFKC")
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, " ")
    .trim();
}

/** The pieces of a query that are so distinctive that a normalised text which contains one is a strong match. */
export function strongPiecesOf(query: string): string[] {
  const asked = spacedWords(query);
  const isAsking = askingWordsOf(asked);
  const runs = asked
    .map(normalizeForStrongMatch)
    .filter((run) => run.length >= 5)
    .flatMap((run) => [run, run.replaceAll(" ", "")]);
  const pieces = normalizeForStrongMatch(query).split(" ").filter(isStrongNormalizedQueryTerm);
  return [...new Set([...runs, ...pieces])].filter((piece) => !isAsking(piece));
}

function isStrongNormalizedQueryTerm(piece: string): boolean {
  return (piece.match(/\p{Script=Han}/gu)?.length ?? 0) >= 4 || piece.length >= 5;
}
