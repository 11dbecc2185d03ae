// Makes the documents that a public prompt library serves. The page reads those under /prompt-library/v2/.
import { createHash } from "node:crypto";
import { buildPromptCorvantaExploreView } from "../../page/features/prompt-studio/library/model/explore-view.ts";
import {
  DEFAULT_PROMPT_CORVANTA_EXPLORE_STATE,
  type LibraryMedia,
} from "../../page/features/prompt-studio/library/model/filters.ts";
import { inOrder, isSupportedCase } from "../../page/features/prompt-studio/library/model/match-cases.ts";
import { promptLibrarySearchText } from "../../page/features/prompt-studio/library/model/search-text.ts";
import {
  BOOTSTRAP_FEED_LENGTH,
  BOOTSTRAP_VARIANTS,
  type BootstrapFeed,
  type CardBucket,
  type IndexRow,
  type LibraryIndex,
  type LibraryManifest,
  SEARCH_SHARD_LENGTH,
  type SearchShard,
} from "../../page/features/prompt-studio/library/source/library-documents.ts";
import { type PromptLibraryCase, promptLibraryCardBucket } from "../../shared/media/library.ts";

/**
 * The parts fit together by name: manifest.version is the folder that the documents are asked for
 * under, and a card's promptShard is what prompts takes.
 */
export interface PublishedLibrary {
  manifest: LibraryManifest;
  /** By its name below the version, as "index.json" or "cards/0af.json". Made when it is first asked for. */
  document(name: string): object | undefined;
  /** The full prompts, which a card doesn't have, by slug. */
  prompts(shard: string): Record<string, string> | undefined;
}

export function publishLibrary(cases: readonly PromptLibraryCase[]): PublishedLibrary {
  const ordered = inOrder(cases, "heat");
  // Cards and prompts are both served from these groups, so the promptShard that cardOf writes
  // must come from the same function.
  const buckets = Map.groupBy(cases, ({ slug }) => promptLibraryCardBucket(slug));
  // Counted once, for the default state. The bootstrap feeds repeat these counts, while their
  // totalFiltered and modelFacets follow the chosen media.
  const { counts } = buildPromptCorvantaExploreView(ordered, DEFAULT_PROMPT_CORVANTA_EXPLORE_STATE);
  const manifest: LibraryManifest = {
    schemaVersion: 2,
    version: digestOf(cases),
    caseCount: cases.length,
    counts,
    searchShards: Math.ceil(cases.length / SEARCH_SHARD_LENGTH),
    bootstrapVariants: BOOTSTRAP_VARIANTS,
  };

  function bootstrap(seed: number, media: LibraryMedia): BootstrapFeed | undefined {
    // Seeds run from 0 to BOOTSTRAP_VARIANTS - 1, and others have no document.
    if (seed >= BOOTSTRAP_VARIANTS) return undefined;
    const state = { ...DEFAULT_PROMPT_CORVANTA_EXPLORE_STATE, media, recommendationSeed: seed };
    const { totalFiltered, modelFacets, featuredVideos, feed } = buildPromptCorvantaExploreView(ordered, state);
    return {
      ...{ schemaVersion: 2, media, recommendationSeed: seed, counts, totalFiltered, modelFacets },
      featuredVideos: featuredVideos.map(cardOf),
      cases: feed.slice(0, BOOTSTRAP_FEED_LENGTH).map(cardOf),
    };
  }

  function searchShard(number: number): SearchShard | undefined {
    const start = number * SEARCH_SHARD_LENGTH;
    // Taken from cases, not ordered, as the rows of indexOf are: text i of a shard belongs to row
    // start + i. Past the end, or for a name such as search/abc.json whose number is NaN, the
    // slice is empty and there is no document.
    const texts = cases.slice(start, start + SEARCH_SHARD_LENGTH).map(promptLibrarySearchText);
    return texts.length ? { schemaVersion: 2, start, texts } : undefined;
  }

  /** Also without a case, since favourites may name one that was withdrawn. */
  function cards(bucket: string): CardBucket | undefined {
    // A malformed name has no document, while a well-formed one without cases gets an empty list.
    if (!/^[0-9a-f]{3}$/.test(bucket)) return undefined;
    return { schemaVersion: 2, cases: (buckets.get(bucket) ?? []).map(cardOf) };
  }

  function make(name: string): object | undefined {
    const [, seed, media] = /^bootstrap-(\d+)-(all|image|video)\.json$/.exec(name) ?? [];
    if (media) return bootstrap(Number(seed), media as LibraryMedia);
    const [, folder, part = ""] = /^(search|cards)\/(\w+)\.json$/.exec(name) ?? [];
    if (folder === "search") return searchShard(Number(part));
    if (folder === "cards") return cards(part);
    return name === "index.json" ? indexOf(cases) : undefined;
  }

  const made = new Map<string, object | undefined>();
  return {
    manifest,
    document(name) {
      // Asks has, not get, since undefined is kept for unknown names too. Later calls get the same
      // object, so it must not be changed.
      if (!made.has(name)) made.set(name, make(name));
      return made.get(name);
    },
    prompts(shard) {
      const [, bucket = "", isEnglish] = /^([0-9a-f]{3})(-en)?$/.exec(shard) ?? [];
      const held = buckets.get(bucket);
      // A request for English falls back to the main prompt where a case has no English one.
      const promptOf = ({ promptFull, english }: PromptLibraryCase) => (isEnglish && english?.promptFull) || promptFull;
      return held && Object.fromEntries(held.map((item) => [item.slug, promptOf(item)]));
    },
  };
}

/** As on a large site, a card has no prompt but names the document that has it. */
function cardOf({ searchText: _, ...item }: PromptLibraryCase): PromptLibraryCase {
  const promptShard = promptLibraryCardBucket(item.slug);
  if (!item.english) return { ...item, promptFull: "", promptShard };
  const { promptFull: __, ...english } = item.english;
  // For a slug in bucket 0af this gives 0af-en, the form that prompts reads as a request for
  // English.
  return { ...item, promptFull: "", promptShard, english: { ...english, promptShard: `${promptShard}-en` } };
}

function indexOf(cases: readonly PromptLibraryCase[]): LibraryIndex {
  const models = sharedList<string[]>();
  const taxonomies = sharedList<PromptLibraryCase["taxonomy"]>();
  const rows = cases.map((item): IndexRow => {
    const { slug, category, sourceHeatScore, sourceInteractionCount, sourcePublishedAt } = item;
    // Rows have no keys, so the order here is the format. A missing score or date becomes 0.
    return [
      slug,
      category === "video" ? 1 : 0,
      sourceHeatScore ?? 0,
      sourceInteractionCount ?? 0,
      sourcePublishedAt ? Date.parse(sourcePublishedAt) : 0,
      models.positionOf(item.recommendedModels),
      taxonomies.positionOf(item.taxonomy),
      isSupportedCase(item) ? 1 : 0,
    ];
  });
  return { schemaVersion: 2, models: models.values, taxonomies: taxonomies.values, rows };
}

/** Equal values share one position. */
function sharedList<Value>() {
  const positions = new Map<string, number>();
  const values: Value[] = [];
  return {
    values,
    positionOf(value: Value): number {
      // A Map compares arrays and objects by identity, so their text is the key. Equal fields in
      // another order would count as another value.
      const text = JSON.stringify(value);
      // push returns the new length, so the first value gets 0. With || in place of ?? that 0
      // would count as missing, and the value would be added again.
      const position = positions.get(text) ?? values.push(value) - 1;
      positions.set(text, position);
      return position;
    },
  };
}

function digestOf(cases: readonly PromptLibraryCase[]): string {
  const hash = createHash("sha256");
  // The order of the cases counts too, so a reordered library gets a new version, as its row
  // numbers and search shards change.
  for (const item of cases) hash.update(JSON.stringify(item));
  return hash.digest("hex");
}
