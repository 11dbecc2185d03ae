// What is said around an answer, from how its search went.
import type { KnowledgeRetrieval, LlmWikiAnswerResponse } from "../../../../shared/knowledge/questions.ts";
import { defineTexts } from "../../../texts/texts.ts";

/**
 * Chooses the sentences that surround an answer, from the response's mode and the record of its
 * retrieval. answerTexts replaces the answer and its gaps only when the knowledge base fell short,
 * and warningOf joins up to three notes on how the search went. Texts are looked up at each call,
 * so a redraw after a change of language shows the new wording.
 */
const t = defineTexts({
  hybrid: { "zh-CN": "已使用语义与本地文字混合检索。", "en-US": "Searched by meaning and by words." },
  listed: { "zh-CN": "已使用本地资料目录检索。", "en-US": "Listed from the library on this computer." },
  localOnly: {
    "zh-CN": "已使用本地文字检索，未调用语义检索或回答生成。",
    "en-US": "Searched by words on this computer, without semantic search or a model.",
  },
  notSetUp: {
    "zh-CN": "已使用本地文字检索，语义检索尚未启用。",
    "en-US": "Searched by words on this computer; semantic search is not set up.",
  },
  byWords: {
    "zh-CN": "已使用本地文字检索，语义检索未启用或暂不可用（{reason}）。",
    "en-US": "Searched by words on this computer; semantic search is off or unavailable ({reason}).",
  },
  cut: {
    "zh-CN": "《{first}》过长，只检索了开头部分。",
    "en-US": "“{first}” is too long, so only its beginning was searched.",
  },
  severalCut: {
    "zh-CN": "《{first}》等 {count} 篇资料过长，只检索了开头部分。",
    "en-US": "Of {count} long documents, among them “{first}”, only the beginning was searched.",
  },
  fallback: {
    "zh-CN": "模型未能整理答案，以上是资料中最相关的片段。",
    "en-US": "The model gave no answer, so these are the most relevant passages.",
  },
  notEnough: {
    "zh-CN": "知识库里没有足够资料回答这个问题。",
    "en-US": "The knowledge base doesn't hold enough to answer this.",
  },
  addMore: {
    "zh-CN": "可以补充一份和这个问题相关的 Markdown，再重新提问。",
    "en-US": "Add a Markdown file on this subject, then ask again.",
  },
  unreadable: { "zh-CN": "暂时无法读取知识库资料。", "en-US": "The knowledge base can't be read right now." },
  checkFiles: { "zh-CN": "请检查本地 Markdown 文件。", "en-US": "Check its Markdown files." },
});

/** The answer and what it lacks. A model's own words are shown as they are. */
export function answerTexts({ mode, answer, gaps, retrieval }: LlmWikiAnswerResponse) {
  // Without a retrieval record a failed search can't be told from an empty one, so the response's
  // own texts stand.
  if (mode !== "insufficient" || !retrieval) return { answer, gaps };
  return retrieval.outcome === "failed"
    ? { answer: t("unreadable"), gaps: t("checkFiles") }
    : { answer: t("notEnough"), gaps: t("addMore") };
}

export function warningOf({ retrieval, isFallback, warning }: LlmWikiAnswerResponse): string {
  if (!retrieval) return warning ?? "";
  // The cut note says that only the beginning was searched, which doesn't fit an answer listed
  // from the library.
  const cut = retrieval.reason === "local_inventory" ? undefined : retrieval.cutArticles;
  // The order is the reading order: the search, the cut documents, then the model. A reason of
  // "network", a cut count of 2 and isFallback give byWords, severalCut and fallback. The filter
  // below drops whichever is null, undefined or false, so no stray spaces appear.
  const notes = [
    searchNote(retrieval),
    cut && t(cut.count > 1 ? "severalCut" : "cut", cut),
    isFallback && t("fallback"),
  ];
  return notes.filter(Boolean).join(" ");
}

/**
 * The reason is tested before the mode, so a hybrid search that carries a reason gets the reason's
 * note. Null means there is nothing to remark on.
 */
function searchNote({ mode, reason }: KnowledgeRetrieval): string | null {
  if (reason === "inventory_failed") return t("unreadable");
  if (reason === "local_inventory") return t("listed");
  if (reason === "local_requested") return t("localOnly");
  // Semantic search that was never set up is no failure.
  if (reason === "configuration") return t("notSetUp");
  // A reason without a text of its own is shown as it came, for example "(network)".
  if (reason) return t("byWords", { reason });
  return mode === "hybrid" ? t("hybrid") : null;
}
