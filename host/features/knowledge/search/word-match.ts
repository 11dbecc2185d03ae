import type { KnowledgeTextChunk } from "../index/chunk-text.ts";
import { subjectTerms, tokenizeQuery } from "./query-terms.ts";
import { stemOf, type TermUse, termCounter } from "./relevance.ts";
import { normalizeForStrongMatch, strongPiecesOf } from "./strong-match.ts";

/** Judges chunks by the words of one query. */
export interface WordMatcher {
  hasTerms: boolean;
  /** From 0 to 1; finding half of the terms already gives 1, and none of the subject 0. */
  scoreLocalText(chunk: KnowledgeTextChunk): number;
  hasStrongLexicalMatch(chunk: KnowledgeTextChunk): boolean;
  countTerms(chunk: KnowledgeTextChunk): TermUse;
}

/** Normalising costs far more than searching, and a chunk lives until its article changes. */
const haystacks = new WeakMap<KnowledgeTextChunk, { lowerCase: string; normalized: string }>();

function haystacksOf(chunk: KnowledgeTextChunk) {
  let known = haystacks.get(chunk);
  if (!known) {
    const text = `${chunk.articleId}\n${chunk.title}\n${chunk.text}`;
    known = { lowerCase: text.toLowerCase(), normalized: normalizeForStrongMatch(text) };
    haystacks.set(chunk, known);
  }
  return known;
}

/** A short word also stands within others, as "fee" in "coffee", where it means nothing. */
function finderOf(term: string): (text: string) => boolean {
  const stem = stemOf(term);
  const count = termCounter(term);
  return (text) => (stem.length > 3 ? text.includes(stem) : count(text) > 0);
}

export function createWordMatcher(query: string): WordMatcher {
  const terms = tokenizeQuery(query);
  const subjects = subjectTerms(query).map(finderOf);
  const strongPieces = strongPiecesOf(query);
  const counters = terms.map(termCounter);
  return {
    hasTerms: terms.length > 0,
    scoreLocalText(chunk) {
      const { lowerCase } = haystacksOf(chunk);
      if (!subjects.some((isIn) => isIn(lowerCase))) return 0;
      let sum = 0;
      for (const term of terms) {
        if (lowerCase.includes(term)) sum += term.length > 1 ? 2 : 1;
        if (sum >= terms.length) return 1;
      }
      return sum === 0 ? 0 : sum / terms.length;
    },
    hasStrongLexicalMatch: (chunk) => strongPieces.some((piece) => haystacksOf(chunk).normalized.includes(piece)),
    countTerms(chunk) {
      const { lowerCase } = haystacksOf(chunk);
      return { counts: counters.map((count) => count(lowerCase)), length: lowerCase.length };
    },
  };
}
