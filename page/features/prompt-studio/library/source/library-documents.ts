// What the public library's documents must look like. They hold up to half a million cases, hence checks by hand.
import { isLibrarySlug, type PromptLibraryCase, promptLibraryCardBucket } from "../../../../../shared/media/library.ts";
import { isRecord } from "../../../../../shared/rules.ts";
import type { LibraryCounts, LibraryMedia, ModelFacet } from "../model/filters.ts";
import { isSupportedCase } from "../model/match-cases.ts";

export const BOOTSTRAP_VARIANTS = 16;
export const BOOTSTRAP_FEED_LENGTH = 40;
export const FEATURED_VIDEOS = 8;
/**
 * Position 5000 of the library falls into shard 1, at offset 904 (5000 - 4096).
 */
export const SEARCH_SHARD_LENGTH = 4096;
const LARGEST_LIBRARY = 500_000;

export interface LibraryManifest {
  schemaVersion: 2;
  version: string;
  caseCount: number;
  counts: LibraryCounts;
  searchShards: number;
  bootstrapVariants?: typeof BOOTSTRAP_VARIANTS;
}

/**
 * The fields for media, seed and featured videos are optional here, but isBootstrapFeed demands
 * matching values for media and seed, and a list of the right length for the videos, as soon as it
 * is given a seed.
 */
export interface BootstrapFeed {
  schemaVersion: 2;
  counts: LibraryCounts;
  media?: LibraryMedia;
  recommendationSeed?: number;
  totalFiltered: number;
  featuredVideos?: PromptLibraryCase[];
  cases: PromptLibraryCase[];
  modelFacets: ModelFacet[];
}

/**
 * One case in short form. The numbers for models and taxonomy are positions in the lists of the
 * same index, and publishedAt is in milliseconds, with 0 for a case without a date.
 */
export type IndexRow = [
  slug: string,
  media: 0 | 1,
  heat: number,
  interactions: number,
  publishedAt: number,
  models: number,
  taxonomy: number,
  isSupported: 0 | 1,
];

export interface LibraryIndex {
  schemaVersion: 2;
  models: string[][];
  taxonomies: PromptLibraryCase["taxonomy"][];
  rows: IndexRow[];
}

export interface SearchShard {
  schemaVersion: 2;
  start: number;
  texts: string[];
}

export interface CardBucket {
  schemaVersion: 2;
  cases: PromptLibraryCase[];
}

type Check = (value: unknown) => boolean;

const isText = (value: unknown): value is string => typeof value === "string";
/**
 * Rejects fractions, negative numbers, numeric strings and integers too large to be exact, so
 * arithmetic on a checked count stays exact at this scale.
 */
const isCount = (value: unknown): value is number => Number.isSafeInteger(value) && (value as number) >= 0;
const isMedia: Check = (value) => value === "image" || value === "video";
const isTexts: Check = (value) => Array.isArray(value) && value.every(isText);
const isNumberOrNull: Check = (value) => value === null || Number.isFinite(value);
const isTaxonomy: Check = (value) =>
  isRecord(value) && isTexts(value.useCases) && isTexts(value.styles) && isTexts(value.subjects);
const isOptionalText: Check = (value) => value === undefined || isText(value);

/**
 * Keyed by the fields of PromptLibraryCase, so a field added to the type doesn't compile until it
 * has a check here.
 */
const caseFields: Record<keyof PromptLibraryCase, Check> = {
  slug: isLibrarySlug,
  title: isText,
  summary: isText,
  category: isMedia,
  categoryLabel: isText,
  mediaType: isMedia,
  mediaUrl: isText,
  posterUrl: (value) => value === null || isText(value),
  creator: isText,
  source: isText,
  sourceUrl: isText,
  promptFull: isText,
  promptShard: isOptionalText,
  costLabel: isText,
  costBand: (value) => value === "low" || value === "medium" || value === "high",
  evidenceLevel: isText,
  stabilityScore: Number.isFinite,
  sourceHeatScore: isNumberOrNull,
  sourceInteractionCount: isNumberOrNull,
  sourceLikeCount: isNumberOrNull,
  // A date may be null, but a text that doesn't parse is refused.
  sourcePublishedAt: (value) => value === null || (isText(value) && !Number.isNaN(Date.parse(value))),
  recommendedModels: isTexts,
  tags: isTexts,
  taxonomy: isTaxonomy,
  searchText: isOptionalText,
  english: (value) => value === undefined || (isRecord(value) && Object.values(value).every(isText)),
};
/**
 * Listed once, because validCase walks through it for each case of a document.
 */
const caseChecks = Object.entries(caseFields);

/**
 * Both media fields must agree. Fields that have no check are ignored, so a document may carry
 * more than the type knows.
 */
export function validCase(value: unknown): value is PromptLibraryCase {
  return (
    isRecord(value) && value.mediaType === value.category && caseChecks.every(([field, check]) => check(value[field]))
  );
}

/**
 * A slug that occurs twice makes the set smaller than the list, and the whole list is refused.
 */
function isCaseList(value: unknown): value is PromptLibraryCase[] {
  return Array.isArray(value) && value.every(validCase) && new Set(value.map(({ slug }) => slug)).size === value.length;
}

const hasSchema = (value: unknown): value is Record<string, unknown> => isRecord(value) && value.schemaVersion === 2;

const isCounts = (value: unknown): value is LibraryCounts =>
  isRecord(value) && isCount(value.total) && isCount(value.image) && isCount(value.video);

/**
 * The number of shards must follow from the number of cases: 10,000 cases need 3 shards of 4096,
 * and an empty library needs none. The total may be below caseCount, since the index also has rows
 * for unsupported cases. The type checks come first because the comparisons after them rely on
 * real numbers.
 */
export function isManifest(value: unknown): value is LibraryManifest {
  return (
    hasSchema(value) &&
    isText(value.version) &&
    /^[0-9a-f]{64}$/.test(value.version) &&
    isCount(value.caseCount) &&
    value.caseCount <= LARGEST_LIBRARY &&
    isCounts(value.counts) &&
    value.counts.total <= value.caseCount &&
    value.searchShards === Math.ceil(value.caseCount / SEARCH_SHARD_LENGTH) &&
    (value.bootstrapVariants === undefined || value.bootstrapVariants === BOOTSTRAP_VARIANTS)
  );
}

/** Without a seed it is the one feed of a library that has no variants. */
export function isBootstrapFeed(
  value: unknown,
  { counts }: LibraryManifest,
  media: LibraryMedia,
  seed?: number,
): value is BootstrapFeed {
  if (!hasSchema(value) || !isCounts(value.counts)) return false;
  const own = value.counts;
  // The lengths expected below are worked out from the manifest's counts, so the feed has to state
  // the same ones.
  if (own.total !== counts.total || own.image !== counts.image || own.video !== counts.video) return false;
  const expected = media === "all" ? counts.total : counts[media];
  if (value.totalFiltered !== expected) return false;
  const isVariant = seed !== undefined;
  if (isVariant && (value.media !== media || value.recommendationSeed !== seed)) return false;
  // In the single feed, featured videos are taken as none, whatever the document holds under that
  // name.
  const featured = isVariant ? value.featuredVideos : [];
  const featuredCount = media === "image" || !isVariant ? 0 : Math.min(FEATURED_VIDEOS, counts.video);
  if (!isCaseList(featured) || featured.length !== featuredCount) return false;
  if (!featured.every((item) => item.category === "video" && isSupportedCase(item))) return false;
  const { cases } = value;
  // The feed must be as long as the library allows. With 45 cases in total and 8 featured videos,
  // 37 cases are expected instead of 40.
  if (!isCaseList(cases) || cases.length !== Math.min(BOOTSTRAP_FEED_LENGTH, expected - featuredCount)) return false;
  // A featured video may not turn up again among the cases, or the screen would get it twice.
  const featuredSlugs = new Set(featured.map(({ slug }) => slug));
  return (
    cases.every(
      (item) => (media === "all" || item.category === media) && isSupportedCase(item) && !featuredSlugs.has(item.slug),
    ) && isFacetList(value.modelFacets, expected)
  );
}

/**
 * Names must be unique and not blank, and no model can have more cases than the feed has in total.
 */
function isFacetList(value: unknown, largest: number): value is ModelFacet[] {
  return (
    Array.isArray(value) &&
    value.every(
      (facet) =>
        isRecord(facet) &&
        isText(facet.value) &&
        facet.value.trim() !== "" &&
        isCount(facet.count) &&
        facet.count <= largest,
    ) &&
    new Set(value.map((facet) => facet.value)).size === value.length
  );
}

/**
 * Checks the lists of models and taxonomies before the rows, whose numbers point into them. There
 * must be one row for each case of the manifest, supported or not.
 */
export function isIndex(value: unknown, { caseCount, counts }: LibraryManifest): value is LibraryIndex {
  if (!hasSchema(value) || !Array.isArray(value.models) || !value.models.every(isTexts)) return false;
  if (!Array.isArray(value.taxonomies) || !value.taxonomies.every(isTaxonomy)) return false;
  const { rows, models, taxonomies } = value;
  if (!Array.isArray(rows) || rows.length !== caseCount) return false;
  // casesOfIndex reads the entry at this position without looking whether it exists, so a position
  // past the end has to be refused here.
  const isPositionIn = (list: unknown[], position: unknown) => isCount(position) && position < list.length;
  const isFlag = (flag: unknown) => flag === 0 || flag === 1;
  // A finite number can still lie outside the range of Date, and toISOString would then throw in
  // casesOfIndex; hence the extra test of the time.
  const isRow = (row: unknown): row is IndexRow =>
    Array.isArray(row) &&
    row.length === 8 &&
    isLibrarySlug(row[0]) &&
    isFlag(row[1]) &&
    Number.isFinite(row[2]) &&
    Number.isFinite(row[3]) &&
    Number.isFinite(row[4]) &&
    !Number.isNaN(new Date(row[4]).getTime()) &&
    isPositionIn(models, row[5]) &&
    isPositionIn(taxonomies, row[6]) &&
    isFlag(row[7]);
  if (!rows.every(isRow) || new Set(rows.map(([slug]) => slug)).size !== rows.length) return false;
  // Recounts the supported rows by media. Two supported images and one unsupported video must
  // match counts of 2 and 0.
  const supported = (media: 0 | 1) => rows.filter((row) => row[1] === media && row[7] === 1).length;
  return supported(0) === counts.image && supported(1) === counts.video;
}

/**
 * The last shard is shorter: of 10,000 cases, shard 2 starts at 8192 and must hold 1808 texts. A
 * shard with another start is refused even if its length fits.
 */
export function isSearchShard(value: unknown, { caseCount }: LibraryManifest, shard: number): value is SearchShard {
  const start = shard * SEARCH_SHARD_LENGTH;
  return (
    hasSchema(value) &&
    value.start === start &&
    isTexts(value.texts) &&
    (value.texts as string[]).length === Math.min(SEARCH_SHARD_LENGTH, caseCount - start)
  );
}

/**
 * An empty bucket passes, so a caller can't conclude from this check that a certain slug is in it.
 */
export const isCardBucket = (value: unknown, bucket: string): value is CardBucket =>
  hasSchema(value) &&
  isCaseList(value.cases) &&
  value.cases.every(({ slug }) => promptLibraryCardBucket(slug) === bucket);

/** Enough of a case to filter, count and sort it. The cases share their lists of models and their taxonomies. */
export function casesOfIndex({ rows, models, taxonomies }: LibraryIndex): PromptLibraryCase[] {
  // Both arrays are shared by all rows they apply to, so changing the tags of one case would
  // change them for the others too.
  const supported: string[] = [];
  const unsupported = ["workflow-method"];
  // Texts stay blank, and a blank title marks a case that still lacks its card. A time of 0
  // becomes null, so such a case counts as undated instead of as published in 1970.
  return rows.map(([slug, media, heat, interactions, publishedAt, modelList, taxonomy, isSupported]) => ({
    slug,
    title: "",
    summary: "",
    category: media === 1 ? "video" : "image",
    categoryLabel: media === 1 ? "生视频" : "生图",
    mediaType: media === 1 ? "video" : "image",
    mediaUrl: "",
    posterUrl: null,
    creator: "",
    source: "",
    sourceUrl: "",
    promptFull: "",
    costLabel: "",
    costBand: "low",
    evidenceLevel: "",
    stabilityScore: 0,
    sourceHeatScore: heat,
    sourceInteractionCount: interactions,
    sourceLikeCount: null,
    sourcePublishedAt: publishedAt === 0 ? null : new Date(publishedAt).toISOString(),
    recommendedModels: models[modelList]!,
    tags: isSupported === 1 ? supported : unsupported,
    taxonomy: taxonomies[taxonomy]!,
  }));
}
