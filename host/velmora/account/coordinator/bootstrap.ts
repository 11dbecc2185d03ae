/*
 * Brings a saved account back without asking the gateway. The key and the stored state are read
 * together and compared, and only a matching pair reaches the provider settings. The work runs in
 * the connection's write queue, so no other queued write falls in between. Once a state is in
 * memory, later calls return its account and leave the files alone.
 */
import type { VelmoraAccountSnapshot } from "../../../../shared/account/account-records.ts";
import type { VelmoraCredential } from "../../stores/velmora-credential.ts";
import {
  accountWithError,
  classifyFailure,
  projectionForState,
  unavailableUsage,
  unconfiguredAccount,
  type VelmoraAccountState,
} from "../account-records.ts";
import { offeredModelIds } from "../model-selection.ts";
import { type AccountConnection, type Attempt, credentialMatches } from "./account-connection.ts";

/** Returns the account, restored from its files by the first call. The gateway isn't asked. */
export function bootstrap(connection: AccountConnection): Promise<VelmoraAccountSnapshot> {
  // Taken before queueing, so a connection or disconnection that begins while this call waits
  // makes it fail instead of restoring outdated files.
  const attempt = connection.attempt();
  return connection.serializeConnectionWrite(async () => {
    attempt.check();
    return connection.currentState?.account ?? restoreAccount(connection, attempt);
  });
}

async function restoreAccount(connection: AccountConnection, attempt: Attempt): Promise<VelmoraAccountSnapshot> {
  const { store, credentials, projectProvider } = connection.dependencies;
  let credential: VelmoraCredential | null;
  let stored: VelmoraAccountState | null;
  try {
    [credential, stored] = await Promise.all([credentials.read(), store.read()]);
  } catch (failure) {
    // Checked first, so that a superseded restore doesn't withdraw the provider. The state in
    // memory stays null, and the next call reads the files again.
    attempt.check();
    await connection.withdrawProvider(attempt);
    return accountWithError(unconfiguredAccount(), classifyFailure(failure));
  }
  attempt.check();

  if (!credential && !stored) {
    connection.currentUsage = unavailableUsage();
    return unconfiguredAccount();
  }
  // Half a pair counts as damage too: a key without a state, or a state without its key. With no
  // stored state, null stays in memory.
  if (!credential || !stored || !credentialMatches(credential, stored)) {
    const account = accountWithError(stored?.account ?? unconfiguredAccount(), "credential_corrupt");
    await connection.withdrawProvider(attempt);
    connection.currentState = stored && { ...stored, account, catalog: { ...stored.catalog, source: "cache" } };
    connection.currentUsage = unavailableUsage();
    return account;
  }

  const cached = cachedState(stored, credential);
  // Only the selection is written back. The file keeps its stored status, because "offline_cached"
  // holds for this run alone.
  if (stored.selectedModelIds?.length === 0) {
    // Should it fail, the next start makes the same selection.
    await store.write({ ...stored, selectedModelIds: cached.selectedModelIds }).catch(() => undefined);
    attempt.check();
  }
  if (cached.account.status === "reauth_required") {
    await connection.withdrawProvider(attempt);
    connection.currentState = cached;
    connection.currentUsage = unavailableUsage();
    return cached.account;
  }
  let account = cached.account;
  try {
    await projectProvider(projectionForState(cached, credential.apiKey));
  } catch (failure) {
    // The restored state is kept even so. The error travels only with the account returned here.
    account = accountWithError(account, classifyFailure(failure));
  }
  attempt.check();
  connection.currentState = cached;
  return account;
}

/** A stored account as it counts until the gateway was asked again. */
function cachedState(stored: VelmoraAccountState, { keyHint }: VelmoraCredential): VelmoraAccountState {
  const { account, catalog, defaults, selectedModelIds } = stored;
  const needsKey = account.status === "reauth_required";
  const code = account.error?.code;
  // A stored "service_unavailable" is still shown after a restart, while a stored
  // "workspace_setup_required" would be dropped, unless the account needs a new key.
  const isStillTold = needsKey || code === "network_unavailable" || code === "service_unavailable";
  return {
    ...stored,
    account: {
      ...account,
      status: needsKey ? "reauth_required" : "offline_cached",
      keyHint,
      catalogSource: "cache",
      modelCount: catalog.entries.length,
      error: isStillTold ? account.error : null,
    },
    catalog: { ...catalog, source: "cache" },
    selectedModelIds: defaults && !selectedModelIds ? undefined : offeredModelIds(stored),
  };
}
