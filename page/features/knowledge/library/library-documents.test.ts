/*
 * Checks how articles and imported files are merged into one list, searched, summed up and turned
 * into recent records. One small vault and one set of sources are derived at load time and shared
 * by the tests, which only read them; the cases about names and languages build their own.
 */
import { expect, onTestFinished, test } from "vitest";
import { setLanguage } from "../../../texts/texts.ts";
import { deriveLlmWikiRecentWrites } from "../ask/recent-writes.ts";
import { article, imported, source, vault } from "../knowledge.fixture.ts";
import { deriveLlmWikiLibraryDocuments, filterLlmWikiLibraryDocuments } from "./library-documents.ts";
import { sourcesSummary } from "./source-counts.ts";

const articles = vault([article("plan", { title: "Plan", tags: ["Roadmap"] }), article("undated", { updated: "" })]);
/**
 * Covers an article with two sources, a source whose article no longer exists, a file without an
 * extension and one that failed.
 */
const sources = imported([
  source("a.docx", { promotedArticleId: "plan" }),
  source("b.docx", { promotedArticleId: "plan", status: "unchanged" }),
  source("gone.pdf", { promotedArticleId: "deleted" }),
  source("notes"),
  source("scan.pdf", { status: "failed" }),
]);
const documents = deriveLlmWikiLibraryDocuments(articles, sources);

// The order is checked too: articles dated March 7 come first, then the files of March 1 by title,
// and the undated article last.
test("an article is listed once for each of its sources, and a source whose article is gone opens its original", () => {
  expect(
    documents.map(({ id, title, typeLabel, status, openPath }) => [id, title, typeLabel, status, openPath].join(" ")),
  ).toEqual([
    "source:a.docx Plan 知识库资料 promoted /vault/plan.md",
    "source:b.docx Plan 知识库资料 promoted /vault/plan.md",
    "source:gone.pdf gone.pdf PDF promoted /files/gone.pdf",
    "source:notes notes 文件 promotable /files/notes",
    "source:scan.pdf scan.pdf PDF needs-review /files/scan.pdf",
    "article:undated undated 知识库资料 promoted /vault/undated.md",
  ]);
  // Prepared are the three ready files and the unchanged one. The source whose article is gone
  // still counts among the three promoted.
  expect(sourcesSummary(sources)).toBe("4 份已整理，1 份可入库，1 份需处理，3 份已入库");
});

test("files of one name are told apart by their folders", () => {
  const files = ["/files/acme/offer.md", "/files/beta/offer.md"].map((originalPath) =>
    source(originalPath, { originalName: "offer.md", originalPath }),
  );
  const titles = deriveLlmWikiLibraryDocuments(null, imported(files)).map(({ title }) => title);
  expect(titles).toEqual(["acme/offer.md", "beta/offer.md"]);
});

// Blanks alone filter nothing; the tag matches in any case, once for each source of the article;
// "pdf" leaves out the failed scan, which isn't promoted; the last query is found in the
// translated status.
test.each([
  ["all", "  ", 6],
  ["all", " roadMAP ", 2],
  ["promoted", "pdf", 1],
  ["all", "待入库", 1],
] as const)("the filter %s with the search '%s' keeps %i", (filter, query, count) => {
  expect(filterLlmWikiLibraryDocuments(documents, filter, query)).toHaveLength(count);
});

test("recent records are the commits that wrote an article which still exists", () => {
  // Only the first subject counts, despite its capitals and extra spaces. The others delete an
  // article, name one that isn't in the vault, or name none.
  const subjects = [
    "[WIKI]  Update  plan ",
    "[wiki] delete plan",
    "[wiki] create deleted",
    "[wiki] create starter templates",
  ];
  const recentCommits = subjects.map((subject) => ({ sha: subject, subject, isoDate: "2026-03-07T09:05:00" }));
  expect(deriveLlmWikiRecentWrites({ ...articles, recentCommits })).toMatchObject([
    { title: "Plan", fileName: "plan.md", timeLabel: "03-07 09:05" },
  ]);
});

test("an English reader sees an imported file's name without the words that the host puts before it", () => {
  setLanguage("en-US");
  // Registered before the expectation, so the language is restored even when that fails.
  onTestFinished(() => void setLanguage("zh-CN"));
  const [rent] = deriveLlmWikiLibraryDocuments(vault([article("rent", { title: "资料入库：rent" })]), null);
  expect(rent?.title).toBe("rent");
});
