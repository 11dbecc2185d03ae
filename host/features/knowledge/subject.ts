/*
 * Joins the knowledge base to the host as one subject: its state, the operations others may call,
 * the answers to the page's requests, and what it does when the host is busy or closing. The state
 * is built from the host, and its parts share one vault folder. Progress of indexing and of source
 * work flows from those parts through callbacks to the page.
 */
import { knowledgeMembers } from "../../../bridge/channels/knowledge.ts";
import type { KnowledgeFailureCategory } from "../../../shared/knowledge/questions.ts";
import { informationalToolCommandTimeoutMs } from "../../actions/run/limits.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { Subject } from "../../subject.ts";
import { continueKnowledgeBaseWriteApproval } from "./approvals/continue-write.ts";
import { stageKnowledgeBaseWriteApproval, stageKnowledgeCommand } from "./approvals/stage-write.ts";
import { forgetProposals } from "./approvals/write-approval.ts";
import { takeInterruptedWrite } from "./approvals/write-articles.ts";
import { Converter } from "./conversion/converter.ts";
import { readDocument } from "./conversion/read-document.ts";
import { classifyKnowledgeBaseFailure } from "./index/failure-category.ts";
import { isExpandedLlmWikiSkillPrompt } from "./intents/skill-prompt.ts";
import { KnowledgeBase } from "./knowledge-base.ts";
import { promoteLlmWikiSources } from "./promotion/promote-sources.ts";
import { buildLlmWikiAnswerSynthesisPrompt } from "./questions/answer-prompt.ts";
import { askModel } from "./questions/ask-model.ts";
import { embeddingModelOf, embedLlmWikiTexts } from "./questions/embed-texts.ts";
import { answerLlmWiki, getLlmWikiSnapshot, retrieveLlmWiki } from "./questions/operations.ts";
import { answerKnowledgeRequests } from "./requests.ts";
import {
  clearLlmWikiSourceRecords,
  getLlmWikiSourceNormalizerSnapshot,
  normalizeLlmWikiSources,
} from "./sources/operations.ts";
import { SourceNormalizer } from "./sources/source-normalizer.ts";
import { SourceWork } from "./sources/source-work.ts";
import { vaultDirOf } from "./vault/vault-dir.ts";

/**
 * The objects stay the same for the life of the state; only the embedder's waiting time is changed
 * in place.
 */
export interface KnowledgeState {
  readonly knowledgeBaseVaultDir: string;
  readonly knowledgeBase: KnowledgeBase;
  readonly sourceNormalizer: SourceNormalizer;
  readonly sourceWork: SourceWork;
  /** Apart from that of the imports, since a turn waits for it. */
  readonly documentReader: Converter;
  /** Until then the embedder fails at once. Set it to 0 when its configuration changes. */
  llmWikiEmbeddingUnavailableUntilMs: number;
}

/**
 * The subject's type is derived from this object, so a renamed key changes what callers see.
 */
const operations = {
  readDocument,
  getLlmWikiSnapshot,
  retrieveLlmWiki,
  answerLlmWiki,
  embedLlmWikiTexts,
  getLlmWikiSourceNormalizerSnapshot,
  normalizeLlmWikiSources,
  clearLlmWikiSourceRecords,
  takeInterruptedWrite,
  promoteLlmWikiSources,
  stageKnowledgeBaseWriteApproval,
  stageKnowledgeCommand,
  continueKnowledgeBaseWriteApproval,
  forgetKnowledgeBaseWrite: forgetProposals,
  // This and the prompt check below need no host. They take one only to have the same first
  // parameter as the other operations.
  classifyKnowledgeBaseFailure: (_host: CorvantaBackendHost, failure: unknown): KnowledgeFailureCategory =>
    classifyKnowledgeBaseFailure(failure),
  isExpandedLlmWikiSkillPrompt: (_host: CorvantaBackendHost, prompt: string): boolean =>
    isExpandedLlmWikiSkillPrompt(prompt),
};

/**
 * The normalizer makes a converter of its own and stops it after each run. The document reader
 * therefore gets a separate one, which the end of an import can't interrupt.
 */
function createKnowledgeState(host: CorvantaBackendHost): KnowledgeState {
  const vaultDir = vaultDirOf(host);
  return {
    knowledgeBaseVaultDir: vaultDir,
    knowledgeBase: new KnowledgeBase({
      vaultDir,
      // These callbacks ask the host at each call, so a changed language or embedding model takes
      // effect without a new KnowledgeBase.
      embedder: (texts) => embedLlmWikiTexts(host, texts),
      embeddingModel: () => embeddingModelOf(host),
      language: () => host.preferences.language,
      synthesizer: async (question, citations) => ({
        answer: await askModel(
          host,
          buildLlmWikiAnswerSynthesisPrompt(question, citations, host.preferences.language),
          "The model gave no answer.",
        ),
      }),
      // Without sendToPage the progress is dropped, and the work goes on.
      onIndexProgress: (progress) =>
        host.options.sendToPage?.(knowledgeMembers.onLlmWikiIndexProgress.channel, progress),
    }),
    sourceNormalizer: new SourceNormalizer(vaultDir),
    sourceWork: new SourceWork((progress) =>
      host.options.sendToPage?.(knowledgeMembers.onLlmWikiSourceProgress.channel, progress),
    ),
    documentReader: new Converter(informationalToolCommandTimeoutMs, "reading"),
    llmWikiEmbeddingUnavailableUntilMs: 0,
  };
}

export const knowledge: Subject<KnowledgeState, typeof operations> = {
  operations,
  createState: createKnowledgeState,
  answer: answerKnowledgeRequests,
  // False while nothing runs, otherwise the reason in both languages. Promotions count as well as
  // imports, since sourceWork holds both. On disposal, stop() without a stage aborts all of them,
  // and an import still records the files it has finished.
  busy: ({ sourceWork }) =>
    sourceWork.isRunning && { "zh-CN": "知识库正在导入资料", "en-US": "The knowledge base is importing files" },
  dispose: { others: ({ sourceWork }) => sourceWork.stop() },
};
