// The cases that the page shows: the public library's, and those that ship with the application while it can't be reached.
import {
  PROMPT_LIBRARY_BASELINE_RESOURCE,
  PROMPT_LIBRARY_PREFIX,
  type PromptLibraryCase,
} from "../../../../../shared/media/library.ts";
import { isRecord } from "../../../../../shared/rules.ts";
import { featuredVideoPreview } from "../model/explore-view.ts";
import type { Fetcher } from "./bounded-requests.ts";
import { type HeldLibrary, holdLibrary } from "./index-library.ts";
import type { LibrarySource, LibraryStart } from "./library-source.ts";
import type { LibraryCache } from "./object-cache.ts";
import { createProgressiveLibrary, PUBLIC_LIBRARY_PATH } from "./progressive-library.ts";

export const BASELINE_URL = `${PROMPT_LIBRARY_PREFIX}${PROMPT_LIBRARY_BASELINE_RESOURCE}`;
/**
 * For the whole first load, all its requests together.
 */
const INITIAL_TIMEOUT_MS = 8_000;
const RETRY_COOLDOWN_MS = 60_000;
const POSTERS_PATH = "/videos/featured/posters/";

/** The library that ships. */
interface Baseline {
  start: LibraryStart;
  library: HeldLibrary;
}

export interface DesktopLibraryOptions {
  /** Of the public library. Without one the shipped library is shown at once. */
  publicOrigin: string;
  fetcher?: Fetcher;
  cache?: LibraryCache;
  now?: () => number;
  sessionSeed?: number;
}

/**
 * Starts with the public library and falls back to the shipped one if that fails. Being ready is
 * final; until then a baseline, once read, answers the queries, and a later initialize may still
 * replace it with the public library.
 */
export function createDesktopPromptCorvantaLibrarySource({
  publicOrigin,
  fetcher = (url, init) => fetch(url, init),
  now = Date.now,
  ...readerOptions
}: DesktopLibraryOptions): LibrarySource {
  const publicLibrary = createProgressiveLibrary({ ...readerOptions, fetcher: fetchPublic });
  let isReady = false;
  // Set during the first load alone, so that its time limit doesn't touch later requests.
  let firstLoad: AbortSignal | undefined;
  let loading: Promise<LibraryStart> | undefined;
  let baseline: Baseline | undefined;
  let failedAt = 0;

  // The path is resolved before it is checked, so one that climbs out of the library's folder or
  // names another origin is refused by where it really leads.
  async function fetchPublic(path: string, init: RequestInit = {}): Promise<Response> {
    const url = new URL(path, publicOrigin);
    if (url.origin !== new URL(publicOrigin).origin || !url.pathname.startsWith(PUBLIC_LIBRARY_PATH)) {
      throw new Error("Unsupported public library resource");
    }
    // Whichever signal aborts first ends the request: the caller's or that of the first load.
    const signals = [init.signal, firstLoad].filter((signal) => signal != null);
    return fetcher(url.href, { ...init, credentials: "omit", redirect: "error", signal: AbortSignal.any(signals) });
  }

  async function load(): Promise<LibraryStart> {
    if (publicOrigin === "") {
      baseline = await readBaseline();
      return baseline.start;
    }
    const signal = AbortSignal.timeout(INITIAL_TIMEOUT_MS);
    firstLoad = signal;
    try {
      const { cases, counts } = await publicLibrary.initialize();
      isReady = true;
      // Queries go to the public library from here on, because a baseline would take precedence.
      baseline = undefined;
      return { cases: cases.map(normalized), counts, source: "remote" };
    } catch {
      failedAt = now();
      const sourceReason = signal.aborted ? "timeout" : "network";
      // A baseline from an earlier failure is used again with the new reason. If none can be read,
      // the load fails and the next call starts afresh.
      const { start, library } = baseline ?? (await readBaseline());
      baseline = { start: { ...start, sourceReason }, library };
      return baseline.start;
    } finally {
      firstLoad = undefined;
    }
  }

  // Uses the plain fetcher, since the shipped file lies outside the public library's folder.
  async function readBaseline(): Promise<Baseline> {
    const response = await fetcher(BASELINE_URL, { credentials: "omit", redirect: "error" });
    if (!response.ok) throw new Error("Prompt library baseline unavailable");
    // Unreadable JSON becomes undefined and is then refused as an invalid baseline.
    const index: unknown = await response.json().catch(() => undefined);
    if (!isBaseline(index)) throw new Error("Invalid prompt library baseline");
    const library = holdLibrary(index.cases.map(normalized));
    return { start: { ...library.contents, source: "baseline" }, library };
  }

  async function initialize(): Promise<LibraryStart> {
    if (isReady) {
      const { cases, counts } = await publicLibrary.initialize();
      return { cases: cases.map(normalized), counts, source: "remote" };
    }
    // Callers that come during a load share it.
    if (loading) return loading;
    // After a failure the baseline is returned for 60 seconds without another attempt; a call
    // after 60,001 ms tries the public library again. Without an origin there is nothing to try.
    if (baseline && (publicOrigin === "" || now() - failedAt <= RETRY_COOLDOWN_MS)) return baseline.start;
    loading = load().finally(() => {
      loading = undefined;
    });
    return loading;
  }

  /** The library to show: while there is a baseline, that one. */
  async function shown(): Promise<Pick<LibrarySource, "query" | "resolve">> {
    // A query may come before initialize and then starts it. While a baseline is shown, queries
    // don't retry the public library.
    if (!isReady && !baseline) await initialize();
    return baseline?.library ?? publicLibrary;
  }

  // Without an origin this is empty, and poster addresses stay as they are.
  const posterOrigin = URL.parse(publicOrigin)?.origin ?? "";
  const absolute = (address: string) => (address.startsWith(POSTERS_PATH) ? posterOrigin + address : address);
  const copies = new WeakMap<PromptLibraryCase, PromptLibraryCase>();
  /** The same copy each time, so that a case can be recognised. */
  function normalized(item: PromptLibraryCase): PromptLibraryCase {
    const known = copies.get(item);
    if (known) return known;
    const copy = { ...item, mediaUrl: absolute(item.mediaUrl), posterUrl: item.posterUrl && absolute(item.posterUrl) };
    // The copy is also its own copy: baseline cases are normalized when read and again when
    // queried, and must remain the same objects.
    copies.set(item, copy).set(copy, copy);
    return copy;
  }

  return {
    initialize,
    async query(state) {
      const view = await (await shown()).query(state);
      return {
        ...view,
        visibleItems: view.visibleItems.map(normalized),
        featuredVideos: view.featuredVideos.map((item) => featuredVideoPreview(normalized(item))),
      };
    },
    resolve: async (slugs) => (await (await shown()).resolve(slugs)).map(normalized),
    prefetchIndex() {
      // Does nothing while the baseline is shown.
      if (isReady) publicLibrary.prefetchIndex();
    },
  };
}

/** The rest of a case is taken as it ships. */
function isBaseline(value: unknown): value is { cases: PromptLibraryCase[] } {
  // One case that fails refuses the whole baseline; an empty list passes.
  const isCase = (item: unknown) =>
    isRecord(item) && typeof item.slug === "string" && (item.category === "image" || item.category === "video");
  return isRecord(value) && Array.isArray(value.cases) && value.cases.every(isCase);
}
