/*
 * Signs the account in and out, replaces its key and refreshes its models, and keeps the host's
 * fields in step. The operations that change the account ask the coordinator first and touch the
 * host only once it has answered, so a rejected call leaves the host's fields as they were. Models
 * reach the host through takeModels as copies, and the sign-in state is built anew. Connecting,
 * replacing and disconnecting end by persisting the host.
 */
import type { AccountConnectionResult, AccountCredential } from "../../../bridge/channels/account.ts";
import type { AccountBootstrap, VelmoraAccountSnapshot } from "../../../shared/account/account-records.ts";
import type { VelmoraCatalog } from "../../../shared/account/model-catalog.ts";
import type { VelmoraUsageSnapshot } from "../../../shared/account/usage.ts";
import type { AccountAuthState } from "../../../shared/session/workbench-records.ts";
import { createDefaultAccountAuthState } from "../../core/records/workbench-policies.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { accountProviderId } from "../account/account-records.ts";
import { offeredModelIds, type StoredModels } from "../account/model-selection.ts";

/** All that the page shows of the account, restored from its files where the gateway wasn't asked yet. */
export async function getAccountBootstrap(host: CorvantaBackendHost): Promise<AccountBootstrap> {
  // Awaited before the store is read, so that the read sees whatever the bootstrap has written.
  const connection = await host.velmoraAccountCoordinator.bootstrap();
  // An account that can't be read shows as none; the connection tells what is wrong.
  const stored = await host.velmoraAccountStore.read().catch(() => null);
  // With nothing stored this clears the host's models as well.
  takeModels(host, stored);
  const isConnected = connection.status === "connected";
  if (stored && !host.defaultAccountWorkspacePath) await completeFirstSignIn(host);
  // Must follow takeModels, which has just set the catalog. Routes then add no model of the
  // account, while the answer below still carries the stored catalog, marked "cache".
  if (!isConnected && connection.status !== "offline_cached") host.accountModelCatalog = null;
  return {
    connection,
    catalog: stored && { ...stored.catalog, source: isConnected ? stored.catalog.source : "cache" },
    defaults: stored?.defaults ?? null,
    selectedModelIds: [...host.accountSelectedModelIds],
    usage: host.velmoraAccountCoordinator.usage(),
  };
}

/** A kill right after the first sign-in leaves an account without its folder. */
async function completeFirstSignIn(host: CorvantaBackendHost): Promise<void> {
  // A failure here is only logged, so the bootstrap still gives its answer.
  try {
    const folder = await host.options.defaultAccountWorkspace?.();
    // Tested again because another call may have set the folder during the await.
    if (folder && !host.defaultAccountWorkspacePath) await host.initializeAccountWorkspace(folder);
  } catch (error) {
    console.warn("The account's folder could not be prepared; the next start tries again.", error);
  }
}

export async function connectAccount(
  host: CorvantaBackendHost,
  request: AccountCredential,
): Promise<AccountConnectionResult> {
  const result = await host.velmoraAccountCoordinator.connect(request);
  takeModels(host, result);
  const session = host.sessions.get(host.activeSessionId ?? "");
  // Only a session without a preference takes the default, and it gets its own copy, so a later
  // change to it doesn't reach the result.
  if (session && result.defaults) session.modelPreference ??= { ...result.defaults };
  host.accountAuth = signedInState(result.account);
  host.persist();
  // Started after the host has taken the account and persist was called; the result doesn't wait
  // for them.
  inBackground(host.recoverVelmoraMediaBilling, host.recoverPendingVelmoraImages, host.drainPromptCorvantaVideoQueue);
  return result;
}

export async function replaceAccountCredential(
  host: CorvantaBackendHost,
  request: AccountCredential,
): Promise<AccountConnectionResult> {
  const result = await host.velmoraAccountCoordinator.replaceCredential(request);
  // Comes before the background work, which would otherwise start while the host still holds the
  // controller about to be aborted.
  endMediaWork(host, "account_replaced");
  inBackground(host.recoverPendingVelmoraImages, host.drainPromptCorvantaVideoQueue);
  takeModels(host, result);
  // The right side is evaluated first, so usageSource is still that of the former state and
  // survives the new key.
  host.accountAuth = { ...signedInState(result.account), usageSource: host.accountAuth.usageSource };
  host.persist();
  return result;
}

export async function refreshAccountModels(host: CorvantaBackendHost): Promise<VelmoraCatalog> {
  const catalog = await host.velmoraAccountCoordinator.refreshModels();
  // The refresh returns a catalog alone, while takeModels also needs the defaults and the
  // selection, hence the read.
  takeModels(host, await host.velmoraAccountStore.read());
  return catalog;
}

export async function disconnectAccount(host: CorvantaBackendHost): Promise<VelmoraAccountSnapshot> {
  // Nothing on the host is torn down unless this succeeds.
  const account = await host.velmoraAccountCoordinator.disconnect();
  host.pauseAccountAnswers();
  endMediaWork(host, "account_disconnected");
  // The models have to be gone before the route policy and the signals are renewed below, so that
  // neither is worked out while the host still holds them.
  takeModels(host, null);
  // Without an account the user's own providers answer, whatever became of the account's.
  host.velmoraAccountProjectionUnavailable = false;
  host.accountAuth = createDefaultAccountAuthState();
  host.refreshRoutePolicy();
  host.signals = host.buildSignals(host.getLatestPromptSummary());
  host.persist();
  return account;
}

export async function setAccountModelSelection(
  host: CorvantaBackendHost,
  { modelIds }: { modelIds: string[] },
): Promise<string[]> {
  const selectedModelIds = await host.velmoraAccountCoordinator.setModelSelection(modelIds);
  // The host keeps its own array, so a caller that changes the returned one doesn't alter the
  // selection.
  host.accountSelectedModelIds = [...selectedModelIds];
  return selectedModelIds;
}

export function getAccountUsage(host: CorvantaBackendHost): Promise<VelmoraUsageSnapshot> {
  return host.velmoraAccountCoordinator.refreshUsage();
}

/** From now on routes are made from these models. */
function takeModels(host: CorvantaBackendHost, models: StoredModels | null): void {
  // The catalog is nested and needs a deep copy; for the defaults and the ids a copy of the top
  // level is made. A catalog without defaults leaves the preference null, which language-models.ts
  // reads as an account for media only.
  host.accountModelCatalog = models && structuredClone(models.catalog);
  host.accountDefaultModelPreference = models?.defaults ? { ...models.defaults } : null;
  host.accountSelectedModelIds = models ? [...offeredModelIds(models)] : [];
}

/** How the user signed in, which the workbench keeps beside what it shows of the account. */
const withApiKey = { authType: "api-key", oauthTokenPreview: null };

/**
 * The usage texts are placeholders: a snapshot of the account carries no usage into this state.
 */
function signedInState({ lastValidatedAt, keyHint }: VelmoraAccountSnapshot): AccountAuthState {
  return {
    mode: "connected",
    connectedProviderId: accountProviderId,
    connectedLabel: "Velmora connected",
    lastSyncAt: lastValidatedAt,
    usageSource: "local",
    identityLabel: `Velmora API Key ending in ${keyHint ?? "unknown"}`,
    quotaLabel: "Usage unavailable",
    quotaRemaining: null,
    usageSummary: "Velmora usage data is not available yet.",
    ...withApiKey,
  };
}

function endMediaWork(host: CorvantaBackendHost, reason: string): void {
  // An aborted controller can't be used again, so a new one takes its place for later work.
  // Whoever holds the old signal sees the reason.
  host.velmoraMediaController.abort(reason);
  host.velmoraMediaController = new AbortController();
}

/** Starts what goes on without the user: its outcome is no part of an answer. */
function inBackground(...tasks: (() => Promise<unknown>)[]): void {
  // The tasks overlap, since none waits for the one before. The catch keeps a rejection from going
  // unhandled.
  for (const start of tasks) start().catch(() => undefined);
}
