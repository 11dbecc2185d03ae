/*
 * Builds the prompt that has the model answer a question from the cited excerpts alone, with
 * numbered references and a fixed sentence for when they don't suffice.
 */
import type { KnowledgeCitation } from "../../../../shared/knowledge/questions.ts";
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";

const inLanguage = {
  "zh-CN": { name: "中文", notEnough: "知识库里没有足够资料回答" },
  "en-US": { name: "英文", notEnough: "The knowledge base doesn't hold enough to answer this" },
};

export function buildLlmWikiAnswerSynthesisPrompt(
  question: string,
  citations: readonly KnowledgeCitation[],
  language: Language = "zh-CN",
): string {
  const { name, notEnough } = inLanguage[language];
  return [
    "你只能根据下面给出的资料片段回答用户的问题。",
    "规则：",
    "- 不要使用常识或训练中得到的知识，只使用资料片段。",
    "- 每个事实性结论都标注来源编号，例如 [1]。",
    `- 资料片段不够时，直接说“${notEnough}”，不要猜测。`,
    `- 用简洁的${name}回答，先给结论，再给必要的细节。`,
    "",
    "资料片段：",
    citations.map(sourceBlock).join("\n\n"),
    "",
    `用户问题：${question}`,
  ].join("\n");
}

function sourceBlock({ title, articleId, snippets }: KnowledgeCitation, index: number): string {
  const excerpts = snippets.map((snippet) => snippet.trim()).filter(Boolean);
  // Numbers start at 1 and follow the order of the citations, so [2] in an answer means
  // `citations[1]`. Without usable snippets just the heading remains.
  return `[${index + 1}] 《${title}》(${articleId})\n${excerpts.join("\n\n")}`.trimEnd();
}
