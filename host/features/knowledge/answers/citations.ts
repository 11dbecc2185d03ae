import type { KnowledgeCitation, KnowledgeSearchHit } from "../../../../shared/knowledge/questions.ts";
import type { KnowledgeTextChunk } from "../index/chunk-text.ts";
import { isProfileQuestion } from "../search/query-terms.ts";
import { hitOf } from "../search/ranking.ts";
import { normalizeForStrongMatch, strongPiecesOf } from "../search/strong-match.ts";

const MAX_CITED_ARTICLES = 3;
const FOLLOWING_CHUNKS = 3;

/** A question about the user is answered from their profile, when that has a hit. */
export function focusHitsForQuestion(
  question: string,
  hits: readonly KnowledgeSearchHit[],
): readonly KnowledgeSearchHit[] {
  const ofProfile = hits.filter(({ articleId }) => /^00_profile\//i.test(articleId));
  return isProfileQuestion(question) && ofProfile.length > 0 ? ofProfile : hits;
}

/** Puts behind each hit the chunks that follow it in its article. */
export function expandHitsWithAdjacentChunks(
  hits: readonly KnowledgeSearchHit[],
  chunks: readonly KnowledgeTextChunk[],
): KnowledgeSearchHit[] {
  const expanded = hits.flatMap((hit) => {
    const next = chunks.findIndex(({ chunkId }) => chunkId === hit.chunkId) + 1;
    const following = next > 0 ? chunks.slice(next, next + FOLLOWING_CHUNKS) : [];
    const neighbours = following
      .filter(({ articleId }) => articleId === hit.articleId)
      .map((chunk, index) => hitOf(chunk, Math.max(0, hit.score - 0.001 * (index + 1)), hit.matchMode));
    return [hit, ...neighbours];
  });
  return expanded.filter(({ chunkId }, index) => expanded.findIndex((hit) => hit.chunkId === chunkId) === index);
}

/** The first hit of a fourth article ends the walk: what ranks below it is too weak to cite. */
export function aggregateHitsByArticle(hits: readonly KnowledgeSearchHit[]): KnowledgeCitation[] {
  const snippetLimit = snippetsPerArticleForAnswer(hits);
  const citations = new Map<string, KnowledgeCitation>();
  for (const { articleId, title, path, sourceText } of hits) {
    const snippets = citations.get(articleId)?.snippets;
    if (snippets) {
      if (snippets.length < snippetLimit && !snippets.includes(sourceText)) snippets.push(sourceText);
      continue;
    }
    if (citations.size === MAX_CITED_ARTICLES) break;
    citations.set(articleId, { articleId, title, path, snippets: [sourceText] });
  }
  return [...citations.values()];
}

function snippetsPerArticleForAnswer(hits: readonly KnowledgeSearchHit[]): number {
  return hits.every(({ articleId }) => articleId === hits[0]?.articleId) ? 12 : 6;
}

/** When one citation matches the question strongly, those that don't are dropped, except the most relevant. */
export function pruneCitationsForStrongMatches(question: string, citations: KnowledgeCitation[]): KnowledgeCitation[] {
  const pieces = strongPiecesOf(question);
  const strong = citations.filter(({ articleId, title, path, snippets }) => {
    const haystack = normalizeForStrongMatch([articleId, title, path, ...snippets].join("\n"));
    return pieces.some((piece) => haystack.includes(piece));
  });
  return strong.length > 0 ? citations.filter((one, place) => place === 0 || strong.includes(one)) : citations;
}
