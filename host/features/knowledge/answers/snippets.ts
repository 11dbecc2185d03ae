import type { KnowledgeCitation } from "../../../../shared/knowledge/questions.ts";
import { shorten } from "../../../core/cut-text.ts";
import { withoutPromotionFrame } from "../promotion/promoted-articles.ts";
import { tokenizeQuery } from "../search/query-terms.ts";
import { excerptOf } from "./excerpt.ts";

const MAX_EXTRACTIVE_SNIPPETS = 3;
const MAX_EXTRACTIVE_SNIPPET_CHARS = 1_200;
/** What a model reads of all citations together. */
const CITATION_BUDGET = 18_000;

export function compactCitationsForAnswer(
  question: string,
  citations: readonly KnowledgeCitation[],
): KnowledgeCitation[] {
  const budget = Math.floor(CITATION_BUDGET / citations.flatMap(({ snippets }) => snippets).length);
  return citations.map((citation) => ({
    ...citation,
    snippets: contentOf(citation.snippets).map((snippet) => compactSnippetForAnswer(question, snippet, budget)),
  }));
}

/** Where a file came from is no answer, unless nothing else of it was found. */
function contentOf(snippets: string[]): string[] {
  const content = snippets.map(withoutPromotionFrame).filter(Boolean);
  return content.length > 0 ? content : snippets;
}

/** Only the first citation contributes. */
export function buildExtractiveAnswer(question: string, { snippets }: KnowledgeCitation): string {
  return snippets
    .slice(0, MAX_EXTRACTIVE_SNIPPETS)
    .map((snippet) => compactSnippetForAnswer(question, snippet, MAX_EXTRACTIVE_SNIPPET_CHARS))
    .join("\n\n");
}

/** Of an imported PDF it keeps the overview and the start of the first page. */
function compactSnippetForAnswer(question: string, snippet: string, budget: number): string {
  const text = snippet.trim();
  if (text.length <= budget) return text;
  const overview = /## PDF Overview[\s\S]*?(?=\n## Page \d|\n## Row Records|$)/.exec(text)?.[0];
  if (!overview) return excerptOf(text, tokenizeQuery(question), budget);
  const start = shorten(overview.trim(), Math.min(budget, 1_000));
  const page = /\n## Page \d+[\s\S]{0,520}/u.exec(text)?.[0];
  return page ? `${start}\n\n${shorten(page.trim(), 520)}` : start;
}
