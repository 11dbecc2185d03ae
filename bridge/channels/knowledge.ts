import type {
  KnowledgeHealthReport,
  KnowledgeIndexProgress,
  LlmWikiSnapshot,
  StarterTemplatesResult,
} from "../../shared/knowledge/articles.ts";
import type {
  LlmWikiAnswerRequest,
  LlmWikiAnswerResponse,
  LlmWikiSearchRequest,
  LlmWikiSearchResponse,
} from "../../shared/knowledge/questions.ts";
import type {
  LlmWikiClearSourceRecordsRequest,
  LlmWikiClearSourceRecordsResponse,
  LlmWikiNormalizeSourcesRequest,
  LlmWikiNormalizeSourcesResponse,
  LlmWikiPromoteSourcesRequest,
  LlmWikiPromoteSourcesResponse,
  LlmWikiSourceNormalizerSnapshot,
  LlmWikiSourceProgress,
  SourceWorkStage,
} from "../../shared/knowledge/sources.ts";
import type { KnowledgeWriteReport } from "../../shared/knowledge/write-report.ts";
import { push, request } from "../members.ts";

/** What the knowledge base needs of the desktop; a cancelled choice is an empty list or null. */
export const knowledgeSourceMembers = {
  pickLlmWikiSourceFiles: request<[], string[]>("knowledge:pick-llm-wiki-source-files"),
  pickLlmWikiSourceFolder: request<[], string | null>("knowledge:pick-llm-wiki-source-folder"),
  /** False when the desktop could not open it. */
  openLlmWikiSourcesFolder: request<[], boolean>("knowledge:open-llm-wiki-sources-folder"),
};

export const knowledgeMembers = {
  getLlmWikiSnapshot: request<[], LlmWikiSnapshot>("knowledge:get-llm-wiki-snapshot"),
  searchLlmWiki: request<[request: LlmWikiSearchRequest], LlmWikiSearchResponse>("knowledge:search-llm-wiki"),
  answerLlmWiki: request<[request: LlmWikiAnswerRequest], LlmWikiAnswerResponse>("knowledge:answer-llm-wiki"),
  /** A long run goes on after the request has returned. */
  reindexLlmWiki: request<[], void>("knowledge:reindex-llm-wiki"),
  healthCheckLlmWiki: request<[], KnowledgeHealthReport>("knowledge:health-check-llm-wiki"),
  createLlmWikiStarterTemplates: request<[], StarterTemplatesResult>("knowledge:create-llm-wiki-starter-templates"),
  getLlmWikiSourceNormalizerSnapshot: request<[], LlmWikiSourceNormalizerSnapshot>(
    "knowledge:get-llm-wiki-source-normalizer-snapshot",
  ),
  normalizeLlmWikiSources: request<[request: LlmWikiNormalizeSourcesRequest], LlmWikiNormalizeSourcesResponse>(
    "knowledge:normalize-llm-wiki-sources",
  ),
  /** Stages one approval in the viewed thread; the response has none when nothing can be promoted. */
  promoteLlmWikiSources: request<[request: LlmWikiPromoteSourcesRequest], LlmWikiPromoteSourcesResponse>(
    "knowledge:promote-llm-wiki-sources",
  ),
  clearLlmWikiSourceRecords: request<[request: LlmWikiClearSourceRecordsRequest], LlmWikiClearSourceRecordsResponse>(
    "knowledge:clear-llm-wiki-source-records",
  ),
  /** The request that started the work then returns what was done. */
  stopLlmWikiSourceWork: request<[stage: SourceWorkStage], void>("knowledge:stop-llm-wiki-source-work"),
  /** Null when no import or promotion is running any more. */
  onLlmWikiSourceProgress: push<LlmWikiSourceProgress | null>("knowledge:source-progress"),
  onLlmWikiPromotionEnd: push<KnowledgeWriteReport>("knowledge:promotion-end"),
  onLlmWikiIndexProgress: push<KnowledgeIndexProgress>("knowledge:index-progress"),
};
