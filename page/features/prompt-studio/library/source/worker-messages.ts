// Between the page and the worker that holds the library.
import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";
import type { PromptCorvantaExploreState, PromptCorvantaLibraryView } from "../model/filters.ts";
import type { LibraryStart } from "./library-source.ts";

/** A case crosses once. Afterwards its slug is enough, so a growing feed costs no more with every step. */
export type SentCase = PromptLibraryCase | string;
type Sent<Record, Members extends keyof Record> = Omit<Record, Members> & { [Member in Members]: SentCase[] };

export interface LibraryCalls {
  initialize(): Promise<Sent<LibraryStart, "cases">>;
  query(state: PromptCorvantaExploreState): Promise<Sent<PromptCorvantaLibraryView, "visibleItems" | "featuredVideos">>;
  resolve(slugs: string[]): Promise<SentCase[]>;
}

export type ToWorker =
  | { kind: "begin"; publicOrigin: string; sessionSeed: number }
  | { kind: "call"; id: number; name: keyof LibraryCalls; parameters: unknown[] }
  | { kind: "prefetchIndex" }
  | { kind: "baseline"; status: number; body: ArrayBuffer };

export type FromWorker =
  | { kind: "result"; id: number; result: unknown }
  | { kind: "failed"; id: number; message: string }
  /** Only the page can fetch the addresses of the application's own schemes. */
  | { kind: "wantsBaseline" };
