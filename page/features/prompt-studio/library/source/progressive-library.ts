// Reads the public library piece by piece: first what the opening screen needs, later what a query needs.
import { isLibrarySlug, type PromptLibraryCase, promptLibraryCardBucket } from "../../../../../shared/media/library.ts";
import { exploreLibrary, isUnfiltered, prepareExploreLibrary } from "../model/explore-view.ts";
import {
  DEFAULT_PROMPT_CORVANTA_EXPLORE_STATE,
  type LibraryCounts,
  type LibraryMedia,
  type PromptCorvantaExploreState,
  type PromptCorvantaExploreView,
  type PromptCorvantaLibraryView,
} from "../model/filters.ts";
import { normalizedPromptCorvantaSeed } from "../model/seeded-order.ts";
import { createBoundedRequests, type Fetcher } from "./bounded-requests.ts";
import {
  BOOTSTRAP_FEED_LENGTH,
  type BootstrapFeed,
  type CardBucket,
  casesOfIndex,
  isBootstrapFeed,
  isCardBucket,
  isIndex,
  isManifest,
  isSearchShard,
  type LibraryIndex,
  type LibraryManifest,
  type SearchShard,
} from "./library-documents.ts";
import { createLibraryCache, type LibraryCache } from "./object-cache.ts";
import { randomPageVariant } from "./page-variant.ts";
import { sharedAttempt } from "./shared-attempt.ts";

/**
 * Followed by `version/name` for every document but the manifest, which lies directly below this
 * path and is fetched anew at each initialization instead of coming from the cache.
 */
export const PUBLIC_LIBRARY_PATH = "/prompt-library/v2/";
const MANIFEST_LIMIT = 65_536;
const BOOTSTRAP_LIMIT = 300_000;
/**
 * Holds for the index, the search shards and the card buckets: `readThrough` takes it for any name
 * that doesn't begin with "bootstrap".
 */
const DOCUMENT_LIMIT = 24 * 2 ** 20;

export interface ProgressiveLibrary {
  initialize(): Promise<{ cases: PromptLibraryCase[]; counts: LibraryCounts }>;
  query(state: PromptCorvantaExploreState): Promise<PromptCorvantaLibraryView>;
  resolve(slugs: string[]): Promise<PromptLibraryCase[]>;
  prefetchIndex(): void;
}

export interface ProgressiveLibraryOptions {
  fetcher?: Fetcher;
  cache?: LibraryCache;
  /** Of the first feed. */
  initialMedia?: LibraryMedia;
  /** Fixes the variant with which the page begins. */
  sessionSeed?: number;
}

export function createProgressiveLibrary({
  fetcher = (url, init) => fetch(url, init),
  cache = createLibraryCache(),
  initialMedia = "all",
  sessionSeed,
}: ProgressiveLibraryOptions = {}): ProgressiveLibrary {
  const request = createBoundedRequests(fetcher);
  // Drawn once and kept as long as this library lives, so that the same `recommendationSeed` of a
  // state leads to the same feed again.
  const baseSeed = sessionSeed === undefined ? randomPageVariant() : normalizedPromptCorvantaSeed(sessionSeed);
  // Only reads still under way. What has been read is kept in `feeds`, `hydrated` or the cache.
  const reads = new Map<string, Promise<unknown>>();
  const feeds = new Map<string, BootstrapFeed>();
  /** The full cases read so far, by slug. */
  const hydrated = new Map<string, PromptLibraryCase>();
  // Only the latest view is remembered, without its visible limit; another filter, sort or seed
  // replaces it.
  let lastView: { key: string; view: PromptCorvantaExploreView } | undefined;

  // The manifest comes first, since its version is the folder of all other documents. Old folders
  // are deleted only after the first feed has arrived, and without waiting for it. `home` and
  // `read` take the manifest as a parameter because they run within this attempt: awaiting
  // `initialize` there would wait for itself.
  const initialize = sharedAttempt(async () => {
    const manifest = await request(`${PUBLIC_LIBRARY_PATH}manifest.json`, MANIFEST_LIMIT);
    if (!isManifest(manifest)) throw new Error("灵感目录版本无效。");
    const { cases } = await home(manifest, initialMedia, recommendationSeed(manifest, 0));
    void cache.keepOnly(manifest.version);
    return { manifest, cases };
  });

  // Returns the cases beside the prepared library, because `loadSearchTexts` writes into these
  // very objects. A success is kept, so later callers get the same array.
  const loadIndex = sharedAttempt(async () => {
    const { manifest } = await initialize();
    const cases = casesOfIndex(
      await read(manifest, "index.json", (value): value is LibraryIndex => isIndex(value, manifest)),
    );
    const library = prepareExploreLibrary(cases);
    // Sorting takes long, and is done before the user chooses a filter.
    library.candidates("heat", DEFAULT_PROMPT_CORVANTA_EXPLORE_STATE);
    return { cases, library };
  });

  // The shards may arrive in any order, as each says where its texts begin: with `start` 200, the
  // text at position 3 belongs to case 203. If one shard fails, the whole attempt does; the next
  // one goes through all shards again and writes the same texts over those already set.
  const loadSearchTexts = sharedAttempt(async () => {
    const { manifest } = await initialize();
    const { cases } = await loadIndex();
    const loadShard = async (shard: number) => {
      const isValid = (value: unknown): value is SearchShard => isSearchShard(value, manifest, shard);
      const { start, texts } = await read(manifest, `search/${shard}.json`, isValid);
      for (const [position, text] of texts.entries()) cases[start + position]!.searchText = text;
    };
    await Promise.all(Array.from({ length: manifest.searchShards }, (_, shard) => loadShard(shard)));
  });

  // Shifts the page's own variant by the seed and wraps around: a base of 5 and a normalized seed
  // of 2 give variant 1 of 6. Without variants it is 0, which `home` then leaves out of the name.
  function recommendationSeed({ bootstrapVariants }: LibraryManifest, seed: number): number {
    return bootstrapVariants ? (baseSeed + normalizedPromptCorvantaSeed(seed)) % bootstrapVariants : 0;
  }

  /** From the cache if it holds a valid one. Simultaneous reads of a document share one request. */
  function read<Document>(
    { version }: LibraryManifest,
    name: string,
    isValid: (value: unknown) => value is Document,
  ): Promise<Document> {
    // Serves as cache key and as the end of the address. With the version in it, a document of one
    // version can't answer for another.
    const key = `${version}/${name}`;
    // A caller who joins a pending read gets a value checked by the first caller's `isValid`, so
    // one name must always go with the same check.
    const pending = reads.get(key);
    if (pending) return pending as Promise<Document>;
    // Removed on failure too; otherwise every later caller would get the same rejected promise.
    const reading = readThrough(key, name, isValid).finally(() => reads.delete(key));
    reads.set(key, reading);
    return reading;
  }

  async function readThrough<Document>(
    key: string,
    name: string,
    isValid: (value: unknown) => value is Document,
  ): Promise<Document> {
    const cached = await cache.get(key);
    if (isValid(cached)) return cached;
    // Something is stored but doesn't pass the check. It goes before the request, so that it is
    // gone even if the request fails.
    if (cached !== undefined) await cache.remove(key);
    const limit = name.startsWith("bootstrap") ? BOOTSTRAP_LIMIT : DOCUMENT_LIMIT;
    const fetched = await request(PUBLIC_LIBRARY_PATH + key, limit);
    // Checked before it is stored, so an invalid answer never reaches the cache.
    if (!isValid(fetched)) throw new Error("灵感数据格式不正确，请刷新后重试。");
    // Nobody has to wait for the database.
    void cache.put(key, fetched);
    return fetched;
  }

  async function home(manifest: LibraryManifest, media: LibraryMedia, seed: number): Promise<BootstrapFeed> {
    // With variants there is a feed for each seed and medium, such as "bootstrap-1-all.json".
    // Without them there is a single one, which is checked as a feed of images whatever `media`
    // says.
    const hasVariants = manifest.bootstrapVariants !== undefined;
    const name = hasVariants ? `bootstrap-${seed}-${media}.json` : "bootstrap.json";
    const known = feeds.get(name);
    if (known) return known;
    const feed = await read(manifest, name, (value): value is BootstrapFeed =>
      hasVariants ? isBootstrapFeed(value, manifest, media, seed) : isBootstrapFeed(value, manifest, "image"),
    );
    feeds.set(name, feed);
    // A feed carries full cases, so `resolve` needs no card bucket for them.
    hydrate([...feed.cases, ...(feed.featuredVideos ?? [])]);
    return feed;
  }

  function hydrate(cases: PromptLibraryCase[]): void {
    for (const item of cases) hydrated.set(item.slug, item);
  }

  // Full cases in the order in which their slugs first appear. Duplicates and malformed slugs are
  // dropped, so the result can be shorter than the request; a well-formed slug that can't be found
  // fails the whole call.
  async function resolve(slugs: string[]): Promise<PromptLibraryCase[]> {
    const { manifest } = await initialize();
    const wanted = [...new Set(slugs.filter(isLibrarySlug))];
    // Several missing slugs can share a bucket, and the set has it read once.
    const buckets = new Set(wanted.filter((slug) => !hydrated.has(slug)).map(promptLibraryCardBucket));
    const cardsOf = (bucket: string) => `cards/${bucket}.json`;
    await Promise.all(
      [...buckets].map(async (bucket) => {
        const isValid = (value: unknown): value is CardBucket => isCardBucket(value, bucket);
        hydrate((await read(manifest, cardsOf(bucket), isValid)).cases);
      }),
    );
    const missing = wanted.filter((slug) => !hydrated.has(slug));
    // A bucket can pass its check and still lack a wanted case. It is removed from the cache, so
    // that the next attempt requests it again instead of finding the same gap.
    if (missing.length > 0) {
      const incomplete = new Set(missing.map(promptLibraryCardBucket));
      await Promise.all([...incomplete].map((bucket) => cache.remove(`${manifest.version}/${cardsOf(bucket)}`)));
      throw new Error("灵感数据不完整，请重试。");
    }
    return wanted.map((slug) => hydrated.get(slug)!);
  }

  // Answers the unfiltered start from a small feed alone, and anything else from the index, whose
  // visible cases are then filled in by `resolve`.
  async function query(state: PromptCorvantaExploreState): Promise<PromptCorvantaLibraryView> {
    const { manifest } = await initialize();
    const seed = recommendationSeed(manifest, state.recommendationSeed);
    // Without variants only the image feed exists, so other media need the index.
    const hasFeed = manifest.bootstrapVariants !== undefined || state.media === "image";
    const isFirstFeed =
      state.sort === "recommended" && state.visibleLimit <= BOOTSTRAP_FEED_LENGTH && !state.favoritesOnly;
    if (hasFeed && isFirstFeed && isUnfiltered(state)) {
      const { totalFiltered, modelFacets, cases, featuredVideos = [] } = await home(manifest, state.media, seed);
      // A fractional limit is rounded down and a negative one counts as 0; otherwise `slice` would
      // count from the end.
      const visibleItems = cases.slice(0, Math.max(0, Math.floor(state.visibleLimit)));
      // The feed goes on after its first cases, and the screen grows until its end.
      const feed = { length: totalFiltered - featuredVideos.length };
      return { counts: manifest.counts, totalFiltered, modelFacets, visibleItems, feed, featuredVideos };
    }
    const { library } = await loadIndex();
    // Must be done before `exploreLibrary` runs. A query of mere spaces doesn't need the texts.
    if (state.query.trim() !== "") await loadSearchTexts();
    // The limit stays out of the key, so going from 20 to 40 cases reuses the view. The seed is
    // the reduced one, so seeds that fall on the same variant share a key.
    const { visibleLimit, ...wanted } = { ...state, recommendationSeed: seed };
    const key = JSON.stringify(wanted);
    // Scrolling asks for more and more of the same feed.
    if (lastView?.key !== key) lastView = { key, view: exploreLibrary(library, { ...wanted, visibleLimit: 0 }) };
    // Taken before the next await, as another query may replace `lastView` in the meantime.
    const { view } = lastView;
    const visible = view.feed.slice(0, Math.max(0, Math.floor(visibleLimit)));
    const [visibleItems, featuredVideos] = await Promise.all(
      [visible, view.featuredVideos].map((items) => resolve(items.map(({ slug }) => slug))),
    );
    return { ...view, visibleItems: visibleItems!, featuredVideos: featuredVideos! };
  }

  return {
    initialize: async () => {
      const { cases, manifest } = await initialize();
      return { cases, counts: manifest.counts };
    },
    query,
    resolve,
    // A failure is swallowed here, and `sharedAttempt` forgets it, so the next query that needs
    // the index tries again.
    prefetchIndex: () => void loadIndex().catch(() => {}),
  };
}
