/*
 * Answers the host's three questions to the vault: its state, a search and a written answer. A
 * search and an answer by meaning take the same path: refresh the index, ask the knowledge base,
 * then merge the failure of the refresh into the retrieval that comes back. The requested local
 * answer leaves the refresh out.
 */
import type { LlmWikiSnapshot } from "../../../../shared/knowledge/articles.ts";
import type {
  KnowledgeFailureCategory,
  KnowledgeRetrieval,
  LlmWikiAnswerRequest,
  LlmWikiAnswerResponse,
  LlmWikiSearchRequest,
  LlmWikiSearchResponse,
} from "../../../../shared/knowledge/questions.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { searchLimit } from "../search/search.ts";
import { gitLogWiki } from "../vault/vault-git.ts";
import { ensureVault, refreshIndex } from "./refresh-index.ts";

export async function getLlmWikiSnapshot(host: CorvantaBackendHost): Promise<LlmWikiSnapshot> {
  const { knowledgeBase, knowledgeBaseVaultDir: vaultPath } = host;
  // The panel opens this folder, also for a user who has yet to put something in it.
  await ensureVault(host);
  // Both reads run side by side, and the snapshot fails if either of them does.
  const [{ articles, searchHealth }, recentCommits] = await Promise.all([
    knowledgeBase.getOverview(),
    gitLogWiki(vaultPath, 8),
  ]);
  return {
    vaultPath,
    articleCount: articles.length,
    indexedChunkCount: searchHealth.indexedChunks,
    searchHealth,
    articles,
    recentCommits,
  };
}

export async function retrieveLlmWiki(
  host: CorvantaBackendHost,
  request: LlmWikiSearchRequest,
): Promise<LlmWikiSearchResponse> {
  const query = request.query.trim();
  // The refresh has to end before the search starts, or the search would miss the new vectors.
  // Null means that no failure is known, which includes a refresh still running after the longest
  // wait.
  const indexFailure = await refreshIndex(host);
  // The cap comes after the clean-up of the limit: 50 becomes 20, and a missing limit stays at the
  // default of 8.
  const result = await host.knowledgeBase.searchWithMetadata(query, {
    limit: Math.min(searchLimit(request.limit), 20),
  });
  const retrieval = withIndexFailure(result.retrieval, indexFailure);
  const { mode, reason } = retrieval;
  host.logLlmWikiDebug("search", {
    queryLength: query.length,
    mode,
    hits: result.hits.map(({ articleId, chunkId, score, matchMode }) => ({
      articleId,
      chunkId,
      score: Number(score.toFixed(4)),
      matchMode,
    })),
  });
  // A refresh can fail while earlier vectors still carry a hybrid search, so the failure alone
  // doesn't change the warning; the mode must be local as well.
  const warning =
    mode === "local-text" && indexFailure ? `已使用本地文字检索（${reason}），语义检索暂不可用。` : result.warning;
  return { query, hits: result.hits, mode, retrieval, warning };
}

export async function answerLlmWiki(
  host: CorvantaBackendHost,
  { question, searchMode }: LlmWikiAnswerRequest,
): Promise<LlmWikiAnswerResponse> {
  // The local path runs no refresh, so the folder is made here for both.
  await ensureVault(host);
  const answer = await (searchMode === "local-text"
    ? host.knowledgeBase.answerLocalText(question)
    : answerByMeaning(host, question));
  host.logLlmWikiDebug("answer", {
    mode: answer.retrieval?.mode ?? "none",
    retrieval: answer.retrieval,
    hitCount: answer.citations.length,
    answerMode: answer.mode,
    citations: answer.citations.map(({ articleId }) => articleId),
  });
  return answer;
}

async function answerByMeaning(host: CorvantaBackendHost, question: string): Promise<LlmWikiAnswerResponse> {
  const indexFailure = await refreshIndex(host);
  const answer = await host.knowledgeBase.answer(question);
  // An answer without a retrieval has no place for the reason and passes unchanged.
  return answer.retrieval ? { ...answer, retrieval: withIndexFailure(answer.retrieval, indexFailure) } : answer;
}

/** The search sees only that vectors are missing; the refresh before it knows why. */
function withIndexFailure(retrieval: KnowledgeRetrieval, failure: KnowledgeFailureCategory | null): KnowledgeRetrieval {
  // For example, "vectors_unavailable" after a refresh that failed with "rate_limited" becomes
  // "rate_limited". A hybrid result keeps its reason, and so does one that already begins with
  // "index_".
  if (!failure || retrieval.mode !== "local-text" || retrieval.reason?.startsWith("index_")) return retrieval;
  return { ...retrieval, reason: failure };
}
