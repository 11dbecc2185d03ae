// Runs the library away from the page's thread: its index has up to half a million cases to filter, sort and shuffle.
import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";
import { errorMessage } from "../../../../../shared/text/error-message.ts";
import { BASELINE_URL, createDesktopPromptCorvantaLibrarySource } from "./desktop-library.ts";
import type { LibrarySource } from "./library-source.ts";
import type { FromWorker, LibraryCalls, SentCase, ToWorker } from "./worker-messages.ts";

const page = globalThis as unknown as {
  postMessage(message: FromWorker): void;
  onmessage: (event: MessageEvent<ToWorker>) => void;
};

/**
 * Set by the "begin" message, which the window posts ahead of all others; the other kinds rely on
 * it.
 */
let source: LibrarySource;
const sent = new Map<string, PromptLibraryCase>();
/**
 * Requests for the shipped library that wait for the window, oldest first. The answers carry no
 * number, which is enough because they all hold the same document.
 */
const baselineReaders: ((response: Response) => void)[] = [];

const calls: LibraryCalls = {
  async initialize() {
    const start = await source.initialize();
    return { ...start, cases: pack(start.cases) };
  },
  async query(state) {
    // The feed can be as long as the library, so its length is sent in place of its entries.
    const { feed, visibleItems, featuredVideos, ...view } = await source.query(state);
    return {
      ...view,
      feed: { length: feed.length },
      visibleItems: pack(visibleItems),
      featuredVideos: pack(featuredVideos),
    };
  },
  resolve: async (slugs) => pack(await source.resolve(slugs)),
};

page.onmessage = ({ data }) => {
  if (data.kind === "begin") {
    const { publicOrigin, sessionSeed } = data;
    source = createDesktopPromptCorvantaLibrarySource({ publicOrigin, sessionSeed, fetcher });
  } else if (data.kind === "baseline") {
    baselineReaders.shift()?.(new Response(data.body, { status: data.status }));
  } else if (data.kind === "prefetchIndex") {
    source.prefetchIndex();
  } else {
    void answer(data);
  }
};

async function answer({ id, name, parameters }: Extract<ToWorker, { kind: "call" }>): Promise<void> {
  // Errors travel as text under the number of the call. A result that can't be cloned ends in the
  // catch as well, because postMessage throws at once.
  try {
    const call = calls[name] as (...parameters: unknown[]) => Promise<unknown>;
    page.postMessage({ kind: "result", id, result: await call(...parameters) });
  } catch (error) {
    page.postMessage({ kind: "failed", id, message: errorMessage(error) });
  }
}

function pack(cases: PromptLibraryCase[]): SentCase[] {
  return cases.map((item) => {
    // Compares the record itself, not its slug. A case sent twice goes as a slug the second time,
    // but a new record for the same slug, such as a full card after a blank one, is sent whole and
    // replaces the old one on both sides.
    if (sent.get(item.slug) === item) return item.slug;
    sent.set(item.slug, item);
    return item;
  });
}

function fetcher(url: string, init?: RequestInit): Promise<Response> {
  if (url !== BASELINE_URL) return fetch(url, init);
  // The answer comes as a later message, so the reader is in the queue by then.
  page.postMessage({ kind: "wantsBaseline" });
  return new Promise((resolve) => baselineReaders.push(resolve));
}
