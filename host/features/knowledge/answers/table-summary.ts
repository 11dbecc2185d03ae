// A count over an imported table has to see every row, which a search for the best few chunks can't.
import type { KnowledgeCitation, KnowledgeSearchHit } from "../../../../shared/knowledge/questions.ts";
import type { KnowledgeArticle } from "../vault/read-article.ts";
import type { AnswerTexts } from "./texts.ts";

/**
 * One row of an imported table. The text still holds the heading line, with the fields below it as
 * "- name: value" lines.
 */
interface TableRow {
  title: string;
  text: string;
}

/**
 * Limits only the rows written out. The count in the summary covers all matches.
 */
const LISTED_ROWS = 80;
const asksForAll = /多少|几个|哪些|列举|全部|总共|how many|list|count/i;
const artificialIntelligence = /人工智能|\bai\b|artificial intelligence/i;
/**
 * Spellings of the same column, in order of preference: the first that has a value in the row
 * wins.
 */
const categoryFields = ["领域_业务板块", "领域/业务板块", "Category"];
const shownFields: [label: string, fields: string[]][] = [
  ["领域/业务板块：", categoryFields],
  ["认定时间：", ["认定时间"]],
  ["集团认定水平：", ["集团认定水平"]],
];

/** At most two, each with its summary as its only snippet. */
export function buildExhaustiveTableCitations(
  question: string,
  hits: readonly KnowledgeSearchHit[],
  articles: readonly KnowledgeArticle[],
  t: AnswerTexts,
): KnowledgeCitation[] {
  // Both patterns have to match. Any other question gets no table citations, and merging then
  // leaves the ordinary ones as they were.
  if (!asksForAll.test(question) || !artificialIntelligence.test(question)) return [];
  // The set drops repeated articles but keeps the order of the hits, and an id without an article
  // disappears through the empty array. The cut to two comes after the summaries, so an article
  // without matching rows takes no place.
  return [...new Set(hits.map(({ articleId }) => articleId))]
    .flatMap((id) => articles.find(({ articleId }) => articleId === id) ?? [])
    .flatMap(({ articleId, title, path, body }) => {
      const summary = buildAiTableSummary(question, extractNormalizedTableRows(body), t);
      return summary ? [{ articleId, title, path, snippets: [summary] }] : [];
    })
    .slice(0, 2);
}

/**
 * Tables come first. An article that was also found by the search is folded into its table, with
 * the summary ahead of at most two of the found snippets, and is left out of the rest.
 */
export function mergeExhaustiveTableCitations(
  citations: readonly KnowledgeCitation[],
  tables: readonly KnowledgeCitation[],
): KnowledgeCitation[] {
  const merged = tables.map((table) => {
    const found = citations.find(({ articleId }) => articleId === table.articleId)?.snippets ?? [];
    return { ...table, snippets: [...table.snippets, ...found.slice(0, 2)] };
  });
  return [...merged, ...citations.filter(({ articleId }) => !tables.some((table) => table.articleId === articleId))];
}

function extractNormalizedTableRows(body: string): TableRow[] {
  if (!/^## Row Records/m.test(body)) return [];
  // The lookahead keeps each heading with its row. What stands before the first row has no such
  // heading and is dropped below; "## Row 0007 - Alpha" gives the title "Alpha".
  return body.split(/\n(?=## Row \d{4} - )/).flatMap((piece) => {
    const title = /^## Row \d{4} - (.*)/.exec(piece)?.[1];
    return title === undefined ? [] : [{ title: title.trim(), text: piece.trim() }];
  });
}

/**
 * Rows whose category names the subject win. Only if there are none does the text of the rows
 * decide, and the first line says which of the two was counted. With 95 matches, 80 are listed and
 * the last line speaks of 15 more. Null keeps the article out of the citations.
 */
function buildAiTableSummary(question: string, rows: readonly TableRow[], t: AnswerTexts): string | null {
  const byCategory = rows.filter((row) => extractTableField(row, categoryFields)?.includes("人工智能"));
  const matches = byCategory.length > 0 ? byCategory : rows.filter(hasArtificialIntelligenceSignal);
  if (matches.length === 0) return null;
  const lines = [
    t(byCategory.length > 0 ? "rowsByCategory" : "rowsByContent", { count: matches.length }),
    t("searchedFor", { word: question.includes("人工智能") ? "人工智能" : "AI" }),
    "",
    ...matches.slice(0, LISTED_ROWS).map(describeRow),
  ];
  if (matches.length > LISTED_ROWS) lines.push(t("furtherRows", { count: matches.length - LISTED_ROWS }));
  return lines.join("\n");
}

/** Looks at the values only: a column named "AI score" says nothing about a row. */
function hasArtificialIntelligenceSignal({ text }: TableRow): boolean {
  // "- AI score: 5" is reduced to "5" before the test. The heading line stays, so a row can also
  // match by its title.
  return artificialIntelligence.test(text.replace(/^- [^:\n]*: /gm, ""));
}

function describeRow(row: TableRow, index: number): string {
  const details = shownFields.map(([label, fields]) => {
    const value = extractTableField(row, fields);
    return value ? `\n   - ${label}${value}` : "";
  });
  return `${index + 1}. ${row.title}${details.join("")}`;
}

/** The value of the first of these fields that the row has. */
function extractTableField({ text }: TableRow, fields: readonly string[]): string | undefined {
  // Takes what follows the first "- field: " up to the end of that line. An empty value counts as
  // missing, so the next spelling gets its turn.
  return fields.map((field) => text.split(`\n- ${field}: `, 2)[1]?.split("\n", 1)[0]?.trim()).find(Boolean);
}
