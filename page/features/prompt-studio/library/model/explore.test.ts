/*
 * Checks the library's model without a page: how model names are unified, how cases are filtered,
 * sorted, counted and mixed into a feed, and how the masonry layout places them. The helpers build
 * minimal cases, and `view` passes them through the whole explore pipeline with the default state,
 * so a test names just what it changes.
 */
import { expect, test } from "vitest";
import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";
import { buildPromptCorvantaExploreView } from "./explore-view.ts";
import {
  DEFAULT_PROMPT_CORVANTA_EXPLORE_STATE,
  DEFAULT_PROMPT_LIBRARY_FILTER_STATE,
  type PromptCorvantaExploreState,
} from "./filters.ts";
import {
  capturePromptCorvantaMasonryAnchor,
  layoutPromptCorvantaMasonry,
  promptCorvantaMasonryWindow,
  restorePromptCorvantaMasonryAnchor,
} from "./masonry.ts";
import { comparePromptCases, filterPromptLibraryCases } from "./match-cases.ts";
import { canonicalPromptLibraryModel } from "./model-names.ts";
import { interleavePromptCorvantaRecentVideos, promptCorvantaSeededRandom } from "./seeded-order.ts";
import { promptLibraryTaxonomyOptions, resolvePromptCorvantaTaxonomyFilters } from "./taxonomy.ts";

/**
 * The overrides are spread last and win. The category is read from them first, so that `mediaType`
 * follows it unless it is overridden too.
 */
const caseOf = (slug: string, more: Partial<PromptLibraryCase> = {}): PromptLibraryCase => {
  const category = more.category ?? "image";
  return {
    ...{
      slug,
      title: slug,
      summary: "",
      category,
      categoryLabel: "",
      mediaType: category,
      mediaUrl: "",
      posterUrl: null,
    },
    ...{ creator: "", source: "", sourceUrl: "", promptFull: "", costLabel: "", costBand: "low", evidenceLevel: "" },
    ...{ stabilityScore: 0, sourceHeatScore: null, sourceInteractionCount: null, sourceLikeCount: null },
    ...{ sourcePublishedAt: null, recommendedModels: [], tags: [] },
    taxonomy: { useCases: [], styles: [], subjects: [] },
    ...more,
  };
};
const video = (slug: string, more: Partial<PromptLibraryCase> = {}) => caseOf(slug, { category: "video", ...more });
const slugs = (cases: readonly { slug: string }[]) => cases.map(({ slug }) => slug);
const view = (cases: PromptLibraryCase[], state: Partial<PromptCorvantaExploreState> = {}) =>
  buildPromptCorvantaExploreView(cases, { ...DEFAULT_PROMPT_CORVANTA_EXPLORE_STATE, ...state });

// Separators, case and outer spaces don't matter, and a bare family name gets a version. The last
// two rows differ: a placeholder name goes to the group "其他", while an unknown model gives an
// empty text.
test.each([
  ["Seedance-2.0", "Seedance 2.0"],
  ["seedance  2", "Seedance 2.0"],
  ["SEEDANCE", "Seedance 2.5"],
  ["Seedance 2.5 Pro ", "Seedance 2.5 Pro"],
  ["Gemini Flash Image", "Nano Banana 2"],
  ["gpt-image-1.5", "GPT Image 2"],
  ["MiniMax H3", "MiniMax H3"],
  ["待补充模型", "其他"],
  ["Runway", ""],
])("the model %s is shown as %s", (written, shown) => expect(canonicalPromptLibraryModel(written)).toBe(shown));

test("the opening view has featured videos, then a video before every three images", () => {
  // The case tagged `workflow-method` isn't supported, so 22 of the 23 cases count. None of the
  // slugs is a fixed featured one, so the eight featured videos are all drawn by the seed.
  const cases = [
    ...Array.from({ length: 12 }, (_, number) => video(`film-${number}`)),
    ...Array.from({ length: 10 }, (_, number) => caseOf(`picture-${number}`)),
    caseOf("method", { tags: ["workflow-method"] }),
  ];
  const opening = view(cases, { recommendationSeed: 3 });
  expect(opening).toMatchObject({ counts: { total: 22, image: 10, video: 12 }, totalFiltered: 22 });
  expect(opening.featuredVideos).toHaveLength(8);
  // Eight of the twelve films are featured, which leaves four videos and ten images: three rounds
  // of one video and three images, then the last video and the last image.
  expect(opening.feed.map(({ category }) => category[0]).join("")).toBe("viiiviiiviiivi");
  expect(new Set(slugs([...opening.featuredVideos, ...opening.feed])).size).toBe(22);
  expect(view(cases, { recommendationSeed: 3 })).toEqual(opening);
  expect(slugs(view(cases, { recommendationSeed: 4 }).feed)).not.toEqual(slugs(opening.feed));
  expect(view(cases, { media: "image" }).featuredVideos).toEqual([]);
  expect(view(cases, { query: "film" })).toMatchObject({ featuredVideos: [], totalFiltered: 12 });
  // The slug "gone" belongs to no case and is passed over.
  const favourites = { favoritesOnly: true, favoriteSlugs: ["picture-3", "film-1", "gone"] };
  expect(slugs(view(cases, favourites).feed).sort()).toEqual(["film-1", "picture-3"]);
  // A negative limit has to be raised to 0, as `slice(0, -1)` would return all but the last case.
  expect(view(cases, { visibleLimit: -1 }).visibleItems).toEqual([]);
});

test("a facet tells what its choice would give", () => {
  // Both names of the first case mean GPT Image 2, yet the case counts once for that facet.
  const cases = [
    caseOf("both", { recommendedModels: ["GPT Image 1.5", "gpt-image-2"], title: "Teapot" }),
    caseOf("other", { recommendedModels: ["Seedream", "Seedance"] }),
    video("film", { recommendedModels: ["Seedance", "Seedream"] }),
  ];
  const facets = [
    { value: "Seedance 2.5", count: 1 },
    { value: "GPT Image 2", count: 1 },
    { value: "Seedream", count: 2 },
  ];
  expect(view(cases).modelFacets).toEqual(facets);
  // Facets are counted before the model filter applies, so choosing Seedream leaves the other
  // choices in the menu. Its count of 2 equals the total that the choice gives.
  expect(view(cases, { model: "Seedream" })).toMatchObject({ totalFiltered: 2, modelFacets: facets });
  expect(view(cases, { query: " TEAPOT " }).modelFacets).toEqual([{ value: "GPT Image 2", count: 1 }]);
});

test("cases are sorted by their figures, then by slug, and paged within bounds", () => {
  const early = caseOf("b", { sourcePublishedAt: "2026-01-01T00:00:00Z", sourceHeatScore: 5 });
  const late = caseOf("c", { sourcePublishedAt: "2026-02-01T00:00:00Z", sourceHeatScore: 5 });
  const undated = caseOf("a", { sourceInteractionCount: 1 });
  // The list is made anew for each call because `sort` works in place. It has "c" before "b", so a
  // tie left to the stable sort would fail the test.
  const sorted = (sortBy: "heat" | "latest" | "interaction") =>
    [undated, late, early].sort((left, right) => comparePromptCases(left, right, sortBy)).map(({ slug }) => slug);
  // The two scores of 5 tie and the slug decides; the case without a score comes last.
  expect(sorted("heat")).toEqual(["b", "c", "a"]);
  expect(sorted("latest")).toEqual(["c", "b", "a"]);
  expect(sorted("interaction")).toEqual(["a", "b", "c"]);
  const ten = Array.from({ length: 10 }, (_, number) => caseOf(`case-${number}`));
  const page = (number: number, pageSize: number) =>
    filterPromptLibraryCases(ten, { ...DEFAULT_PROMPT_LIBRARY_FILTER_STATE, page: number, pageSize });
  // Ten cases in pages of five make two pages, so page 7 becomes page 2. In the last check, page 0
  // and size 0 are both raised to 1.
  expect(page(7, 5)).toMatchObject({ page: 2, pageCount: 2, total: 10 });
  expect(slugs(page(7, 5).items)).toEqual(["case-5", "case-6", "case-7", "case-8", "case-9"]);
  expect(page(0, 0)).toMatchObject({ page: 1, pageSize: 1, pageCount: 10 });
});

test("the generator is the one that the public library's feeds were made with", () => {
  const random = promptCorvantaSeededRandom(1);
  // Compared exactly, so that any change to the arithmetic of the generator shows, even one in the
  // last digits.
  expect([random(), random()]).toEqual([0.6270739405881613, 0.002735721180215478]);
});

test("videos that outnumber the images follow at the end", () => {
  // The single image is used up after the first video, so the other two videos follow in their
  // given order.
  const feed = interleavePromptCorvantaRecentVideos([video("v1"), caseOf("i1"), video("v2"), video("v3")]);
  expect(slugs(feed)).toEqual(["v1", "i1", "v2", "v3"]);
});

test("a change of the media drops only the filters that it doesn't offer", () => {
  const filters = { ...DEFAULT_PROMPT_LIBRARY_FILTER_STATE, useCase: "poster-flyer", style: "oil-painting" };
  // The use "poster-flyer" isn't offered for videos and falls back to "all"; the style
  // "oil-painting" is offered and stays.
  expect(resolvePromptCorvantaTaxonomyFilters({ ...filters, category: "video" })).toMatchObject({
    useCase: "all",
    style: "oil-painting",
  });
  expect(resolvePromptCorvantaTaxonomyFilters(filters)).toEqual(filters);
  // A value offered for more than one medium must appear once in the joint list.
  const all = promptLibraryTaxonomyOptions("all", "styles").map(({ value }) => value);
  expect(new Set(all).size).toBe(all.length);
});

test("the card that the user looks at keeps its place in another layout", () => {
  const items = Array.from({ length: 9 }, (_, number) => caseOf(`case-${number}`));
  const layOut = (columnCount: number) =>
    layoutPromptCorvantaMasonry(items, { containerWidth: 640, columnCount, gap: 20, copyHeight: 50, ratios: {} });
  const { placements, height } = layOut(3);
  // Three columns and two gaps of 20 fill 640, so a column is 200 wide. Card 4 is the second of
  // the second row: left is 200 + 20, top is 300 + 20, and its height is 250 for the picture plus
  // 50 for the copy.
  expect(placements[4]).toMatchObject({ column: 1, left: 220, top: 320, width: 200, height: 300 });
  // Three rows of 300 with two gaps of 20 between them, and none after the last.
  expect(height).toBe(940);
  // Row two starts at 320, so a scroll position of 330 is 10 into its first card. In one column
  // that card has three cards of 870 above it, gap included, which gives 2620.
  const anchor = capturePromptCorvantaMasonryAnchor(placements, 330);
  expect(anchor).toEqual({ slug: "case-3", offset: 10 });
  expect(restorePromptCorvantaMasonryAnchor(layOut(1).placements, anchor!)).toBe(3 * (800 + 50 + 20) + 10);
  expect(restorePromptCorvantaMasonryAnchor([], anchor!)).toBeNull();
  // Position 310 with no height lies in the gap between the rows, which end at 300 and start at
  // 320.
  expect(slugs(promptCorvantaMasonryWindow(placements, 310, 0))).toEqual([]);
  expect(slugs(promptCorvantaMasonryWindow(placements, 0, 100, 1))).toEqual(["case-0", "case-1", "case-2"]);
});
