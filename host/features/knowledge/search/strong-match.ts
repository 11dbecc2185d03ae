import { words } from "../../../../shared/text/words.ts";
import { latinRuns } from "./query-terms.ts";

/** Long enough for a strong match, but they are how one asks, not what about. */
const askingWords = new Set(
  words(`about after anything before between could explain instead please should something their there these those
    where which while without would`),
);

export function normalizeForStrongMatch(text: string): string {
  return text
    .normalize("NFKC")
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, " ")
    .trim();
}

/** The pieces of a query that are so distinctive that a normalised text which contains one is a strong match. */
export function strongPiecesOf(query: string): string[] {
  const runs = latinRuns(query)
    .map(normalizeForStrongMatch)
    .filter((run) => run.length >= 5)
    .flatMap((run) => [run, run.replaceAll(" ", "")]);
  const pieces = normalizeForStrongMatch(query).split(" ").filter(isStrongNormalizedQueryTerm);
  return [...new Set([...runs, ...pieces])].filter((piece) => !askingWords.has(piece));
}

function isStrongNormalizedQueryTerm(piece: string): boolean {
  return (piece.match(/\p{Script=Han}/gu)?.length ?? 0) >= 4 || piece.length >= 5;
}
