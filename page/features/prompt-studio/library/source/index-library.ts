/*
 * Answers queries and slug lookups from a list of cases held in memory, which is either passed in
 * or read from one JSON document. The document is read by initialize, or by a query or resolve
 * that comes while nothing is held. Each initialize reads it again and replaces what is held.
 */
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
export interface HeldLibrary extends Pick<LibrarySource, "query" | "resolve"> {
  /** A record of its own, since a worker can't post the functions beside it. */
  contents: Pick<LibraryStart, "cases" | "counts">;
}

export function holdLibrary(cases: PromptLibraryCase[]): HeldLibrary {
  const library = prepareExploreLibrary(cases);
  const bySlug = new Map(cases.map((item) => [item.slug, item]));
  return {
    contents: { cases, counts: library.counts },
    query: async (state) => exploreLibrary(library, state),
    // Repeated slugs count once, in the order of their first mention, and unknown ones vanish:
    // ["a", "x", "a"] gives the case a alone.
    resolve: async (slugs) => [...new Set(slugs)].flatMap((slug) => bySlug.get(slug) ?? []),
  };
}

/** A library in one document, for a studio that has no progressive source. */
export function createIndexLibrary({
  url = `${PROMPT_LIBRARY_PREFIX}${PROMPT_LIBRARY_INDEX_RESOURCE}`,
  fetcher = (address: string) => fetch(address),
} = {}): LibrarySource {
  // Set after a successful read, so a failed one leaves the former library in use.
  let held: HeldLibrary | undefined;

  async function read(): Promise<{ start: LibraryStart; library: HeldLibrary }> {
    const response = await fetcher(url);
    if (!response.ok) throw new Error(`Failed to fetch prompt library index: ${response.status}`);
    const { cases, librarySource, librarySourceReason: reason }: LibraryIndex = await response.json();
    const library = holdLibrary(cases);
    held = library;
    const source = librarySource === "baseline" ? "baseline" : "remote";
    // Spreading false adds no key, so sourceReason is absent when the reason isn't a text.
    return {
      library,
      start: { ...library.contents, source, ...(typeof reason === "string" && { sourceReason: reason }) },
    };
  }

  return {
    initialize: async () => (await read()).start,
    query: async (state) => (held ?? (await read()).library).query(state),
    resolve: async (slugs) => (held ?? (await read()).library).resolve(slugs),
    prefetchIndex() {},
  };
}
