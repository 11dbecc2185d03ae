/*
 * Answers a question from the vault in stages. One that asks for a list is answered from the
 * inventory; for others the hits of a search are narrowed, widened with their neighbours and
 * grouped into citations. The answer is then a table summary, a model's text or an excerpt, in
 * that order of preference. The local variant searches by words only and always uses an excerpt.
 * If there is nothing to cite, the mode is "insufficient".
 */
import type { KnowledgeAnswer, KnowledgeCitation } from "../../../../shared/knowledge/questions.ts";
import { shorten } from "../../../core/cut-text.ts";
import {
  inventoryFailure,
  type SearchableVault,
  type SnapshotSearchResult,
  searchCurrentSnapshot,
} from "../search/search.ts";
import {
  aggregateHitsByArticle,
  expandHitsWithAdjacentChunks,
  focusHitsForQuestion,
  pruneCitationsForStrongMatches,
} from "./citations.ts";
import { answerEnumeration } from "./enumeration-answer.ts";
import { detectEnumerationIntent } from "./enumeration-question.ts";
import { buildExtractiveAnswer, compactCitationsForAnswer } from "./snippets.ts";
import { buildExhaustiveTableCitations, mergeExhaustiveTableCitations } from "./table-summary.ts";
import { type AnswerTexts, answerTexts } from "./texts.ts";

/** Has a model write the answer from the citations. */
export type Synthesizer = (
  question: string,
  citations: KnowledgeCitation[],
) => Promise<{ answer: string; gaps?: string | null }>;

const noQuestion = "请输入一个要问知识库的问题。";
const notEnough = "知识库里没有足够资料回答这个问题。";

function buildInsufficientAnswer(question: string, answer: string, gaps: string): KnowledgeAnswer {
  return { question, answer, citations: [], gaps, mode: "insufficient" };
}

export async function answerQuestion(
  vault: SearchableVault,
  asked: string,
  synthesizer?: Synthesizer,
): Promise<KnowledgeAnswer> {
  const question = asked.trim();
  if (!question)
    return buildInsufficientAnswer(question, noQuestion, "可以先补充一份说明你身份、项目或最近决定的 Markdown。");

  // Null also comes back for a tag that no article has, so such a question goes on to the search
  // below.
  const listed = await answerFromInventory(vault, question);
  if (listed) return listed;
  const search = await searchCurrentSnapshot(vault, question, { limit: 24, threshold: 0.01 });
  const answer = await buildSearchAnswer(question, search, answerTexts(vault.language()), synthesizer);
  // Both the search and the answer can warn, and neither may hide the other. Without any warning
  // the joined text is empty and becomes null.
  const warning = [search.warning, answer.warning].filter(Boolean).join(" ") || null;
  return { ...answer, warning, retrieval: search.retrieval };
}

/** Nothing leaves the machine. */
export async function answerLocalText(vault: SearchableVault, asked: string): Promise<KnowledgeAnswer> {
  const question = asked.trim();
  if (!question)
    return {
      ...buildInsufficientAnswer(question, noQuestion, "可以先补充一份 Markdown。"),
      warning: "已使用本地文字检索。",
    };

  const listed = await answerFromInventory(vault, question);
  if (listed) return listed;
  const { hits, retrieval, warning } = await searchCurrentSnapshot(vault, question, { limit: 24, localOnly: true });
  const citations = compactCitationsForAnswer(question, aggregateHitsByArticle(hits));
  // The citations keep the order of the hits, so the first one is the most relevant, and the
  // excerpt is taken from it.
  const [best] = citations;
  if (!best)
    return {
      ...buildInsufficientAnswer(question, notEnough, "可以补充一份和这个问题相关的 Markdown。"),
      warning,
      retrieval,
    };
  return {
    question,
    answer: buildExtractiveAnswer(question, best),
    citations,
    gaps: null,
    mode: "extractive",
    warning: "已使用本地文字检索，未调用语义检索或回答生成。",
    retrieval,
  };
}

/** Null for a question that asks for no list of articles. */
async function answerFromInventory(vault: SearchableVault, question: string): Promise<KnowledgeAnswer | null> {
  const intent = detectEnumerationIntent(question);
  if (!intent) return null;
  // A failed read becomes null here and gets an answer of its own, so that it isn't mistaken for a
  // question that asks for no list.
  const contents = await vault.readContents().catch(() => null);
  if (contents) return answerEnumeration(question, intent, contents, answerTexts(vault.language()));
  return {
    ...buildInsufficientAnswer(question, "暂时无法读取知识库资料。", "请检查本地 Markdown 文件。"),
    ...inventoryFailure(),
  };
}

async function buildSearchAnswer(
  question: string,
  { hits, contents }: SnapshotSearchResult,
  t: AnswerTexts,
  synthesizer?: Synthesizer,
): Promise<KnowledgeAnswer> {
  // Narrowing comes first, because both the tables and the neighbours are built from the hits that
  // remain.
  const focused = focusHitsForQuestion(question, hits);
  const tables = buildExhaustiveTableCitations(question, focused, contents.articles, t);
  // Neighbours are added before grouping, so that they become snippets of the same article and
  // count towards its limit.
  const found = aggregateHitsByArticle(expandHitsWithAdjacentChunks(focused, contents.chunks));
  const cited = pruneCitationsForStrongMatches(question, mergeExhaustiveTableCitations(found, tables));
  const summary = tables[0]?.snippets[0];
  // A table summary is the whole answer: no model is asked, and the citations aren't compacted.
  if (summary) return { question, answer: shorten(summary, 50_000), citations: cited, gaps: null, mode: "extractive" };

  const citations = compactCitationsForAnswer(question, cited);
  const [best] = citations;
  if (!best) return buildInsufficientAnswer(question, notEnough, "可以补充一份和这个问题相关的 Markdown，再重新提问。");
  // Excerpts still help when the model fails, and the warning says that it did.
  const written = await synthesizer?.(question, citations).catch(() => null);
  // A missing synthesizer, a rejected promise and a blank text all end in the excerpt below, which
  // is marked as a fallback.
  if (written?.answer.trim()) {
    return {
      question,
      answer: written.answer.trim(),
      citations,
      gaps: written.gaps?.trim() || null,
      mode: "synthesized",
    };
  }
  const warning = "Reasoning synthesis unavailable; returned the most relevant local wiki excerpts.";
  return {
    question,
    answer: buildExtractiveAnswer(question, best),
    citations,
    gaps: null,
    mode: "extractive",
    warning,
    isFallback: true,
  };
}
