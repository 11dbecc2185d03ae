export type KnowledgeFailureCategory =
  | "configuration"
  | "invalid_response"
  | "authorization"
  | "rate_limited"
  | "request_limit"
  | "network"
  | "request_failed";

export type KnowledgeIndexProblem = "index_missing" | "index_unreadable" | "index_invalid";

export type KnowledgeRetrievalReason =
  | KnowledgeFailureCategory
  | KnowledgeIndexProblem
  | "inventory_failed"
  | "local_inventory"
  | "local_requested"
  | "vectors_unavailable";

/** How a search went, so that an empty vault, an unreadable one and a search without hits can be told apart. */
export interface KnowledgeRetrieval {
  mode: "none" | "local-text" | "hybrid";
  outcome: "failed" | "empty" | "matched" | "no-match";
  /** Why the search wasn't hybrid. */
  reason: KnowledgeRetrievalReason | null;
  articleCount: number;
  chunkCount: number;
  hitCount: number;
  /** The articles of which only the start was searched, for their length. */
  cutArticles?: { count: number; first: string };
}

export interface KnowledgeSearchHit {
  articleId: string;
  title: string;
  path: string;
  chunkId: string;
  score: number;
  snippet: string;
  /** The whole chunk. */
  sourceText: string;
  matchMode: "hybrid" | "local-text";
}

export interface KnowledgeSearchResult {
  hits: KnowledgeSearchHit[];
  retrieval: KnowledgeRetrieval;
  warning: string | null;
}

export interface KnowledgeCitation {
  articleId: string;
  title: string;
  path: string;
  snippets: string[];
}

export interface KnowledgeAnswer {
  question: string;
  /** Markdown, in which "[1]" refers to the first citation. */
  answer: string;
  citations: KnowledgeCitation[];
  /** What material is missing. */
  gaps: string | null;
  mode: "insufficient" | "extractive" | "synthesized" | "enumeration";
  warning?: string | null;
  /** The answer consists of excerpts, since the model gave none. */
  isFallback?: true;
  /** Absent for an empty question. */
  retrieval?: KnowledgeRetrieval;
}

export interface LlmWikiSearchRequest {
  query: string;
  limit?: number;
}

export interface LlmWikiSearchResponse extends KnowledgeSearchResult {
  query: string;
  mode: KnowledgeRetrieval["mode"];
}

export interface LlmWikiAnswerRequest {
  question: string;
  /** "local-text" calls neither the embedding service nor a model. */
  searchMode?: "auto" | "local-text";
}

export type LlmWikiAnswerResponse = KnowledgeAnswer;
