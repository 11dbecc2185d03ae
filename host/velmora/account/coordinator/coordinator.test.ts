/*
 * Runs the coordinator against a local gateway, with real stores in a temporary folder and real
 * clients; the provider settings are a mock that records what they were given. A test scripts the
 * gateway's next answers, calls the coordinator, then compares its answer with the files and the
 * last projection. Starting a second coordinator over the same parts acts as a restart: the files
 * remain, the memory is empty. Several tests hold answers back to fix the order in which
 * overlapping operations finish.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { type Delivery, json, refusal } from "../../../../dev/gateway/answer.ts";
import { practiceKey, type StandInGateway, startStandInGateway } from "../../../../dev/gateway/stand-in-gateway.ts";
import { useGatewayOrigin } from "../../../../shared/account/sites.ts";
import type { VelmoraUsageSnapshot } from "../../../../shared/account/usage.ts";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { createVelmoraAccessClient } from "../../access/access-client.ts";
import { createVelmoraAccountStore } from "../../stores/account-store.ts";
import { createVelmoraCredentialStore } from "../../stores/credential-store.ts";
import { createTestStorage } from "../../test-storage.fixture.ts";
import { createVelmoraUsageClient } from "../../usage/usage-client.ts";
import { unavailableUsage } from "../account-records.ts";
import type { CoordinatorDependencies } from "./account-connection.ts";
import { createVelmoraAccountCoordinator } from "./coordinator.ts";

const request = { apiKey: practiceKey, siteId: "production" } as const;
const otherKey = { apiKey: "sk-corvanta-another-key", siteId: "production" } as const;

let gateway: StandInGateway;
let folder: string;
let parts: CoordinatorDependencies;
const credentialFile = () => join(folder, "credential.json");

beforeEach(async () => {
  // Gateway, folder and mock are new for each test, so neither scripted answers nor files reach
  // the next one.
  gateway = await startStandInGateway();
  onTestFinished(() => gateway.close());
  useGatewayOrigin(gateway.origin);
  folder = createTestFolder();
  parts = {
    store: createVelmoraAccountStore(join(folder, "account.json")),
    credentials: createVelmoraCredentialStore(credentialFile(), { secureStorage: createTestStorage() }),
    projectProvider: vi.fn(async () => {}),
    inspectAccess: createVelmoraAccessClient({ timeoutMs: 3_000 }),
    // Not asked as long as `inspectAccess` is given.
    fetchModels: async () => null,
    fetchUsage: createVelmoraUsageClient(),
    initializeWorkspace: async () => "the workspace",
  };
});

/** The gateway takes the next key, whatever it is. */
function acceptNextKey(delivery: Delivery = {}): void {
  const models = { object: "list", data: [{ id: "b", supported_endpoint_types: ["chat"] }] };
  // The delivery, a delay or a hold, applies to the model list only; the answer about the token
  // comes at once. Scripted answers are used up in order, so calling this twice covers two keys.
  gateway.scriptAnswers("/v1/models", { ...json(models), ...delivery });
  gateway.scriptAnswers("/api/usage/token/", json({}));
}

const timesAsked = (path: string) => gateway.asked.filter((asked) => asked.path === path).length;

/**
 * Replaces single parts for one test while the stores stay the same.
 */
const start = (change: Partial<CoordinatorDependencies> = {}) =>
  createVelmoraAccountCoordinator({ ...parts, ...change });
/**
 * Null means that the account was withdrawn, undefined that nothing was projected yet.
 */
const lastProjection = () => vi.mocked(parts.projectProvider).mock.lastCall?.[0];

test("a key that can't be read any more asks for one, and a new one takes its place", async () => {
  await start().connect(request);
  // The copy beside the file is broken as well, so that no readable key is left.
  for (const file of [credentialFile(), `${credentialFile()}.previous`]) writeFileSync(file, "{");
  // A new coordinator has nothing in memory and must go to the broken files.
  const coordinator = start();
  expect(await coordinator.bootstrap()).toMatchObject({
    status: "reauth_required",
    error: { code: "credential_corrupt" },
  });
  expect(lastProjection()).toBeNull();
  // This works because a key that can't be read counts as no previous key.
  expect(await coordinator.connect(request)).toMatchObject({ account: { status: "connected" } });
  // After another restart the new key and state match, but the gateway wasn't asked, hence
  // "offline_cached" and not "connected".
  expect(await start().bootstrap()).toMatchObject({ status: "offline_cached", error: null });
});

// Three ways in which an inspection fails. The delay of 60 seconds is far beyond the client's
// limit of 3 seconds, so the client gives up first.
test.each([
  ["refuses the key", refusal(401, "invalid_api_key", ""), "invalid_api_key"],
  ["is too slow", { ...json({}), delayMs: 60_000 }, "network_unavailable"],
  ["has nothing for it", json({ object: "list", data: [] }), "no_usable_models"],
])("when the gateway %s, the account stays as it was", async (_, answer, code) => {
  const coordinator = start();
  await coordinator.connect(request);
  gateway.scriptAnswers("/v1/models", answer);
  // The inspection fails before the write queue is entered, so there is nothing to undo.
  await expect(coordinator.connect(otherKey)).rejects.toMatchObject({ code });
  // Answered from memory, which still holds the first connection; a restored account would say
  // "offline_cached".
  expect(await coordinator.bootstrap()).toMatchObject({ status: "connected" });
  expect(await parts.credentials.read()).toMatchObject({ apiKey: practiceKey });
});

test("of two connections at once the later one counts", async () => {
  // The first answer takes 100 ms, which leaves time for the second connection to start and
  // supersede the first.
  acceptNextKey({ delayMs: 100 });
  acceptNextKey();
  const coordinator = start();
  const first = coordinator.connect(otherKey);
  // Waits until the first connection has taken the delayed answer; otherwise the second might get
  // it.
  await eventually(() => expect(timesAsked("/v1/models")).toBe(1));
  const second = coordinator.connect(request);
  // A key that can't be one is refused at once and takes nobody's turn.
  const refused = coordinator.connect({ ...request, apiKey: "no key" });
  await expect(refused).rejects.toMatchObject({ code: "invalid_api_key" });
  // The gateway did accept this key. It is the check after the inspection that rejects the
  // attempt.
  await expect(first).rejects.toThrow("Velmora connection attempt was superseded.");
  expect(await second).toMatchObject({ account: { status: "connected" }, workspace: "the workspace" });
  // The first connection's key must not have reached the file, whichever answer came first.
  expect(await parts.credentials.read()).toMatchObject({ apiKey: practiceKey });
});

test("a disconnection wins over whatever is under way", async () => {
  const coordinator = start();
  await coordinator.connect(request);
  // One promise holds all three answers, so nothing under way can finish before the disconnection
  // is asked for.
  const { promise: heldUntil, resolve: release } = Promise.withResolvers<void>();
  acceptNextKey({ heldUntil });
  acceptNextKey({ heldUntil });
  gateway.scriptAnswers("/api/status", { ...json({}), heldUntil });
  const underWay = [coordinator.connect(request), coordinator.refreshModels(), coordinator.refreshUsage()];
  // Three requests for models are the initial connection, the second connection and the refresh.
  // Only the usage asks for the status.
  await eventually(() => expect([timesAsked("/v1/models"), timesAsked("/api/status")]).toEqual([3, 1]));
  // Attached before the answers are released, so the expected rejections don't go unhandled.
  const outcomes = Promise.allSettled(underWay);
  // The generation is raised during this call, before any held answer arrives.
  const disconnected = coordinator.disconnect();
  release();
  expect(await disconnected).toMatchObject({ status: "unconfigured", modelCount: 0 });
  const [connection, refresh, usage] = await outcomes;
  expect(connection).toMatchObject({ reason: { message: "Velmora connection attempt was superseded." } });
  expect(refresh).toMatchObject({ reason: { message: "Velmora account operation was superseded." } });
  // Reading the usage doesn't fail when superseded; it answers with the emptied usage.
  expect(usage).toMatchObject({ value: { source: "none" } });
  // Nothing that finished late may have written the key or the state again.
  expect(await Promise.all([parts.credentials.read(), parts.store.read()])).toEqual([null, null]);
  expect(lastProjection()).toBeNull();
});

test("an earlier reading of the usage that answers late leaves the newer one", async () => {
  const answers = [Promise.withResolvers<VelmoraUsageSnapshot>(), Promise.withResolvers<VelmoraUsageSnapshot>()];
  const fetchUsage = vi.fn(async () => unavailableUsage());
  // Each call gets its own open promise, in order, so the test decides which reading finishes
  // first.
  for (const { promise } of answers) fetchUsage.mockReturnValueOnce(promise);
  const coordinator = start({ fetchUsage });
  await coordinator.connect(request);
  const earlier = coordinator.refreshUsage();
  // Waiting for each call makes certain that the earlier reading holds the first promise and the
  // later one the second.
  await eventually(() => expect(fetchUsage).toHaveBeenCalledTimes(1));
  const later = coordinator.refreshUsage();
  await eventually(() => expect(fetchUsage).toHaveBeenCalledTimes(2));
  answers[1]!.resolve(unavailableUsage("newer"));
  expect(await later).toMatchObject({ message: "newer" });
  answers[0]!.resolve(unavailableUsage("older"));
  // The late reading returns the usage that was kept, not its own answer.
  expect(await earlier).toMatchObject({ message: "newer" });
  expect(coordinator.usage()).toMatchObject({ message: "newer" });
});

test("a connection that can't be finished is undone as a whole", async () => {
  const coordinator = start();
  await coordinator.connect(request);
  const stored = await parts.store.read();
  // Set after the first connection, so it hits the second one's projection. The mock works again
  // for the projection that restores the old settings.
  vi.mocked(parts.projectProvider).mockRejectedValueOnce(new Error("The disk is full."));
  acceptNextKey();
  await expect(coordinator.connect(otherKey)).rejects.toMatchObject({ code: "persistence_failed" });
  // The new state was already in the file when the projection failed, so equality shows that it
  // was written back.
  expect(await parts.store.read()).toEqual(stored);
  expect(await parts.credentials.read()).toMatchObject({ apiKey: practiceKey });
  expect(lastProjection()).toMatchObject({ apiKey: practiceKey });
  expect(await coordinator.bootstrap()).toMatchObject({ status: "connected" });
});

test("a choice of models that the provider settings don't take is taken back", async () => {
  const coordinator = start();
  await coordinator.connect(request);
  const stored = await parts.store.read();
  // Rejects once only: the choice fails, and putting back the earlier state succeeds.
  vi.mocked(parts.projectProvider).mockRejectedValueOnce(new Error("The disk is full."));
  const choice = coordinator.setDefaultPreference({ modelId: "claude-sonnet-4-5", reasoningEffort: null });
  await expect(choice).rejects.toMatchObject({ code: "persistence_failed" });
  expect(await parts.store.read()).toEqual(stored);
  // The last projection is the one that put things back, with the default from the connection.
  expect(lastProjection()).toMatchObject({ modelId: "gpt-6.1-sol" });
});

test("a refused refresh takes the provider away until the key is good again", async () => {
  const coordinator = start();
  await coordinator.connect(request);
  // Used in order: the first refresh meets a busy gateway, the second a refused key.
  gateway.scriptAnswers("/v1/models", refusal(503, "busy", ""), refusal(401, "invalid_api_key", ""));
  await expect(coordinator.refreshModels()).rejects.toMatchObject({ code: "service_unavailable" });
  // A busy gateway says nothing about the key, so the account stays usable from its cached
  // catalogue and the provider stays in place.
  expect(await coordinator.bootstrap()).toMatchObject({ status: "offline_cached" });
  expect(lastProjection()).not.toBeNull();
  await expect(coordinator.refreshModels()).rejects.toMatchObject({ code: "invalid_api_key" });

  // Reads the refusal back from the file, which shows that it was stored and not just remembered.
  const next = start();
  expect(await next.bootstrap()).toMatchObject({ status: "reauth_required", error: { code: "invalid_api_key" } });
  expect(lastProjection()).toBeNull();
  // No scripted answer is left, so the gateway accepts the practice key again, and the refresh
  // alone restores the connection.
  await next.refreshModels();
  expect(await next.bootstrap()).toMatchObject({ status: "connected", error: null });
  expect(lastProjection()).not.toBeNull();
});

test("another key keeps the chosen default, a new connection starts with the catalogue's", async () => {
  const coordinator = start();
  await coordinator.connect(request);
  const chosen = { modelId: "claude-sonnet-4-5", reasoningEffort: null };
  expect(await coordinator.setDefaultPreference(chosen)).toEqual(chosen);
  // Spaces and capitals are normalized to the catalogue's id. The selection now holds nothing but
  // the default.
  expect(await coordinator.setModelSelection([" Claude-Sonnet-4-5 "])).toEqual(["claude-sonnet-4-5"]);
  // Refused because the list leaves out the current default.
  await expect(coordinator.setModelSelection(["corvanta-practice"])).rejects.toThrow(
    "default Velmora model must remain",
  );
  // Refused because this model is not in the selection, which holds a single id by now.
  await expect(
    coordinator.setDefaultPreference({ modelId: "corvanta-practice", reasoningEffort: null }),
  ).rejects.toThrow("default model preference is not available");
  // Even the same key counts as a replacement: default and selection survive, and no workspace is
  // prepared.
  expect(await coordinator.replaceCredential(request)).toMatchObject({
    defaults: chosen,
    selectedModelIds: [chosen.modelId],
    workspace: null,
  });
  // Connecting from scratch drops the chosen default, although the key is still the same.
  expect(await coordinator.connect(request)).toMatchObject({ defaults: { modelId: "gpt-6.1-sol" } });
});

test("a connection stands without its workspace, and says so", async () => {
  const coordinator = start({ initializeWorkspace: () => Promise.reject(new Error("No such folder.")) });
  const account = { status: "connected", error: { code: "workspace_setup_required" } };
  expect(await coordinator.connect(request)).toMatchObject({ account, workspace: null });
  expect(await coordinator.bootstrap()).toMatchObject(account);
  // The missing workspace is told from memory only; the file was written before the folder was
  // tried.
  expect((await parts.store.read())?.account.error).toBeNull();
});

test("an account that stored no selection of its own gets one at the next start", async () => {
  await start().connect(request);
  const stored = (await parts.store.read())!;
  // An empty list stands for an account without a selection of its own.
  await parts.store.write({ ...stored, selectedModelIds: [] });
  await start().bootstrap();
  // Comparing the whole record shows that only the selection was filled in and that the status for
  // this run was not stored.
  expect(await parts.store.read()).toEqual(stored);
});

test("a refresh whose key the gateway refuses takes the account out of the provider settings", async () => {
  const coordinator = start();
  await coordinator.connect(request);
  // The refused key is the one in use, so the settings must not go on offering it.
  gateway.scriptAnswers("/v1/models", refusal(401, "invalid_api_key", "Invalid key"));
  await expect(coordinator.refreshModels()).rejects.toThrow();
  expect(lastProjection()).toBeNull();
});

test.each(["accepts", "refuses"])(
  "a refresh that read the old key changes nothing of the new account when the gateway %s it",
  async (outcome) => {
    const inspect = parts.inspectAccess!;
    // Three signals order the test: the answer for the new key, the answer for the old key, and
    // the moment at which the refresh has asked.
    const [newKeyAnswered, oldKeyAnswered, refreshAsked] = [1, 2, 3].map(() => Promise.withResolvers<void>());
    await start().connect(request);
    // A real answer is fetched beforehand, so that the replaced function can hand it out whenever
    // the test wants.
    const access = await inspect(practiceKey, "production");
    const coordinator = start({
      async inspectAccess(apiKey, siteId) {
        if (apiKey !== practiceKey) return newKeyAnswered!.promise.then(() => access);
        refreshAsked!.resolve();
        await oldKeyAnswered!.promise;
        // The refusal comes from the gateway itself through a key it doesn't know, so the error
        // has its real form.
        return outcome === "accepts" ? access : inspect("sk-corvanta-refused-key", siteId);
      },
    });
    // The replacement raises the generation before the refresh is called, so the counter alone
    // doesn't tell the refresh that its key was replaced.
    const replacing = coordinator.replaceCredential(otherKey);
    const refreshing = coordinator.refreshModels();
    // From here on the refresh has read the old key, and only then may the new one be written.
    await refreshAsked!.promise;
    newKeyAnswered!.resolve();
    await replacing;
    const replaced = await parts.store.read();
    oldKeyAnswered!.resolve();
    // Both outcomes must fail: an accepted old key must not overwrite the new state, and a refused
    // one must not mark the new account as needing a key.
    await expect(refreshing).rejects.toThrow();
    expect(await parts.store.read()).toEqual(replaced);
  },
);
