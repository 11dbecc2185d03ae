/*
 * Checks the summaries of media tasks and the account sync against a site that is started for each
 * test that needs one. Most tests script what the site answers on a route, call the sync, and then
 * compare the outcome with the requests that the site has recorded. Clock, key and tasks live in
 * one `world` object that the clients read through callbacks, so a test changes them by
 * assignment. Answers that aren't scripted come from the site itself, which keeps favourites and
 * summaries between calls.
 */
import { expect, onTestFinished, test } from "vitest";
import { type Answer, json } from "../../../../dev/gateway/answer.ts";
import { startStandInSite } from "../../../../dev/media-site/stand-in-site.ts";
import { asStandIns } from "../../../../dev/practice/loopback-server.fixture.ts";
import { gatewayBilling, openBilling } from "../../../../shared/account/media-billing.ts";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import type { PromptCorvantaMediaCatalog, PromptCorvantaMediaTask } from "../../../../shared/media/generation.ts";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { serviceFetch } from "../service-fetch.ts";
import { createVidoraAccountSync } from "./account-sync.ts";
import { parseRemoteJob, parseRemoteSummary } from "./remote-rows.ts";
import { toVidoraTaskSummary } from "./task-summary.ts";

const LOGIN = "POST /api/auth/login";
const UPLOAD = "POST /api/client-task-summaries";
const HISTORY = "GET /api/client-task-summaries";

/**
 * A valid task that is waiting to be generated. `change` is spread last, so it wins over the
 * defaults, and an explicit undefined removes one.
 */
const task = (change: object = {}): PromptCorvantaMediaTask => ({
  ...{ siteId: "production", logicalTaskId: "cat", sessionId: "s", kind: "image", model: "gpt-image-2-c" },
  ...{ createdAt: 1, updatedAt: 2, submission: "submitted", generation: "pending", delivery: "pending" },
  ...{ ...gatewayBilling, support: {}, billing: openBilling("pending"), ...change },
});

async function start() {
  const site = await startStandInSite(createTestFolder());
  const fetch = serviceFetch("mediaSite", asStandIns(site));
  const world = {
    now: 0,
    tasks: [] as PromptCorvantaMediaTask[],
    credential: { apiKey: "sk-first-key", siteId: "production" },
  };
  // Each client has its own login and state but shares the site and the world, like two programs
  // with the same key.
  function openClient() {
    const client = createVidoraAccountSync({
      fetch,
      readCredential: async () => world.credential,
      readTasks: async () => world.tasks,
      // This id differs from the "7" that the site reports. It does no harm until a test asks for
      // the catalog.
      readCatalog: async () => ({ account: { id: "another" } }) as PromptCorvantaMediaCatalog,
      now: () => world.now,
    });
    onTestFinished(client.dispose);
    return client;
  }
  const sent = (route: string) => site.asked.filter(({ method, url }) => `${method} ${url.pathname}` === route);
  return { site, world, sent, openClient, sync: openClient() };
}

test.each<[object, object | null]>([
  [{ generation: "failed", delivery: "delivered" }, { status: "succeeded" }],
  [{ submission: "unknown" }, { status: "unknown" }],
  [{ generation: "succeeded" }, { status: "saving" }],
  [{ logicalTaskId: "sk-abcdefghijkl" }, { taskId: expect.stringMatching(/^task-[0-9a-f]+$/) }],
  [
    { generation: "failed", failure: { code: "velmora_model_unavailable", phase: "render", httpStatus: 503 } },
    { failure: { phase: "unknown", httpStatus: 503 } },
  ],
  [{ kind: "video" }, null],
  [{ updatedAt: 0 }, null],
])("a task with %j is summarised as %j", (change, summary) => {
  // Wrapped in an object because `toMatchObject` doesn't accept a bare null.
  expect({ summary: toVidoraTaskSummary(task(change)) }).toMatchObject({ summary });
});

test("what isn't valid or named stays out of a summary, in both directions", () => {
  // The negative amount and the unnamed `note` should go without taking the rest of `billing`
  // along.
  const billing = { ...openBilling("pending"), estimatedAmount: -1, note: "x" };
  const summary = toVidoraTaskSummary(task({ billing, prompt: "private", generation: "failed", errorCode: "other" }))!;
  expect(JSON.stringify(summary)).not.toMatch(/estimated|note|private|failure|support/);
  expect(toVidoraTaskSummary(task({ billing: { ...billing, currency: "EUR" } }))).not.toHaveProperty("billing");
  // The first id begins like a token and is dropped. The second is long, but 200 characters are
  // within the 256 that are allowed.
  const support = { velmoraTaskId: "Bearer1", providerTaskId: "p".repeat(200) };
  // "unknown" is read as "pending" for the summary, but the row has to come back with the delivery
  // status that the site sent.
  const row = { ...summary, deliveryStatus: "unknown", support, usage: { imageCount: 1, requests: -1 }, html: "<b>" };
  expect(parseRemoteSummary(row)).toEqual({
    ...summary,
    deliveryStatus: "unknown",
    support: { providerTaskId: support.providerTaskId },
    usage: { imageCount: 1 },
  });
  const job = { id: "j", kind: "video", status: "running", createdAt: 1, updatedAt: 1, input: { model: "sk-key" } };
  expect(parseRemoteJob(job)).toMatchObject({ taskId: "j", siteId: "production", model: null });
});

test("two clients of one account share a long list of favourites, and the slower one hears of the conflict", async () => {
  const { sync, openClient } = await start();
  const other = openClient();
  // As JSON the list takes about 43,000 bytes: more than the 16 KiB a request may normally have,
  // less than the 64 KiB for favourites.
  const slugs = Array.from({ length: 1000 }, (_, index) => `a-rather-long-name-of-a-library-case-${index}`);
  await sync.setVidoraAccountFavorites({ slugs, expectedRevision: 0 });
  // The first write has raised the revision to 1, so a change based on 0 is refused and must not
  // empty the list.
  expect(await other.setVidoraAccountFavorites({ slugs: [], expectedRevision: 0 })).toEqual({
    ok: false,
    code: "conflict",
  });
  expect(await other.getVidoraAccountFavorites()).toEqual({
    ok: true,
    accountId: "7",
    siteId: "production",
    slugs,
    revision: 1,
  });
});

test("each change of a task is uploaded once, a batch a minute; a refused one counts as done", async () => {
  const { site, sync, world, sent } = await start();
  // Moves the clock, runs one sync and returns the ids of the tasks uploaded in it, in order and
  // with repeats.
  const pass = async (seconds: number) => {
    world.now += seconds * 1000;
    const before = sent(UPLOAD).length;
    await sync.syncNow();
    return sent(UPLOAD)
      .slice(before)
      .map(({ body }) => JSON.parse(body).taskId)
      .join("");
  };
  world.tasks = [..."abc"].map((logicalTaskId) => task({ logicalTaskId }));
  // Neither of these two may show up below: one has no `updatedAt`, the other belongs to another
  // site.
  world.tasks.push(task({ updatedAt: undefined }), task({ siteId: "test" }));
  site.script(LOGIN, { status: 400 });
  // The login fails in the first pass. In the second, "a" gets the 409 and is done, while "b" gets
  // the 500, which ends the batch before "c". 59 seconds later nothing is sent; one more second
  // makes the minute full, and "b" and "c" follow.
  site.script(UPLOAD, { status: 409 }, { status: 500 });
  expect([await pass(0), await pass(60), await pass(59), await pass(1), await pass(60)]).toEqual([
    "",
    "ab",
    "",
    "bc",
    "",
  ]);
  world.tasks = [task({ logicalTaskId: "b", updatedAt: 3 })];
  site.script(UPLOAD, { status: 401 });
  // The id appears twice since the 401 leads to a fresh login and the same upload is sent again.
  expect(await pass(0)).toBe("bb");
  expect(await sync.getVidoraSharedMediaHistory({ limit: 1 })).toMatchObject({
    summaries: [{ taskId: "b", sequence: 3 }],
    nextCursor: "1",
  });
});

const row = toVidoraTaskSummary(task())!;
const page = (...summaries: object[]) => json({ summaries, nextCursor: null });
const login = (user: object, cookie = "vidora_session=t") => ({
  ...json({ user, csrfToken: "c" }),
  headers: { "set-cookie": cookie },
});

// Each row holds the expected code, the route, and the answers for it in order. The cookie is one
// character too long. The 401 is given twice because the first only causes a new login; a 403
// isn't tried again. The page without `nextCursor`, the one over 512 KiB and the one with a wrong
// kind fail as a whole.
test.each<[string, string, ...Answer[]]>([
  ["unavailable", LOGIN, login({ accountId: "7" }, `vidora_session=${"t".repeat(129)}`)],
  ["unavailable", LOGIN, { status: 307, headers: { location: "/elsewhere" } }],
  ["identity_mismatch", LOGIN, login({ accountId: "7", siteId: "test" })],
  ["identity_unavailable", LOGIN, login({})],
  ["unauthorized", HISTORY, { status: 401 }, { status: 401 }],
  ["forbidden", HISTORY, { status: 403 }],
  ["unavailable", HISTORY, json({ summaries: [] })],
  ["unavailable", HISTORY, page({ ...row, note: "x".repeat(512 * 1024) })],
  ["unavailable", HISTORY, page(row, { ...row, kind: "video" })],
  ["identity_mismatch", HISTORY, page({ ...row, siteId: "test" })],
])("a read fails as %s after %s", async (code, route, ...answers) => {
  const { site, sync, sent } = await start();
  site.script(route, ...answers);
  expect(await sync.getVidoraSharedMediaHistory()).toEqual({ ok: false, code });
  // The redirect of the login must not have been followed, since its body holds the key.
  expect(sent("POST /elsewhere")).toEqual([]);
});

test("a bad request is not sent, a newer client's model hides only its row, and a foreign account is signed out", async () => {
  const { site, sync, sent } = await start();
  for (const input of [{ limit: 0 }, { limit: 101 }, { cursor: "a/b" }, { more: 1 }]) {
    expect(await sync.getVidoraSharedMediaJobs(input)).toEqual({ ok: false, code: "invalid_request" });
  }
  // Not even a login was sent.
  expect(site.asked).toEqual([]);
  site.script(HISTORY, page({ ...row, model: "next-year" }, row));
  expect(await sync.getVidoraSharedMediaHistory()).toMatchObject({ summaries: [row] });
  // The catalog names the account "another", while the session belongs to "7". From here on the
  // two disagree, so the next read fails and the session is revoked.
  await sync.getMediaCatalog();
  expect(await sync.getVidoraSharedMediaJobs()).toEqual({ ok: false, code: "identity_mismatch" });
  await eventually(() => expect(sent("DELETE /api/auth/session")).toHaveLength(1));
});

test("a change of the key ends a read in flight, signs its session out, and shows nothing of the old account", async () => {
  const { site, sync, world, sent } = await start();
  const changed = { ok: false, code: "account_changed" };
  await sync.setVidoraAccountFavorites({ slugs: ["cat"], expectedRevision: 0 });
  // The answer is held for good, so the read can only end by being aborted.
  site.script(HISTORY, { ...page(row), heldUntil: new Promise(() => {}) });
  const reading = sync.getVidoraSharedMediaHistory();
  // Waits until the request has reached the site; otherwise the change could come before it and
  // nothing would be in flight.
  await eventually(() => expect(sent(HISTORY)).toHaveLength(1));
  await sync.changeAccount(async () => {
    world.credential = { apiKey: "sk-second-key", siteId: "production" };
    // A read that begins while the change is still running is refused too, even though the new key
    // is already in place.
    expect(await sync.getVidoraAccountFavorites()).toEqual(changed);
  });
  expect(await reading).toEqual(changed);
  // The cookies are compared to show that the session signed out is the one that the aborted read
  // had used.
  await eventually(() =>
    expect(sent("DELETE /api/auth/session")[0]?.headers.cookie).toBe(sent(HISTORY)[0]?.headers.cookie),
  );
  // The second key reaches another account, so the "cat" saved under the first must not appear.
  expect(await sync.getVidoraAccountFavorites()).toMatchObject({ slugs: [] });
});
