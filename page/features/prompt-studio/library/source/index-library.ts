import {
  PROMPT_LIBRARY_INDEX_RESOURCE,
  PROMPT_LIBRARY_PREFIX,
  type PromptLibraryCase,
} from "../../../../../shared/media/library.ts";
import { exploreLibrary, prepareExploreLibrary } from "../model/explore-view.ts";
import type { LibrarySource, LibraryStart } from "./library-source.ts";

interface LibraryIndex {
  cases: PromptLibraryCase[];
  librarySource?: string;
  librarySourceReason?: unknown;
}

/** Answers from cases that are all in memory. */
export type HeldLibrary = Pick<LibrarySource, "query" | "resolve"> & Pick<LibraryStart, "cases" | "counts">;

export function holdLibrary(cases: PromptLibraryCase[]): HeldLibrary {
  const library = prepareExploreLibrary(cases);
  const bySlug = new Map(cases.map((item) => [item.slug, item]));
  return {
    cases,
    counts: library.counts,
    query: async (state) => exploreLibrary(library, state),
    resolve: async (slugs) => [...new Set(slugs)].flatMap((slug) => bySlug.get(slug) ?? []),
  };
}

/** A library in one document, for a studio that has no progressive source. */
export function createIndexLibrary({
  url = `${PROMPT_LIBRARY_PREFIX}${PROMPT_LIBRARY_INDEX_RESOURCE}`,
  fetcher = (address: string) => fetch(address),
} = {}): LibrarySource {
  let held: HeldLibrary | undefined;

  async function initialize(): Promise<LibraryStart & HeldLibrary> {
    const response = await fetcher(url);
    if (!response.ok) throw new Error(`Failed to fetch prompt library index: ${response.status}`);
    const { cases, librarySource, librarySourceReason: reason }: LibraryIndex = await response.json();
    held = holdLibrary(cases);
    const source = librarySource === "baseline" ? "baseline" : "remote";
    return { ...held, source, ...(typeof reason === "string" && { sourceReason: reason }) };
  }

  return {
    initialize,
    query: async (state) => (held ?? (await initialize())).query(state),
    resolve: async (slugs) => (held ?? (await initialize())).resolve(slugs),
    prefetchIndex() {},
  };
}
