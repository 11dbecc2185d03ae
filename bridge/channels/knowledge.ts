import { plannedRequests, push, request } from "../members.ts";

/** Choosing what the knowledge base takes in; a cancelled choice is an empty list or null. */
export const knowledgeSourceMembers = {
  pickLlmWikiSourceFiles: request<[], string[]>("knowledge:pick-llm-wiki-source-files"),
  pickLlmWikiSourceFolder: request<[], string | null>("knowledge:pick-llm-wiki-source-folder"),
};

export const knowledgeMembers = {
  ...plannedRequests("knowledge", [
    "getLlmWikiSnapshot",
    "searchLlmWiki",
    "answerLlmWiki",
    "healthCheckLlmWiki",
    "createLlmWikiStarterTemplates",
    "getLlmWikiSourceNormalizerSnapshot",
    "normalizeLlmWikiSources",
    "promoteLlmWikiSources",
    "clearLlmWikiSourceRecords",
    "openLlmWikiSourcesFolder",
  ]),
  onLlmWikiIndexProgress: push<unknown>("knowledge:index-progress"),
};
