// Binds a generation to the account that ordered it.

import { gatewayBilling } from "../../../../shared/account/media-billing.ts";
import { velmoraSite } from "../../../../shared/account/sites.ts";
import type { PromptCorvantaMediaCatalog } from "../../../../shared/media/generation.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { VelmoraExecutionContext } from "../../../velmora/media-execution/generation.ts";
import { type VelmoraCredential, velmoraCredentialFingerprint } from "../../../velmora/stores/velmora-credential.ts";

/**
 * The two functions below must agree on this prefix: "ab12" becomes "velmora:ab12", and cutting
 * off the same 8 characters gives "ab12" back.
 */
const OWNER_PREFIX = "velmora:";

/** The form in which queues name the account that pays. */
export const ownerIdOf = (fingerprint: string): string => OWNER_PREFIX + fingerprint;

/** Null for a wallet. */
export const fingerprintOfOwnerId = (ownerId: string): string | null =>
  ownerId.startsWith(OWNER_PREFIX) ? ownerId.slice(OWNER_PREFIX.length) : null;

/**
 * Key and site both go in, so comparing two fingerprints stands for comparing the whole login.
 */
export const fingerprintOf = ({ apiKey, siteId }: VelmoraCredential): string =>
  velmoraCredentialFingerprint(apiKey, siteId);

/** The fingerprint of the connected account. */
export async function currentVelmoraOwner(host: CorvantaBackendHost): Promise<string | null> {
  const credential = await host.velmoraCredentials.read();
  return credential && fingerprintOf(credential);
}

export const isMediaPaused = (host: CorvantaBackendHost): boolean => host.disposed || host.velmoraMediaReceiptsBlocked;

/**
 * Takes key, site and fingerprint from a single read of the credential, so that they describe one
 * account even if the user switches later. Because the context can outlive that login,
 * assertVelmoraMediaCreation compares it with the connected account again.
 */
export async function velmoraExecutionContext(
  host: CorvantaBackendHost,
  logicalTaskId: string,
  sessionId: string,
  outputDirectory: string,
  projectPath: string,
): Promise<VelmoraExecutionContext> {
  // failureCode passes on a message of lower-case letters, digits and underscores as the code
  // itself, so rewording such an error changes the code that callers see.
  if (isMediaPaused(host)) throw new Error("velmora_receipt_recovery_required");
  const credential = await host.velmoraCredentials.read();
  if (!credential) throw new Error("velmora_account_required");
  return {
    credential: credential.apiKey,
    siteId: velmoraSite(credential.siteId).id,
    ownerFingerprint: fingerprintOf(credential),
    logicalTaskId,
    sessionId,
    outputDirectory,
    projectPath,
    createdAt: Date.now(),
  };
}

/** Fails unless the account can pay for a new generation of the model. */
export async function assertVelmoraMediaCreation(
  host: CorvantaBackendHost,
  { credential, siteId, ownerFingerprint }: VelmoraExecutionContext,
  model: string,
): Promise<void> {
  // Needs no waiting: a context whose key, site and fingerprint don't belong together fails before
  // its key is sent anywhere.
  if (velmoraCredentialFingerprint(credential, siteId) !== ownerFingerprint)
    throw new Error("velmora_owner_unavailable");
  await assertOwner(host, ownerFingerprint);
  const { availability, models, balance } = await host.velmoraProviderForSite(siteId).catalog(credential);
  // The user may have switched accounts, or the host may have been disposed, while the catalog was
  // loading.
  await assertOwner(host, ownerFingerprint);
  // Read after the last wait, so a block that began during the catalog request still counts.
  if (host.velmoraMediaReceiptsBlocked) throw new Error("velmora_receipt_recovery_required");
  if (availability !== "available") throw new Error("velmora_catalog_unavailable");
  if (!models.some(({ id }) => id === model)) throw new Error("velmora_model_access_required");
  // An unknown balance passes, and so does 0.01; an amount of 0 or less fails.
  if (balance && balance.amount <= 0) throw new Error("velmora_balance_required");
}

export async function getPromptCorvantaMediaCatalog(host: CorvantaBackendHost): Promise<PromptCorvantaMediaCatalog> {
  const credential = await host.velmoraCredentials.read();
  // Without an account, or while receipts are blocked, the caller gets an empty, paused catalog
  // instead of an error.
  if (!credential || host.velmoraMediaReceiptsBlocked) {
    const nothing = { models: [], account: null, balance: null };
    return {
      ...nothing,
      availability: "unavailable",
      billingMode: "paused",
      billingVersion: 1,
      admission: { status: "paused" },
    };
  }
  const catalog = await host.velmoraProviderForSite(credential.siteId).catalog(credential.apiKey);
  // Keeps one account's models and balance from being returned after another has taken its place;
  // the call then fails.
  await assertOwner(host, fingerprintOf(credential));
  // Later members win: the gateway's billing terms replace any of the same name in the catalog,
  // and admission is open only if the catalog is available.
  return {
    ...catalog,
    ...gatewayBilling,
    admission: { status: catalog.availability === "available" ? "open" : "paused" },
  };
}

async function assertOwner(host: CorvantaBackendHost, fingerprint: string): Promise<void> {
  // The flag is read after the wait for the credential, so a disposal in between is noticed. A
  // disconnected account gives null, which matches no fingerprint.
  if ((await currentVelmoraOwner(host)) !== fingerprint || host.disposed) throw new Error("velmora_owner_unavailable");
}

/** The workspace that results go to. Never the working directory, which is "/" for an application opened by a click. */
export async function mediaProjectPath(host: CorvantaBackendHost): Promise<string> {
  // An empty path counts as none here. The host's optional lookup is asked only when both are
  // missing, and the storage root is the last resort.
  const known = host.activeProject.path || host.defaultAccountWorkspacePath;
  return known || ((await host.options.defaultAccountWorkspace?.()) ?? host.storageRoot);
}
