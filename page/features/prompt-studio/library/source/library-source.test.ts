import { beforeEach, expect, test, vi } from "vitest";
import { json } from "../../../../../dev/gateway/answer.ts";
import { startStandInLibrary } from "../../../../../dev/prompt-library/stand-in-library.ts";
import { readBaselineFile } from "../../../../../host/features/media/prompt-library/shipped-library.ts";
import { DEFAULT_PROMPT_CORVANTA_EXPLORE_STATE as OPENING } from "../model/filters.ts";
import { createBoundedRequests } from "./bounded-requests.ts";
import { BASELINE_URL, createDesktopPromptCorvantaLibrarySource } from "./desktop-library.ts";
import type { LibraryCache } from "./object-cache.ts";

/** The cache of a page, without its database. */
function createMemory(): LibraryCache & { keys(): string[]; values: Map<string, unknown> } {
  const values = new Map<string, unknown>();
  return {
    values,
    // Cuts off the version of 64 characters and the slash after it, which leaves the name of the
    // document.
    keys: () => [...values.keys()].map((key) => key.slice(65)),
    get: async (key) => values.get(key),
    put: async (key, value) => void values.set(key, value),
    remove: async (key) => void values.delete(key),
    async keepOnly(folder) {
      // A Map may lose entries while its keys are being walked, so no copy is needed.
      for (const key of values.keys()) if (!key.startsWith(`${folder}/`)) values.delete(key);
    },
  };
}

async function start({ generated = 0, cache = createMemory() } = {}) {
  const server = await startStandInLibrary({ generated });
  // An object, so that a test can move the time after the source has been built.
  const clock = { now: 0 };
  const asked: string[] = [];
  const source = createDesktopPromptCorvantaLibrarySource({
    publicOrigin: server.origin,
    now: () => clock.now,
    sessionSeed: 7,
    cache,
    async fetcher(url, init) {
      // Logs the last two parts of an address without the version: "v2/<version>/index.json"
      // becomes "index.json", while "v2/manifest.json" and "search/0.json" stay whole.
      asked.push(
        url
          .split("/")
          .slice(-2)
          .join("/")
          .replace(/^[0-9a-f]{64}\//, ""),
      );
      return url === BASELINE_URL ? new Response(await readBaselineFile()) : fetch(url, init);
    },
  });
  const fetched = () => asked.splice(0);
  return { server, clock, source, fetched, cache };
}

beforeEach(() => void vi.useRealTimers());

test("the opening screen needs two documents, and a filter the index and the cards that it shows", async () => {
  const old = createMemory();
  // An entry of another version. It has to be gone when the keys are compared below.
  old.values.set(`${"0".repeat(64)}/index.json`, {});
  const { source, fetched, cache } = await start({ generated: 3000, cache: old });
  const opening = await source.initialize();
  expect(opening).toMatchObject({ source: "remote", counts: { total: expect.any(Number) } });
  const first = await source.query(OPENING);
  // The feed already has the length of the whole library, although the index hasn't been loaded.
  expect(first.feed.length + first.featuredVideos.length).toBe(opening.counts.total);
  expect(fetched()).toEqual(["v2/manifest.json", "bootstrap-7-all.json"]);
  // Another seed costs one more feed and no second request for the manifest.
  await source.query({ ...OPENING, recommendationSeed: 10 });
  expect(fetched()).toEqual(["bootstrap-1-all.json"]);
  expect(cache.keys()).toEqual(["bootstrap-7-all.json", "bootstrap-1-all.json"]);

  const posters = await source.query({ ...OPENING, useCase: "poster-flyer" });
  const documents = fetched();
  expect(documents[0]).toBe("index.json");
  // Besides the index there is at most one document of cards for each visible case.
  expect(documents.length - 1).toBeLessThanOrEqual(OPENING.visibleLimit);
  expect(posters.visibleItems).toHaveLength(OPENING.visibleLimit);
  // Cases made from the index have blank titles, so a title proves that the card was loaded.
  for (const { title, taxonomy } of posters.visibleItems) {
    expect(title).not.toBe("");
    expect(taxonomy.useCases).toContain("poster-flyer");
  }
  const found = await source.query({ ...OPENING, query: "水彩" });
  expect(found.totalFiltered).toBeGreaterThan(0);
  expect(fetched()).toContain("search/0.json");
});

test("without the public library the shipped one is shown, and the public one is asked again after a while", async () => {
  const { server, clock, source, fetched } = await start();
  const manifest = "GET /prompt-library/v2/manifest.json";
  // Two answers for two requests, and neither gives a manifest: "ABC" isn't a version of 64 hex
  // digits, and 503 is a failure. The third request reaches the server's own manifest.
  server.script(manifest, json({ schemaVersion: 2, version: "ABC" }), { status: 503 });
  // Two calls at once must share their work: the log below has each document once.
  const [offline] = await Promise.all([source.initialize(), source.initialize()]);
  expect(offline).toMatchObject({ source: "baseline", sourceReason: "network" });
  // The worker of the window posts it.
  expect(structuredClone(offline)).toEqual(offline);
  expect(fetched()).toEqual(["v2/manifest.json", "prompt-library/baseline.json"]);
  const [known] = offline.cases;
  expect(await source.resolve([known!.slug, "unknown"])).toEqual([known]);
  expect((await source.query({ ...OPENING, media: "video" })).totalFiltered).toBe(offline.counts.video);
  // At exactly 60 seconds the shipped library still stands without a request. One millisecond
  // later the manifest is asked for again, but the shipped document isn't read a second time.
  clock.now = 60_000;
  await source.initialize();
  expect(fetched()).toEqual([]);
  clock.now = 60_001;
  expect(await source.initialize()).toMatchObject({ source: "baseline" });
  expect(fetched()).toEqual(["v2/manifest.json"]);
  clock.now = 200_000;
  expect(await source.initialize()).toMatchObject({ source: "remote" });
});

test("no address means the shipped library, without a reason and without a request", async () => {
  const fetcher = vi.fn(async () => new Response(await readBaselineFile()));
  const source = createDesktopPromptCorvantaLibrarySource({ publicOrigin: "", fetcher, cache: createMemory() });
  const { source: shown, sourceReason } = await source.initialize();
  // The undefined reason tells this apart from a public library that couldn't be reached.
  expect([shown, sourceReason]).toEqual(["baseline", undefined]);
  await source.initialize();
  expect(fetcher.mock.calls.map(([url]: unknown[]) => url)).toEqual([BASELINE_URL]);
});

test("a document that breaks the rules is neither shown nor kept", async () => {
  const { server, source, cache, fetched } = await start();
  await source.initialize();
  const [key] = cache.values.keys();
  const version = key!.slice(0, 64);
  // This index lacks its models and taxonomies, and has no rows for a library that isn't empty.
  server.script(`GET /prompt-library/v2/${version}/index.json`, json({ schemaVersion: 2, rows: [] }));
  await expect(source.query({ ...OPENING, sort: "hot" })).rejects.toThrow("灵感数据格式不正确，请刷新后重试。");
  fetched();
  // Now the broken copy sits in the cache. The source must pass it over and ask the server, whose
  // scripted answer is used up.
  cache.values.set(`${version}/index.json`, { schemaVersion: 2 });
  await source.query({ ...OPENING, sort: "hot" });
  expect(fetched()).toContain("index.json");
  // A well-formed slug that isn't in the library is an error, while a text shaped like a path
  // simply yields no case.
  await expect(source.resolve(["never-published"])).rejects.toThrow(/灵感数据/);
  expect(await source.resolve(["../secret"])).toEqual([]);
});

test("four requests run at once, and each is limited in size", async () => {
  const held: (() => void)[] = [];
  const answer = (text: string) =>
    new Response(text, { headers: { "content-type": "application/json; charset=utf-8" } });
  const request = createBoundedRequests(
    (url) => new Promise((resolve) => held.push(() => resolve(answer(`"${url}"`)))),
  );
  // The limit of 6 includes the quotes of the JSON text: "aaaa" takes exactly 6 bytes and passes,
  // "eeeee" takes 7 and fails.
  const answers = ["aaaa", "bbbb", "cccc", "dddd", "eeeee"].map((path) => request(path, 6));
  await vi.waitFor(() => expect(held).toHaveLength(4));
  // Releasing one answer frees a place, and the fifth request starts.
  held[0]!();
  expect(await answers[0]).toBe("aaaa");
  await vi.waitFor(() => expect(held).toHaveLength(5));
  held[4]!();
  await expect(answers[4]).rejects.toThrow("灵感数据超过读取限制。");
});
