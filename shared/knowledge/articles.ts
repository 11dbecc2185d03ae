export type ArticleConfidence = "high" | "medium" | "low";

export interface KnowledgeArticleRef {
  /** The path within the vault, with "/" separators and without ".md". */
  articleId: string;
  title: string;
  path: string;
  tags: string[];
  confidence: ArticleConfidence | null;
  updated: string;
}

/** The subject is "[wiki] create|update|delete <article id>" or "[wiki] create starter templates". */
export interface WikiCommitRecord {
  sha: string;
  subject: string;
  isoDate: string;
}

export interface StarterTemplatesResult {
  created: string[];
  skipped: string[];
  commitSha: string | null;
}

export interface KnowledgeSearchHealth {
  mode: "semantic" | "hybrid" | "local-text";
  indexedChunks: number;
  vectorizedChunks: number;
  providerLabel: null;
  message: string;
}

export interface LlmWikiSnapshot {
  vaultPath: string;
  articleCount: number;
  indexedChunkCount: number;
  searchHealth: KnowledgeSearchHealth;
  articles: KnowledgeArticleRef[];
  /** Newest first. */
  recentCommits: WikiCommitRecord[];
}

export interface KnowledgeIndexProgress {
  indexed: number;
  total: number;
  /** How many chunks this run has to embed. */
  changed: number;
  stage: "embedding" | "done";
}

export type KnowledgeHealthAction =
  | { kind: "add-link"; articleId: string; targetArticleId: string | null; label: string }
  | { kind: "add-frontmatter"; articleId: string; fields: { tags: string[] }; label: string };

export interface KnowledgeHealthIssue {
  kind: "broken-link" | "orphan-article" | "index-drift";
  severity: "warning" | "info";
  articleId: string | null;
  title: string | null;
  path: string;
  /** A broken link as it is written. */
  target?: string;
  detail: string;
  action?: KnowledgeHealthAction;
}

export interface KnowledgeHealthReport {
  articleCount: number;
  indexedChunkCount: number;
  availableChunkCount: number;
  issueCount: number;
  generatedAt: string;
  issues: KnowledgeHealthIssue[];
}
