import { expect, onTestFinished, test, vi } from "vitest";
import { type Answer, json } from "../../../../dev/gateway/answer.ts";
import { asStandIns } from "../../../../dev/practice/loopback-server.fixture.ts";
import { startStandInLibrary } from "../../../../dev/prompt-library/stand-in-library.ts";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import {
  PROMPT_CORVANTA_CHARACTERS,
  promptCorvantaCharacterThumbnailUrl,
} from "../../../../shared/media/characters/catalog.ts";
import {
  LIBRARY_MEDIA_PREFIX,
  PROMPT_LIBRARY_PREFIX,
  type PromptLibraryCase,
} from "../../../../shared/media/library.ts";
import { serviceFetch } from "../service-fetch.ts";
import { recoverRemotePreviews } from "./preview-repair.ts";
import { createPromptLibraryProtocol } from "./protocol.ts";
import { readBaselineFile, serveLibraryMedia } from "./shipped-library.ts";

/**
 * A new server, clock and protocol for each caller, because the protocol keeps its index, its
 * caches and its last failure in memory. One test's failure would otherwise put the next into the
 * cooldown.
 */
async function start() {
  const server = await startStandInLibrary();
  const clock = { now: 0 };
  const fetch = serviceFetch("promptLibrary", asStandIns(server));
  const protocol = createPromptLibraryProtocol({ readBaselineFile, fetch, now: () => clock.now });
  const ask = (path: string, method = "GET") => protocol.handle(PROMPT_LIBRARY_PREFIX + path, method);
  return {
    clock,
    ask,
    read: async (path: string) => JSON.parse(await (await ask(path)).text()),
    // Answers are used up in the order given, and then the server's own file is served again. The
    // tests of retries and of two faults in one shard depend on this.
    script: (file: string, ...answers: Answer[]) => server.script(`GET /prompt-library/v1/${file}`, ...answers),
    // The last part of each path, so a request for `details/s0.json` shows up as `s0.json`.
    fetched: () => server.asked.map(({ url }) => url.pathname.split("/").at(-1)),
  };
}

test("the public library is loaded once, through a busy server, and a prompt on demand", async () => {
  const { read, script, fetched } = await start();
  // 503 counts as a passing fault, so the load waits half a second and asks for the manifest
  // again.
  script("manifest.json", { status: 503 });
  // Both reads start before the load has ended and must share it. Two separate loads would add
  // manifest requests to the list below.
  const [index] = await Promise.all([read("library.json"), read("library.json")]);
  const offline = await read("baseline.json");
  expect(index).toMatchObject({ librarySource: "remote", caseCount: offline.cases.length });
  expect(offline).toMatchObject({ librarySource: "baseline", librarySourceReason: "baseline" });
  const { slug, promptShard } = index.cases.at(-1);
  // The second round must be answered from the protocol's cache of shards, which is why the shard
  // is listed once below.
  for (const _ of [1, 2])
    expect((await read(`details/${promptShard}.json`)).prompts[slug]).toBe(offline.cases.at(-1).promptFull);
  await read("library.json");
  // Chunks are left out because four workers fetch them at once, in no fixed order. The two
  // manifests are the refused try and its retry.
  expect(fetched().filter((file) => !file?.startsWith("chunk"))).toEqual([
    "manifest.json",
    "manifest.json",
    `${promptShard}.json`,
  ]);
});

/**
 * Valid but for `chunks`, which each caller supplies. With a `caseCount` of 1, a chunk of count 2
 * fails on the sum, while `../secret.json` with count 1 can fail only on its name.
 */
const manifest = (change: object) => json({ schemaVersion: 1, version: "v", caseCount: 1, metadata: {}, ...change });

// Each row gives the expected reason, the file to spoil and its answer. 403 is not worth a retry,
// so it fails at once. The last row's chunk has a version other than the manifest's.
test.each<[string, string, Answer]>([
  ["manifest-http", "manifest.json", { status: 403 }],
  ["invalid-payload", "manifest.json", { status: 200, body: "<html>" }],
  ["invalid-payload", "manifest.json", manifest({ chunks: [{ file: "chunk-0.json", count: 2 }] })],
  ["invalid-payload", "manifest.json", manifest({ chunks: [{ file: "../secret.json", count: 1 }] })],
  ["invalid-payload", "chunk-1.json", json({ version: "other", cases: Array(6).fill({}) })],
])("the offline library is shown for the reason %s", async (reason, file, answer) => {
  const { read, script } = await start();
  script(file, answer);
  expect(await read("library.json")).toMatchObject({ librarySource: "baseline", librarySourceReason: reason });
});

test("after a failure the network rests for a minute, and then only the missing chunk is fetched", async () => {
  const { clock, read, script, fetched } = await start();
  // The retry's delay lets the other chunks arrive first.
  script("chunk-1.json", { status: 503 }, { status: 503 }, { status: 503 });
  // Three refusals use up the first try and both retries. The clock still stands at 0, so that is
  // the recorded time of the failure.
  expect((await read("library.json")).librarySourceReason).toBe("chunk-http");
  const before = fetched().length;
  // Exactly 60,000 ms after the failure still belongs to the rest, and one millisecond more ends
  // it.
  clock.now = 60_000;
  expect((await read("library.json")).librarySourceReason).toBe("chunk-http");
  clock.now++;
  expect((await read("library.json")).librarySource).toBe("remote");
  // The manifest is not cached and is asked for again. The other chunks come from the cache, since
  // the version is the same.
  expect(fetched().slice(before)).toEqual(["manifest.json", "chunk-1.json"]);
});

test("paths are judged before methods, and each fault of a shard has its status", async () => {
  const { ask, script } = await start();
  // An array is valid JSON but not an object, which gives 502. The cut-off body does not parse,
  // which gives 503. Neither is cached, so the second request reaches the server.
  script("details/s0.json", json([1]), { status: 200, body: "{" });
  const statuses = [];
  // `x.json` with POST gives 404 and not 405, because the path is judged first. The escaped slash
  // stays escaped in the parsed path, and a shard's name may not contain a percent sign.
  for (const [path, method] of [
    ["x.json", "POST"],
    ["library.json", "POST"],
    ["details/a%2Fb.json"],
    ["details/gone.json"],
    ["details/s0.json"],
    ["details/s0.json"],
  ]) {
    // One at a time, since the two requests for `s0.json` must meet their answers in order.
    statuses.push((await ask(path!, method)).status);
  }
  expect(statuses).toEqual([404, 405, 404, 404, 502, 503]);
});

test("a shard whose body stalls ends at the time limit", async () => {
  const { ask, script, fetched } = await start();
  const limit = new AbortController();
  // The time limit becomes a signal that the test can end itself, instead of waiting ten seconds.
  const timeout = vi.spyOn(AbortSignal, "timeout").mockReturnValue(limit.signal);
  onTestFinished(() => timeout.mockRestore());
  // The second piece waits for a promise that never settles, so only the signal can end the
  // reading of the body.
  script("details/s0.json", { status: 200, body: ["{", "}"], heldMidway: { piece: 1, until: new Promise(() => {}) } });
  const answer = ask("details/s0.json");
  // The request must have reached the server before the abort, or the test would not cover a
  // request under way.
  await eventually(() => expect(fetched()).toHaveLength(1));
  limit.abort();
  expect((await answer).status).toBe(503);
});

test("a lost preview is replaced only by a plain HTTPS one of the same case", async () => {
  // A case with both addresses empty, which is what counts as lost here.
  const lost = (slug: string) => ({ slug, sourceUrl: "s", mediaType: "image", mediaUrl: "", posterUrl: "" });
  const found = { mediaUrl: "https://a.example/1.png", posterUrl: null };
  const cases = [
    { ...lost("a"), ...found },
    { ...lost("b"), mediaUrl: "http://a.example/1.png" },
    { ...lost("c"), ...found, sourceUrl: "t" },
  ];
  // `b` is offered an address without TLS, and `c` one whose `sourceUrl` differs, so both come
  // back as they were.
  expect(await recoverRemotePreviews(["a", "b", "c"].map(lost), async () => ({ cases }))).toEqual([
    cases[0],
    lost("b"),
    lost("c"),
  ]);
});

test("every case and character has its picture, and nothing else is served", async () => {
  const cases: PromptLibraryCase[] = JSON.parse(await readBaselineFile()).cases;
  const statusOf = async (address: string) => (await serveLibraryMedia(new Request(address))).status;
  const thumbnails = PROMPT_CORVANTA_CHARACTERS.map(({ id }) => promptCorvantaCharacterThumbnailUrl(id));
  for (const address of [
    ...cases.flatMap(({ mediaUrl, posterUrl }) => [mediaUrl, posterUrl ?? mediaUrl]),
    ...thumbnails,
  ]) {
    // The address is passed as the message, so that a failure names the picture.
    expect(await statusOf(address), address).toBe(200);
  }
  // `%2F` is not a separator to the URL parser, so the dots survive into the path and the handler
  // itself has to refuse them.
  expect(await statusOf(`${LIBRARY_MEDIA_PREFIX}cases/..%2F..%2Fgateway.json`)).toBe(404);
});
