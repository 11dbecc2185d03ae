import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";
import type { LibraryCounts, PromptCorvantaExploreState, PromptCorvantaLibraryView } from "../model/filters.ts";

export interface LibraryStart {
  /** The first cases to show. */
  cases: PromptLibraryCase[];
  /** Of the whole library. */
  counts: LibraryCounts;
  /** "baseline" is the library that ships with the application. */
  source: "remote" | "baseline";
  /** Why the public library isn't shown; absent if the settings name none. */
  sourceReason?: string;
}

/** Where the page gets its cases from. */
export interface LibrarySource {
  initialize(): Promise<LibraryStart>;
  query(state: PromptCorvantaExploreState): Promise<PromptCorvantaLibraryView>;
  /** The full cases of the given slugs. */
  resolve(slugs: string[]): Promise<PromptLibraryCase[]>;
  /** Starts to load what a later query needs. Never waits, never fails. */
  prefetchIndex(): void;
}
