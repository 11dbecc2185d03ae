/*
 * Drives the searches, page fetches and image calls of the service against a web server on this
 * machine. Each test gets a new server, new settings and a new service, so neither answers nor
 * remembered pages carry over. A test sets what a path answers with `web.answer` and then reads
 * `web.asked`, the requests in their order, to prove which route was taken and how often it was
 * tried.
 */
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { json } from "../../../dev/gateway/answer.ts";
import { readForm, type StandInWeb, startStandInWeb } from "../../../dev/web/stand-in-web.ts";
import type { ProviderSettings } from "../../../shared/providers/provider-settings.ts";
import { ProviderService } from "../service/provider-service.ts";
import { createDefaultProviderSettings, normalizeProviderSettings } from "../settings/provider-settings.ts";
import type { ImageRequestDiagnostic } from "./image-requests.ts";

let web: StandInWeb;
let settings: ProviderSettings;
let service: ProviderService;
beforeEach(async () => {
  web = await startStandInWeb();
  settings = createDefaultProviderSettings();
  // The settings are read through a closure, so a test can replace the whole object and the
  // service sees the new one.
  service = new ProviderService({ read: () => settings, write: normalizeProviderSettings });
  service.webSearchPages = web.searchPages;
  // Besides keeping the output quiet, the two spies record calls that tests below inspect.
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(console, "error").mockImplementation(() => {});
});
// This also puts back `Date.now`, which one test replaces. Returning what `close` gives lets
// Vitest wait for it.
afterEach(() => {
  vi.restoreAllMocks();
  return web.close();
});

/**
 * The query is cut off, so that tests compare just the paths and their order.
 */
const paths = () => web.asked.map(({ path }) => path.replace(/\?.*/, ""));
const useRelay = () => {
  settings.webTools = { enabled: true, relayBaseUrl: web.relayBaseUrl };
};
const restrict = () => {
  service.webSecurityPolicy = () => ({ blockAll: false, allow: [], deny: ["denied.example"] });
};
/** The provider of the reasoning model. */
function useProvider(kind: string) {
  const provider = {
    id: "own",
    kind,
    name: "Own",
    baseUrl: `${web.origin}/v4`,
    apiKey: "key",
    model: "m",
    enabled: true,
  };
  settings = normalizeProviderSettings({ activeProviderId: "own", providers: [provider] });
  settings.modelBindings.reasoning = { providerId: "own", model: "" };
  // This is the object inside the current settings, not the literal above, so a test that changes
  // it changes what the service reads next.
  return settings.providers.find(({ id }) => id === "own")!;
}

/** Fetches for a user who has named the stand-in web, which lies on this machine. */
function fetchNamed(address: string, allowed?: string[], blocked?: string[]) {
  // Both names of this machine are given, because redirects in these tests go from one to the
  // other. The single delay allows two attempts.
  const personText = `${web.origin} ${web.origin.replace("127.0.0.1", "localhost")}`;
  return service.fetchWeb(address, allowed, blocked, { personText, retryDelaysMs: [1] });
}

test("a search answers ranked sources from the result page", async () => {
  // The words that ask for a search are stripped, which leaves "aurora 4". Both hosts fall under
  // the allowed domains and so count as official; the docs host comes first with 700 + 180 + 40 =
  // 920 against 700 + 180 = 880, and the 15 for a changed address couldn't close that gap.
  const { providerLabel, result } = await service.searchWeb("请帮我搜索 aurora 4", ["aurora.example", "example.org"]);
  expect(providerLabel).toBe("Native web search");
  expect(result).toMatchObject({ mode: "search", query: "aurora 4", officialSourceUsed: true });
  expect(result.sources.map(({ canonicalUrl, sourceClass }) => [canonicalUrl, sourceClass])).toEqual([
    ["https://docs.aurora.example/release(4)", "official"],
    ["https://news.example.org/aurora?id=7", "official"],
  ]);
  expect(result.markdown).toContain("## Ranked sources\n\n1. [Aurora 4 release notes]");
  // With nothing but the word for searching, the trimmed text itself must be searched, not an
  // empty query.
  await service.searchWeb(" 搜索 ");
  expect(web.asked.at(-1)?.path).toBe("/duckduckgo?q=%E6%90%9C%E7%B4%A2");
});

test("the relay searches and fetches while it works, and the same calls are answered without it", async () => {
  useRelay();
  expect(await service.searchWeb("aurora")).toMatchObject({
    providerLabel: "Corvanta relay",
    result: { sources: [{ title: "From the relay" }] },
  });
  // The number in the query keeps the addresses of this test apart, so that the cache can't answer
  // for a route.
  expect(await fetchNamed(`${web.origin}/article?1`)).toMatchObject({
    providerLabel: "Corvanta relay",
    result: {
      title: "From the relay",
      finalUrl: `${web.origin}/article?1`,
      contentMarkdown: "# Relay\n\nRead by the relay.",
    },
  });
  // An empty list is still an answer, so the direct search must not step in.
  web.answer("/relay/search", json({ sources: [] }));
  expect(await service.searchWeb("aurora")).toMatchObject({ providerLabel: "Corvanta relay", result: { sources: [] } });

  // A reply that breaks off counts as an unavailable relay despite its status 200, and both
  // operations go on without it.
  for (const path of ["search", "fetch"]) web.answer(`/relay/${path}`, { status: 200, cut: true });
  expect(await service.searchWeb("aurora")).toMatchObject({ providerLabel: "Native web search" });
  expect(await fetchNamed(`${web.origin}/article?2`)).toMatchObject({
    providerLabel: "Native web fetch",
    result: { title: "Aurora 4 released", sources: [{ sourceClass: "explicit" }] },
  });
  // One warning for the search and one for the fetch; the calls that the relay answered gave none.
  expect(console.warn).toHaveBeenCalledTimes(2);
  settings.webTools.enabled = false;
  // The record is emptied so that the single path below proves that a relay switched off isn't
  // asked.
  web.asked.length = 0;
  await service.searchWeb("aurora");
  expect(paths()).toEqual(["/duckduckgo"]);

  settings.webTools.enabled = true;
  // A source without any fields must be dropped rather than end the search.
  service.relayFetchImpl = async () => Response.json({ sources: [{}] });
  expect(await service.searchWeb("aurora")).toMatchObject({ result: { sources: [] } });
});

test("a page is fetched once in a while, for the same domains in any order", async () => {
  const address = `${web.origin}/article`;
  const fetchIt = (allowed: string[], blocked: string[] = []) => fetchNamed(address, allowed, blocked);
  await fetchIt(["127.0.0.1", "a.example"]);
  // The same two domains in the other order make the same cache key.
  expect(await fetchIt(["a.example", "127.0.0.1"])).toMatchObject({
    providerLabel: "Web cache",
    result: { fromCache: true, title: "Aurora 4 released" },
  });
  await fetchIt(["127.0.0.1"], ["a.example"]);
  expect(web.asked).toHaveLength(2);
  // Sets the clock 16 minutes ahead, by when the entry is too old to be used. The spy still calls
  // the real clock while the argument is worked out.
  vi.spyOn(Date, "now").mockReturnValue(Date.now() + 16 * 60_000);
  expect(await fetchIt(["127.0.0.1", "a.example"])).toMatchObject({ result: { fromCache: false } });
});

test("under network rules nobody else is asked and nothing remembered is taken", async () => {
  useProvider("glm");
  useRelay();
  const address = `${web.origin}/article`;
  // Fills the cache while no rules hold, so that the next fetch of the same address could be
  // answered from it.
  await fetchNamed(address);
  restrict();
  web.asked.length = 0;
  expect(await fetchNamed(address)).toMatchObject({ providerLabel: "Native web fetch" });
  await service.searchWeb("aurora");
  // Neither the relay nor the provider's reader appears, although both are set up.
  expect(paths()).toEqual(["/article", "/duckduckgo"]);
  await expect(fetchNamed("https://denied.example/")).rejects.toThrow("Security Center blocked");
});

test("a page that leads out of the scope is refused and not remembered", async () => {
  // Another name for the same server: the redirect can be followed, yet it leaves the allowed
  // domain.
  const elsewhere = web.origin.replace("127.0.0.1", "localhost");
  web.answer("/moved", { status: 302, headers: { location: `${elsewhere}/article` } });
  const address = `${web.origin}/moved`;
  for (const _ of [1, 2]) {
    await expect(fetchNamed(address, ["127.0.0.1"])).rejects.toThrow(
      `Redirect target "${elsewhere}/article" fell outside the allowed domain scope.`,
    );
  }
  // Each of the two fetches asked for the moved page and then for its target. Had the refused
  // result been remembered, there would be fewer requests.
  expect(web.asked).toHaveLength(4);
  await expect(fetchNamed(address, [], ["localhost"])).rejects.toThrow(
    `Fetch target "${elsewhere}/article" matched a blocked domain rule.`,
  );
});

test("a provider's reader is used while it works", async () => {
  useProvider("glm");
  web.answer(
    "/v4/reader",
    json({ data: {}, reader_result: { content: "Read", title: "T", publish_date: "2025-03-01" } }),
  );
  expect(await fetchNamed(`${web.origin}/article?1`)).toMatchObject({
    providerLabel: "Own (m)",
    result: { contentMarkdown: "Read", sources: [{ title: "T", publishedAt: "2025-03-01" }] },
  });
  expect(web.asked[0]).toMatchObject({ headers: { authorization: "Bearer key" } });
  // The reader is sent the address and nothing else.
  expect(String(web.asked[0]?.body)).toBe(JSON.stringify({ url: `${web.origin}/article?1` }));

  // A 503 counts as transient, so the reader gets its second attempt before the page is fetched
  // directly.
  web.answer("/v4/reader", { status: 503 });
  // A large body with hardly any text, which makes the direct fetch warn; the warning must come
  // before the content.
  web.answer("/thin", { status: 200, headers: { "content-type": "text/html" }, body: `Hi${" ".repeat(5_000)}` });
  expect(await fetchNamed(`${web.origin}/thin`)).toMatchObject({
    providerLabel: "Own (m) fallback to native web fetch",
    result: { contentMarkdown: expect.stringMatching(/^Native fetch warnings:\n- Page may require.*\n\nHi$/) },
  });
  // The reader was asked once by the first fetch and twice by the second, which then read the page
  // itself.
  expect(paths()).toEqual(["/v4/reader", "/v4/reader", "/v4/reader", "/thin"]);
});

test("a search is tried again only when that may help", async () => {
  // Two delays, so up to three attempts.
  const search = () => service.searchWeb("aurora", [], [], undefined, { retryDelaysMs: [1, 1] });
  service.webSearchPages = [`${web.origin}/engine`];
  await expect(search()).rejects.toThrow("Native web search failed: 404 Not Found");
  // A 404 is not transient, so it ends the search at once.
  expect(web.asked).toHaveLength(1);
  web.answer("/engine", { status: 502 });
  await expect(search()).rejects.toThrow("Native web search failed: 502 Bad Gateway");
  // The one request from before and three attempts at the 502.
  expect(web.asked).toHaveLength(4);
  // An empty page is found out after the retries are over and gets an error of its own.
  web.answer("/engine", { status: 200 });
  await expect(search()).rejects.toThrow("empty page");
});

test("an image is asked for from the provider of the reasoning model", async () => {
  const provider = useProvider("openai-compatible");
  // Image requests go to the provider of the reasoning model even when it is switched off, unlike
  // the reader, which needs it enabled.
  provider.enabled = false;
  const diagnostics: ImageRequestDiagnostic[] = [];
  // The headers come after the spread and so replace those of `json`; the id in them must turn up
  // in the diagnostics.
  web.answer("/v4/images/generations", {
    ...json({ data: [{ b64_json: "AA==" }] }),
    headers: { "x-request-id": "r1" },
  });
  const generate = () => service.generateImage("A cat", undefined, (diagnostic) => diagnostics.push(diagnostic));
  expect(await generate()).toEqual({ providerLabel: "Own (m)", bytes: new Uint8Array(1) });
  expect(JSON.parse(String(web.asked[0]?.body))).toEqual({
    model: "gpt-image-2",
    prompt: "A cat",
    size: "1536x864",
    n: 1,
    response_format: "b64_json",
  });
  // The diagnostics carry the length of the prompt, 5 for "A cat", in place of its text.
  expect(diagnostics).toMatchObject([
    { phase: "start", kind: "gen", promptLen: 5, timeoutMs: 300_000 },
    { phase: "http", status: 200 },
    { phase: "provider_response", providerRequests: [{ providerId: "own", requestId: "r1" }] },
  ]);
  expect(JSON.stringify(vi.mocked(console.error).mock.calls)).not.toContain("A cat");

  web.answer("/v4/images/generations", json({ error: { message: "No cats." } }, 400));
  await expect(generate()).rejects.toThrow("Image generation failed: 400 Bad Request | No cats.");
  web.answer("/v4/images/generations", json({ data: [] }));
  await expect(generate()).rejects.toThrow("Image generation failed: response did not contain image data.");
  // A line break can't stand in a header, so the request throws, and the key must not reach the
  // diagnostics through the error.
  provider.apiKey = "a\nb";
  await expect(generate()).rejects.toThrow();
  expect(diagnostics.at(-1)).toMatchObject({ phase: "threw", err: expect.not.stringContaining("a\nb") });
  provider.baseUrl = "";
  await expect(generate()).rejects.toThrow("Image generation route is not configured (no active provider baseUrl).");
});

test("an image is edited as a form", async () => {
  useProvider("openai-compatible");
  const folder = await mkdtemp(join(tmpdir(), "image-"));
  const file = join(folder, "cat.png");
  // The file doesn't exist yet. The call must fail before it sends anything, since the first
  // recorded request is read below as that of the successful edit.
  await expect(service.editImage(file, "A hat")).rejects.toThrow("ENOENT");
  await writeFile(file, "png");
  // A provider may answer with an address instead of the bytes, which is then handed on as it is.
  web.answer("/v4/images/edits", json({ data: [{ url: "https://a.example/cat.png" }] }));
  expect(await service.editImage(file, "A hat")).toEqual({
    providerLabel: "Own (m)",
    url: "https://a.example/cat.png",
  });
  const form = await readForm(web.asked[0]!);
  expect([...form.keys()]).toEqual(["model", "prompt", "size", "response_format", "image"]);
  expect(await (form.get("image") as File).text()).toBe("png");
  await rm(folder, { recursive: true });
});

test("neither a blocked domain nor a local address that nobody named is requested, also behind a redirect", async () => {
  const moved = `${web.origin}/moved`;
  web.answer("/moved", {
    status: 302,
    headers: { location: `${web.origin.replace("127.0.0.1", "localhost")}/secret` },
  });
  await expect(service.fetchWeb(moved)).rejects.toThrow("local or private address 127.0.0.1");
  await expect(service.fetchWeb(moved, [], [], { personText: moved })).rejects.toThrow("private address localhost");
  await expect(fetchNamed(moved, [], ["localhost"])).rejects.toThrow("blocked domain rule");
  // The refusal has to come before the request, so the target of the redirect must never show up
  // in the record.
  expect(JSON.stringify(web.asked)).not.toContain("/secret");
});
