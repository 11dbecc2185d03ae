// BM25: a term weighs more the rarer it is in the vault and the more often a chunk uses it, for the chunk's length.
import { mapInSlices } from "../../../core/time-slices.ts";

/** How soon further uses of a term stop adding weight. */
const SATURATION = 1.2;
const LENGTH_WEIGHT = 0.75;

export interface TermUse {
  /** How often the chunk uses each term of the query. */
  counts: readonly number[];
  length: number;
}

/** One value for each of the vault's chunks, from 0 to 1 for the most relevant one. */
export async function relevanceOf(chunks: readonly TermUse[]): Promise<number[]> {
  let wholeLength = 0;
  const users = (chunks[0]?.counts ?? []).map(() => 0);
  await mapInSlices(chunks, ({ counts, length }) => {
    wholeLength += length;
    for (const [term, count] of counts.entries()) if (count > 0) users[term]!++;
  });
  const averageLength = wholeLength / chunks.length;
  const rarities = users.map((count) => Math.log(1 + (chunks.length - count + 0.5) / (count + 0.5)));
  const weights = await mapInSlices(chunks, ({ counts, length }) => {
    const damping = SATURATION * (1 - LENGTH_WEIGHT + (LENGTH_WEIGHT * length) / averageLength);
    return counts.reduce((sum, count, term) => sum + (rarities[term]! * count) / (count + damping), 0);
  });
  return relativeToBest(weights);
}

export function relativeToBest(values: readonly number[]): number[] {
  const best = values.reduce((most, value) => Math.max(most, value), 0);
  return values.map((value) => (best > 0 ? value / best : 0));
}

/** Returns a function that counts the term in a lower-case text. A Latin term counts where a word begins with its stem. */
export function termCounter(term: string): (text: string) => number {
  const isLatin = isLetterOrDigit(term.charCodeAt(0));
  const stem = stemOf(term);
  return (text) => {
    let count = 0;
    for (let at = text.indexOf(stem); at >= 0; at = text.indexOf(stem, at + stem.length)) {
      if (!isLatin || !isLetterOrDigit(text.charCodeAt(at - 1))) count++;
    }
    return count;
  };
}

export const stemOf = (term: string): string => term.replace(/(?<=[a-z]{4})(?:ing|ed|es|e|s)$/, "");

const isLetterOrDigit = (code: number) => (code >= 0x61 && code <= 0x7a) || (code >= 0x30 && code <= 0x39);
