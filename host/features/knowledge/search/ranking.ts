import type { KnowledgeSearchHit } from "../../../../shared/knowledge/questions.ts";
import { textStart } from "../../../core/cut-text.ts";
import { mapInSlices } from "../../../core/time-slices.ts";
import type { KnowledgeTextChunk } from "../index/chunk-text.ts";
import { intentBoost } from "./intent-boost.ts";
import { relativeToBest, relevanceOf } from "./relevance.ts";
import { createWordMatcher } from "./word-match.ts";

export interface RankingOptions {
  limit: number;
  /** The least score of a hit by meaning. */
  threshold: number;
}

interface ScoredChunk {
  chunk: KnowledgeTextChunk;
  score: number;
  /** A score only counts the terms that were found; this also weighs them. */
  relevance: number;
}

/** Above every score that meaning alone can reach. */
const strongMatchScore = (localScore: number) => 1.05 + 0.05 * localScore;

type Order = (one: ScoredChunk, other: ScoredChunk) => number;

/** Equal scores are the rule: half of the terms already give the highest. */
const byScore: Order = (one, other) => other.score - one.score || other.relevance - one.relevance;

/**
 * With words alone, relevance leads. Most character pairs of a Chinese question are its wording ("怎么", "应该"), and a
 * long text that happens to hold many of them would outscore the short one that is about the subject.
 */
const byRelevance: Order = (one, other) => other.relevance - one.relevance + SCORE_WEIGHT * (other.score - one.score);
const SCORE_WEIGHT = 0.4;

export async function searchLocalText(
  chunks: readonly KnowledgeTextChunk[],
  query: string,
  { limit }: RankingOptions,
): Promise<KnowledgeSearchHit[]> {
  const words = createWordMatcher(query);
  if (!words.hasTerms) return [];
  const relevances = await relevanceOf(await mapInSlices(chunks, words.countTerms));
  const scored = await mapInSlices(chunks, (chunk, index) => {
    const localScore = words.scoreLocalText(chunk);
    const score = words.hasStrongLexicalMatch(chunk) ? strongMatchScore(localScore) : localScore;
    return { chunk, score, relevance: relevances[index]! };
  });
  return scored
    .filter(({ score }) => score > 0)
    .sort(byRelevance)
    .slice(0, limit)
    .map(({ chunk, score }) => hitOf(chunk, score, "local-text"));
}

/** `vectors` holds the vector of each chunk, in their order. */
export async function searchHybrid(
  chunks: readonly KnowledgeTextChunk[],
  vectors: readonly Float32Array[],
  queryVector: Float32Array,
  query: string,
  { limit, threshold }: RankingOptions,
): Promise<KnowledgeSearchHit[]> {
  const words = createWordMatcher(query);
  const boostOf = intentBoost(query);
  const cosines = await mapInSlices(vectors, (vector) => cosineSimilarity(queryVector, vector));
  const closeness = relativeToBest(cosines);
  const relevances = await relevanceOf(await mapInSlices(chunks, words.countTerms));
  const judged = await mapInSlices(chunks, (chunk, index) => {
    const cosine = cosines[index]!;
    const localScore = words.scoreLocalText(chunk);
    const boost = boostOf(chunk.articleId);
    const meaningScore = 0.72 * cosine + 0.18 * localScore + boost;
    const byMeaning = cosine >= 0 && meaningScore >= threshold;
    const byWords = localScore > 0 && words.hasStrongLexicalMatch(chunk);
    const score = byWords ? strongMatchScore(localScore) + boost : meaningScore;
    return { chunk, score, relevance: closeness[index]! + relevances[index]!, isHit: byMeaning || byWords };
  });
  return judged
    .filter(({ isHit }) => isHit)
    .sort(byScore)
    .slice(0, limit)
    .map(({ chunk, score }) => hitOf(chunk, score, "hybrid"));
}

/** Over the common start of the two; 0 when either is empty. */
function cosineSimilarity(one: Float32Array, other: Float32Array): number {
  const length = Math.min(one.length, other.length);
  let product = 0;
  let oneSquared = 0;
  let otherSquared = 0;
  for (let index = 0; index < length; index++) {
    const a = one[index]!;
    const b = other[index]!;
    product += a * b;
    oneSquared += a * a;
    otherSquared += b * b;
  }
  return oneSquared === 0 || otherSquared === 0 ? 0 : product / Math.sqrt(oneSquared * otherSquared);
}

export function hitOf(
  { articleId, title, path, chunkId, text }: KnowledgeTextChunk,
  score: number,
  matchMode: KnowledgeSearchHit["matchMode"],
): KnowledgeSearchHit {
  return { articleId, title, path, chunkId, score, snippet: textStart(text, 240), sourceText: text, matchMode };
}
