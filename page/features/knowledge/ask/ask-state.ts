/*
 * Holds what the ask column shows from one redraw to the next, in one mutable object whose
 * question starts from the kept text.
 */
import type { KnowledgeHealthReport, KnowledgeIndexProgress } from "../../../../shared/knowledge/articles.ts";
import type { LlmWikiAnswerResponse } from "../../../../shared/knowledge/questions.ts";
import { keptText } from "../../../controls/kept-edits.ts";

export interface AskState {
  question: string;
  isAsking: boolean;
  /** How far the index has come, while a question waits for it. */
  indexProgress: KnowledgeIndexProgress | null;
  /**
   * "no-question" records that an empty field was submitted; null, that there is nothing to show.
   */
  answer: LlmWikiAnswerResponse | "no-question" | null;
  isAddingTemplates: boolean;
  health: KnowledgeHealthReport | "checking" | "failed" | null;
}

export const createAskState = (): AskState => ({
  question: keptText("knowledge-question"),
  isAsking: false,
  indexProgress: null,
  answer: null,
  isAddingTemplates: false,
  health: null,
});
