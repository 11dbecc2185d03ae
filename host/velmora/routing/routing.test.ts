import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { languageModels, mediaModel } from "../../../dev/gateway/account-book.ts";
import { practiceKey, type StandInGateway, startStandInGateway } from "../../../dev/gateway/stand-in-gateway.ts";
import { VELMORA_MEDIA_MODELS } from "../../../shared/account/media-models.ts";
import { useGatewayOrigin } from "../../../shared/account/sites.ts";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { isFrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { addSession, startAccountHost } from "../account-host.fixture.ts";
import { allText } from "../test-storage.fixture.ts";

const request = { apiKey: practiceKey, siteId: "production" } as const;

let gateway: StandInGateway;
let folder: string;
let host: CorvantaBackendHost;

/**
 * The closing callback reads the gateway variable only when the test ends. A test that opens a
 * second gateway must therefore close the first one itself, and close is then called twice on the
 * second.
 */
async function openGateway(models = languageModels): Promise<void> {
  gateway = await startStandInGateway({ models });
  onTestFinished(() => gateway.close());
  useGatewayOrigin(gateway.origin);
}

beforeEach(async () => {
  // The gateway comes first, so that its origin is in place before the host starts.
  await openGateway();
  folder = createTestFolder();
  host = startAccountHost(folder);
});

/** Adds a provider of the user's own and lets it answer prompts. */
function bindOwnProvider(): void {
  const settings = host.providerService.getSettings();
  const own = {
    id: "own",
    kind: "anthropic",
    name: "Own",
    baseUrl: "https://own.test",
    apiKey: "k",
    model: "own-model",
  };
  // Only the reasoning binding moves; activeProviderId stays as it was. The binding names no
  // model, so the route takes the provider's own, "own-model".
  host.updateProviderSettings({
    ...settings,
    providers: [...settings.providers, { ...own, enabled: true, contextWindow: 9_000 }],
    modelBindings: { ...settings.modelBindings, reasoning: { providerId: "own", model: "" } },
  });
}

test("a key connects, and shows nowhere but sealed", async () => {
  // The spies must be in place before the key is handed over, or an early log line would escape
  // the check at the end.
  const logged = [vi.spyOn(console, "log"), vi.spyOn(console, "warn"), vi.spyOn(console, "error")];
  const draft = addSession(host, "draft");
  host.activeSessionId = draft.id;
  const result = await host.connectAccount(request);
  expect(result).toMatchObject({
    account: { status: "connected", keyHint: "-key", modelCount: 5 },
    defaults: { modelId: "gpt-6.1-sol", reasoningEffort: "medium" },
    workspace: { cancelled: false },
  });
  // The open draft had no preference of its own, so connecting gives it the account's defaults.
  expect(draft.modelPreference).toEqual(result.defaults);
  expect(host.getDiagnosticsSnapshot().provider.routeLabel).toContain("Velmora");
  const usage = await host.getAccountUsage();
  expect(usage).toMatchObject({ status: "available", displayRemainingAmount: 20, hourlyBuckets: { length: 24 } });

  const answers = [result, usage, await host.getAccountBootstrap(), await host.refreshAccountModels()];
  const kept = [host.accountAuth, host.providerSettings, host.providerService.getSettings()];
  const shown = JSON.stringify([answers, kept, logged.map((log) => log.mock.calls)]);
  // Shows that the collected text really describes the account. Without this, the check for the
  // key below would also pass on an empty collection.
  expect(shown).toContain("Velmora API Key ending in -key");
  // The folder's files are searched along with the answers, the host's state and the logs, so a
  // key written in plain text anywhere among them fails the test.
  expect(shown + allText(folder)).not.toContain(practiceKey);
});

test("the next start goes on without the gateway", async () => {
  await host.connectAccount(request);
  // With the gateway gone, the new host can take the five models only from what the first one
  // saved.
  await gateway.close();
  host = startAccountHost(folder);
  expect(await host.getAccountBootstrap()).toMatchObject({
    connection: { status: "offline_cached" },
    catalog: { source: "cache", entries: { length: 5 } },
    selectedModelIds: ["gpt-6.1-sol", "claude-sonnet-4-5", "gemini-3.7-flash", "corvanta-practice"],
    usage: { status: "unavailable" },
  });
  expect(host.resolveFrozenProviderRoute()).toMatchObject({ providerId: "account-velmora", model: "gpt-6.1-sol" });
});

test("a start that finds the account as it was saves nothing", async () => {
  await host.connectAccount(request);
  host.dispose();
  const next = startAccountHost(folder);
  // The spies go on before the bootstrap and the refresh, which both project the account again.
  // projectVelmoraProvider calls persist only if the settings differ from those before, so an
  // equal projection must save nothing.
  const saves = [vi.spyOn(next, "persist"), vi.spyOn(next, "schedulePersist"), vi.spyOn(next, "saved")];
  await next.getAccountBootstrap();
  await next.refreshAccountModels();
  for (const save of saves) expect(save).not.toHaveBeenCalled();
});

test("the provider layer reaches the account's model with the stored key", async () => {
  await host.connectAccount(request);
  const { providerService } = startAccountHost(folder);
  // The route comes from the first host and the provider layer from the second. The projected
  // provider carries an empty apiKey, so the answer depends on the second host finding the stored
  // key through the credentialRef.
  const options = { frozenRoute: host.resolveFrozenProviderRoute(), toolDefinitions: [] };
  const answer = await providerService.completePrompt("Hello", folder, host.developerSettings, undefined, options);
  expect(answer).toMatchObject({ mode: "provider" });
});

test("a session's route has the model, protocol and effort that it chose of the account", async () => {
  await host.connectAccount(request);
  const session = addSession(host, "s");
  // The chosen effort "high" doesn't reach the options for this model: they carry null below.
  session.modelPreference = { modelId: "claude-sonnet-4-5", reasoningEffort: "high" };
  const route = host.resolveFrozenProviderRoute("s");
  expect(isFrozenProviderRoute(route)).toBe(true);
  expect(route).toMatchObject({ model: "claude-sonnet-4-5", requestProtocol: "anthropic" });
  await host.enqueuePrompt({ sessionId: "s", mutationId: "1", prompt: "Hello", attachments: [] });
  // The queued prompt carries the route as it was worked out on entry, so it is compared with the
  // one resolved before.
  expect(host.getSessionInbox("s").snapshot().items).toMatchObject([{ frozenRoute: route }]);
  expect(host.resolveSessionAccountModelOptions("s")).toMatchObject({ reasoningEffort: null });
  // The route speaks the anthropic protocol, so there is no OpenAI wire format to name.
  expect(host.accountOpenAIWire(route)).toBeUndefined();

  // This takes the session's model out of the selection. The next route falls back to the one that
  // is left, and the session's preference is rewritten to match, with effort "medium".
  await host.setAccountModelSelection({ modelIds: ["gpt-6.1-sol"] });
  const next = host.resolveFrozenProviderRoute("s");
  expect(next).toMatchObject({ model: "gpt-6.1-sol", requestProtocol: "openai" });
  expect(host.accountOpenAIWire(next)).toBe("responses");
  expect(session.modelPreference).toEqual({ modelId: "gpt-6.1-sol", reasoningEffort: "medium" });
  // A preference without an effort is completed when the options are resolved: null becomes
  // "medium", in the options and in the session itself.
  session.modelPreference = { modelId: "gpt-6.1-sol", reasoningEffort: null };
  const updatedAt = "2026-01-01T00:00:00.000Z";
  host.upsertRecentSession(session, updatedAt);
  expect(host.resolveSessionAccountModelOptions("s")).toMatchObject({ reasoningEffort: "medium" });
  expect(session.modelPreference).toEqual({ modelId: "gpt-6.1-sol", reasoningEffort: "medium" });
  // Completing the preference must not count as activity, so the session keeps the time that it
  // was given above.
  expect(host.recentSessions.find(({ id }) => id === "s")).toMatchObject({ updatedAt });
});

test("a provider of the user's own keeps its model and protocol", async () => {
  await host.connectAccount(request);
  bindOwnProvider();
  const session = addSession(host, "s");
  expect(host.resolveFrozenProviderRoute("s")).toMatchObject({
    providerId: "own",
    model: "own-model",
    requestProtocol: "anthropic",
    contextWindow: 9_000,
  });
  // Resolving a route to another provider must not write an account model into the session.
  expect(session.modelPreference).toBeUndefined();
  expect(host.resolveSessionAccountModelOptions()).toEqual({});
});

test("a restart, a refresh of the models and a new sign-in leave the user's own model in its place", async () => {
  await host.connectAccount(request);
  bindOwnProvider();
  // bindOwnProvider moves only the reasoning binding, but withAccount looks at activeProviderId to
  // tell whether the user has turned away from the account. Without this line the refresh would
  // bind reasoning to the account again.
  host.updateProviderSettings({ ...host.providerSettings, activeProviderId: "own" });
  await host.refreshAccountModels();
  expect(host.resolveFrozenProviderRoute()).toMatchObject({ providerId: "own" });
  host = startAccountHost(folder);
  await host.getAccountBootstrap();
  expect(host.resolveFrozenProviderRoute()).toMatchObject({ providerId: "own" });
  // Taking the account out keeps "own" active, since it is still among the providers, and
  // connecting again then finds it in use.
  await host.disconnectAccount();
  await host.connectAccount(request);
  expect(host.resolveFrozenProviderRoute()).toMatchObject({ providerId: "own" });
});

test("prompts are refused while there are only media models, unless another provider answers", async () => {
  // The host from beforeEach stays and talks to the new gateway, because openGateway moves the
  // origin.
  await gateway.close();
  await openGateway(VELMORA_MEDIA_MODELS.map(mediaModel));
  expect(await host.connectAccount(request)).toMatchObject({ defaults: null, selectedModelIds: [] });
  addSession(host, "s");
  const prompt = { sessionId: "s", mutationId: "1", prompt: "Hello", attachments: [] };
  await expect(host.enqueuePrompt(prompt)).rejects.toThrow("velmora_llm_unavailable");
  expect(host.resolveFrozenProviderRoute()).toBeNull();
  bindOwnProvider();
  // The call itself is the check: it would throw if prompts were still refused.
  host.assertVelmoraLlmRoute();
  expect(host.resolveFrozenProviderRoute()).toMatchObject({ providerId: "own" });
});

test("a disconnected account leaves the provider settings and ends its media work", async () => {
  await host.connectAccount(request);
  // The signal is taken before the disconnection, which puts a new controller in place. The old
  // signal must carry the reason, while the new one must not be aborted.
  const { signal } = host.velmoraMediaController;
  // The key 0 matches the first element of the list, where withAccount puts the account's
  // provider.
  expect(host.providerSettings).toMatchObject({
    activeProviderId: "account-velmora",
    providers: { 0: { id: "account-velmora", apiKey: "", credentialRef: "velmora-primary" } },
  });
  await host.disconnectAccount();
  expect(signal.reason).toBe("account_disconnected");
  expect(host.velmoraMediaController.signal.aborted).toBe(false);
  // The settings are searched as text, so that an account id left behind in any binding would be
  // found too, not only one in the provider list.
  expect(JSON.stringify([host.providerService.getSettings(), host.accountAuth])).not.toContain("account-velmora");
  expect(host).toMatchObject({ accountModelCatalog: null, accountAuth: { mode: "local-shell" } });
  host.assertVelmoraLlmRoute();
  expect(await startAccountHost(folder).getAccountBootstrap()).toMatchObject({
    connection: { status: "unconfigured" },
  });
});

test("another key ends the media work of the one before", async () => {
  await host.connectAccount(request);
  const { signal } = host.velmoraMediaController;
  // The request holds the same key as before, so it is the replacement itself that ends the work,
  // not a difference between the keys.
  await host.replaceAccountCredential(request);
  expect(signal.reason).toBe("account_replaced");
});

test("an account that needs its key again shows its models but doesn't route to them", async () => {
  await host.connectAccount(request);
  // The 401 makes the refresh fail, and the next start must still know that the key was refused.
  gateway.scriptAnswers("/v1/models", { status: 401, body: [] });
  await expect(host.refreshAccountModels()).rejects.toMatchObject({ code: "invalid_api_key" });
  host = startAccountHost(folder);
  expect(await host.getAccountBootstrap()).toMatchObject({
    connection: { status: "reauth_required" },
    catalog: { source: "cache" },
  });
  // The bootstrap answer may show the cached models, but the host's own catalog stays null and
  // there is no route.
  expect(host.accountModelCatalog).toBeNull();
  expect(host.resolveFrozenProviderRoute()).toBeNull();
});

test("opening the provider settings tells a user without an account what to do next", async () => {
  const open = { enabled: true, allowList: { providerSettings: true } };
  host.updateDeveloperSettings(open);
  expect(host.accountAuth).toMatchObject({
    usageSummary: expect.stringContaining("Provider routing is enabled"),
    authType: "local",
  });
  await host.connectAccount(request);
  // The hint is written only when the providers go from closed to open, so they are closed and
  // opened again. This time an account is connected and its details must stay.
  host.updateDeveloperSettings({ ...open, enabled: false });
  host.updateDeveloperSettings(open);
  expect(host.accountAuth).toMatchObject({ authType: "api-key", connectedProviderId: "account-velmora" });
});

test("settings that could not be saved are not in effect", () => {
  // A function, because the host replaces these objects: each call must look them up anew. The
  // clone below keeps the old values even if an object were changed in place.
  const inEffect = () => [host.developerSettings, host.providerSettings, host.providerService.getSettings()];
  const before = structuredClone(inEffect());
  // The failing write makes persist throw, which is what sets off the taking back.
  const write = vi.spyOn(host.workbenchStateWriter, "write").mockImplementation(() => expect.fail("ENOSPC"));
  expect(() => host.updateDeveloperSettings({ enabled: true, allowList: { providerSettings: true } })).toThrow(
    "ENOSPC",
  );
  expect(bindOwnProvider).toThrow("ENOSPC");
  write.mockRestore();
  expect(inEffect()).toEqual(before);
});

test("the account adds nothing to the requests of a provider of the user's own", async () => {
  await host.connectAccount(request);
  addSession(host, "thread");
  bindOwnProvider();
  expect(host.resolveSessionAccountModelOptions("thread")).toEqual({});
});

test("a prompt that waited over a restart starts only when the account is back", async () => {
  await host.connectAccount(request);
  addSession(host, "thread");
  host.pendingCompactionsBySession.set("thread", { mutationId: "m", operationId: "o", requestId: "r" });
  await host.enqueuePrompt({ sessionId: "thread", mutationId: "once", prompt: "Hello", attachments: [] });
  const restarted = startAccountHost(folder);
  // Nothing is awaited between the start and this check, so the account cannot have come back yet.
  // The job must be registered later, and by then the catalog must be there.
  expect(restarted.registeredSubmissionJobs.size).toBe(0);
  await eventually(() => expect(restarted.registeredSubmissionJobs.size).toBe(1));
  expect(restarted.accountModelCatalog).not.toBeNull();
});
