import {
  PROMPT_LIBRARY_INDEX_RESOURCE,
  PROMPT_LIBRARY_PREFIX,
  type PromptLibraryCase,
} from "../../../../../shared/media/library.ts";
import { type ExploreLibrary, exploreLibrary, prepareExploreLibrary } from "../model/explore-view.ts";
import type { LibrarySource } from "./library-source.ts";

interface LibraryIndex {
  cases: PromptLibraryCase[];
  librarySource?: string;
  librarySourceReason?: unknown;
}

/** A library in one document, for a studio that has no progressive source. */
export function createIndexLibrary({
  url = `${PROMPT_LIBRARY_PREFIX}${PROMPT_LIBRARY_INDEX_RESOURCE}`,
  fetcher = (address: string) => fetch(address),
} = {}): LibrarySource {
  let loaded: { library: ExploreLibrary; bySlug: Map<string, PromptLibraryCase> } | undefined;

  async function read() {
    const response = await fetcher(url);
    if (!response.ok) throw new Error(`Failed to fetch prompt library index: ${response.status}`);
    const index: LibraryIndex = await response.json();
    const library = prepareExploreLibrary(index.cases);
    loaded = { library, bySlug: new Map(index.cases.map((item) => [item.slug, item])) };
    return { index, library };
  }

  async function known() {
    if (!loaded) await read();
    return loaded!;
  }

  return {
    async initialize() {
      const { index, library } = await read();
      const { cases, librarySource, librarySourceReason: reason } = index;
      const source = librarySource === "baseline" ? "baseline" : "remote";
      return { cases, counts: library.counts, source, ...(typeof reason === "string" && { sourceReason: reason }) };
    },
    query: async (state) => exploreLibrary((await known()).library, state),
    async resolve(slugs) {
      const { bySlug } = await known();
      return [...new Set(slugs)].flatMap((slug) => bySlug.get(slug) ?? []);
    },
    prefetchIndex() {},
  };
}
