/*
 * Checks the rules behind the deck as plain functions, without laying out a page: order and filter
 * counts, distances on the ring, drag steps and resistance, and the reader's labels. The list
 * tests share five articles and one source, and compare options as short "key=count" strings,
 * which also pins their order.
 */
import { expect, test } from "vitest";
import { article, source } from "../knowledge.fixture.ts";
import { currentLlmWikiPopularBrowse, type LlmWikiPopularFilterOption } from "./browse-list.ts";
import { shownOffset, stepAfterDrag } from "./drag.ts";
import { llmWikiPopularLocationLabel, llmWikiPopularSourceLabel } from "./reader.ts";
import { llmWikiPopularCardDistance } from "./ring.ts";

/**
 * The three articles without `updated` share the fixture's day, 2026-03-07 in the counts below, so
 * confidence alone orders them. The undated one has high confidence to show that time outweighs
 * it.
 */
const articles = [
  article("undated", { updated: "never", confidence: "high" }),
  article("low", { confidence: "low" }),
  article("unrated", { confidence: null }),
  article("50_Meetings/review", { confidence: "high" }),
  article("report", { updated: "2026-03-08T00:10:00" }),
];
const sources = [source("report.pdf", { promotedArticleId: "report" })];
const browse = (kind: string, day: string) => currentLlmWikiPopularBrowse(articles, sources, kind, day);
const counts = (options: LlmWikiPopularFilterOption[]) => options.map(({ key, count }) => `${key}=${count}`).join(" ");

test("cards stand newest first, then by confidence, the undated last", () => {
  const { articles: shown, dateOptions } = browse("all", "all");
  expect(shown.map(({ articleId }) => articleId)).toEqual([
    "report",
    "50_Meetings/review",
    "low",
    "unrated",
    "undated",
  ]);
  expect(counts(dateOptions)).toBe("all=5 2026-03-08=1 2026-03-07=3 unknown=1");
});

test("each filter counts within the other's choice, and a choice without articles falls back to all", () => {
  // The day leaves the meeting, "low" and "unrated"; the kind leaves "undated", "low" and
  // "unrated". Hence three under "all" in both lists.
  const both = browse("unmarked", "2026-03-07");
  expect([counts(both.filterOptions), counts(both.dateOptions)]).toEqual([
    "all=3 marker:meeting=1 unmarked=2",
    "all=3 2026-03-07=2 unknown=1",
  ]);
  expect(browse("marker:file", "2026-03-07")).toMatchObject({ filterKey: "marker:file", dateKey: "all" });
  expect(browse("marker:wecom", "unknown")).toMatchObject({ filterKey: "all", dateKey: "unknown" });
});

test("distances go the shorter way round the ring", () => {
  // With card 5 of six current, card 0 is one step ahead across the seam. Card 2 is three steps
  // off either way and counts as ahead.
  expect([0, 1, 2, 3, 4, 5].map((index) => llmWikiPopularCardDistance(index, 5, 6))).toEqual([1, 2, 3, -2, -1, 0]);
});

// A card 224 px wide turns beyond 0.22 × 224 = 49.28 px, so 40 stays and -50 turns. The 30 px drag
// turns by its speed, which is above 650.
test.each([
  [100, 0, -1],
  [40, 0, 0],
  [30, 700, -1],
  [-50, 0, 1],
])("a drag of %i px that ends at %i px/s steps by %i", (delta, velocity, step) => {
  expect(stepAfterDrag(delta, velocity, 224)).toBe(step);
});

test("a far drag meets resistance", () => {
  // 120 px lie beyond the free 180, and 180 + 120 × 0.18 = 201.6.
  expect(shownOffset(-300)).toBeCloseTo(-201.6);
});

test.each([
  [["a.pdf", "a.pdf"], "a.pdf"],
  [["a.pdf", "b.docx"], "a.pdf 等 2 个来源"],
  [["  "], "notes.md"],
])("the sources %j read as %s", (names, label) => {
  const notes = article("10_project-alpha/notes");
  const linked = names.map((name) => source(name, { promotedArticleId: notes.articleId }));
  expect(llmWikiPopularSourceLabel(notes, linked)).toBe(label);
  expect(llmWikiPopularLocationLabel(notes)).toBe("本地资料库 / project alpha");
});
