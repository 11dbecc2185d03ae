/*
 * Registers the handlers for the knowledge requests at the request door, in two groups: one for
 * choosing and opening source files, one for the vault and the work on its sources. The handlers
 * keep no state and pass each request on to the host or its knowledge base.
 */
import { knowledgeMembers, knowledgeSourceMembers } from "../../../bridge/channels/knowledge.ts";
import type { RequestDoor } from "../../core/request-door.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { refreshIndex } from "./questions/refresh-index.ts";
import { openLlmWikiSourcesFolder, pickLlmWikiSourceFiles, pickLlmWikiSourceFolder } from "./sources/pickers.ts";

export function answerKnowledgeRequests(door: RequestDoor, host: CorvantaBackendHost): void {
  door.answer(knowledgeSourceMembers, {
    pickLlmWikiSourceFiles: () => pickLlmWikiSourceFiles(host),
    pickLlmWikiSourceFolder: () => pickLlmWikiSourceFolder(host),
    openLlmWikiSourcesFolder: () => openLlmWikiSourcesFolder(host),
  });
  // Members taken straight from the host are handed over as bare functions, so they must work
  // without being called on it. The arrow functions keep the receiver for the others.
  door.answer(knowledgeMembers, {
    getLlmWikiSnapshot: host.getLlmWikiSnapshot,
    searchLlmWiki: host.retrieveLlmWiki,
    answerLlmWiki: host.answerLlmWiki,
    // The failure category is dropped: the caller learns only that the wait is over, be it through
    // success, failure or the time limit.
    async reindexLlmWiki() {
      await refreshIndex(host);
    },
    healthCheckLlmWiki: () => host.knowledgeBase.healthCheck(),
    createLlmWikiStarterTemplates: () => host.knowledgeBase.createStarterTemplates(),
    getLlmWikiSourceNormalizerSnapshot: host.getLlmWikiSourceNormalizerSnapshot,
    normalizeLlmWikiSources: host.normalizeLlmWikiSources,
    promoteLlmWikiSources: host.promoteLlmWikiSources,
    clearLlmWikiSourceRecords: host.clearLlmWikiSourceRecords,
    stopLlmWikiSourceWork: (stage) => host.sourceWork.stop(stage),
  });
}
