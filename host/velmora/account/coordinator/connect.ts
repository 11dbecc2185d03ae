/*
 * Connects the account with a key that the gateway has accepted, either from scratch or in place
 * of an earlier key. The key is inspected outside the write queue, so a slow gateway holds up no
 * other write. Inside the queue the previous key and state are read, then the new key, state and
 * provider settings are written in that order. If state or settings fail, the previous ones are
 * put back, and memory changes only after all of them succeeded.
 */
import type { AccountConnectionResult, AccountCredential } from "../../../../bridge/channels/account.ts";
import { velmoraSite } from "../../../../shared/account/sites.ts";
import { VelmoraAccessError } from "../../access/account-errors.ts";
import { API_KEY_PATTERN, type VelmoraCredential } from "../../stores/velmora-credential.ts";
import {
  asCoordinatorError,
  errorForCode,
  projectionForState,
  unavailableUsage,
  unconfiguredAccount,
  type VelmoraAccountState,
} from "../account-records.ts";
import { chooseModels } from "../model-selection.ts";
import { type AccountConnection, credentialMatches } from "./account-connection.ts";
import { connectedState } from "./connected-state.ts";
import { inspectKey } from "./inspect-key.ts";

/** Connects from scratch: the account starts with the catalogue's default model and a workspace. */
export function connect(connection: AccountConnection, request: AccountCredential): Promise<AccountConnectionResult> {
  const { initializeWorkspace } = connection.dependencies;
  return establish(connection, request, { keepDefault: false, initializeWorkspace });
}

/** Goes on with another key: default model and workspace stay. */
export function replaceCredential(
  connection: AccountConnection,
  request: AccountCredential,
): Promise<AccountConnectionResult> {
  // With no workspace function passed, the result's workspace stays null.
  return establish(connection, request, { keepDefault: true });
}

/**
 * What the files held before the change. Either half can be null, for instance both before the
 * first connection.
 */
interface Connected {
  credential: VelmoraCredential | null;
  state: VelmoraAccountState | null;
}

async function establish(
  connection: AccountConnection,
  request: AccountCredential,
  { keepDefault, initializeWorkspace }: { keepDefault: boolean; initializeWorkspace?: () => Promise<unknown> },
): Promise<AccountConnectionResult> {
  const { credentials } = connection.dependencies;
  const site = velmoraSite(request.siteId);
  const apiKey = request.apiKey.trim();
  // Tested before anything is superseded, so a mistyped key doesn't disturb an operation under
  // way.
  if (!API_KEY_PATTERN.test(apiKey)) {
    throw asCoordinatorError(new VelmoraAccessError("invalid_api_key"), connection.account);
  }
  // Must come before the attempt is taken; the other way round, this connection would supersede
  // itself.
  connection.supersedeOthers();
  const attempt = connection.attempt("Velmora connection attempt was superseded.");
  const inspected = await inspectKey(connection, apiKey, site.id).catch((failure) => {
    throw asCoordinatorError(failure, connection.account);
  });

  return connection.serializeConnectionWrite(async () => {
    attempt.check();
    // Read from the files rather than from memory, since the files are what a failure has to
    // restore.
    const previous = await readPrevious(connection);
    attempt.check();
    const previousAccount = previous.state?.account ?? unconfiguredAccount();
    const chosen = chooseModels(inspected.catalog, previous.state, keepDefault);
    // A failure here needs no restore: state and provider settings are still the previous ones.
    const { keyHint } = await credentials.replace(apiKey, site.id).catch((failure) => {
      throw asCoordinatorError(failure, previousAccount);
    });
    const connectedAt = connection.now();
    // Built on an unconfigured account, so no field of the previous account carries over; only the
    // chosen models may. One clock reading serves as both connection and validation time.
    const state = connectedState(
      { ...unconfiguredAccount(), baseUrl: site.origin, connectedAt },
      { apiKey, keyHint, siteId: site.id },
      inspected,
      chosen,
      connectedAt,
    );
    try {
      await connection.storeAndProject(state, apiKey, attempt);
    } catch (failure) {
      // As far as it goes; the failure that made it necessary is the one to report.
      await restore(connection, previous).catch(() => undefined);
      throw asCoordinatorError(failure, previousAccount);
    }
    connection.currentState = state;
    // The usage fetched earlier may belong to another key.
    connection.currentUsage = unavailableUsage();

    const { account, catalog, defaults, selectedModelIds } = state;
    const result = { account, catalog, defaults, selectedModelIds, workspace: null };
    if (!initializeWorkspace) return result;
    try {
      const workspace = await initializeWorkspace();
      // When superseded, this throws into the catch below, where the second check throws again.
      // The caller then gets the failure rather than an account that lacks its workspace.
      attempt.check();
      return { ...result, workspace };
    } catch {
      attempt.check();
      // The connection stands without its folder; the account tells what is missing.
      const unfinished = { ...account, error: errorForCode("workspace_setup_required") };
      // Kept in memory only. The file was written before the workspace was tried and holds no
      // error.
      connection.currentState = { ...state, account: unfinished };
      return { ...result, account: unfinished };
    }
  });
}

async function readPrevious(connection: AccountConnection): Promise<Connected> {
  const { store, credentials } = connection.dependencies;
  try {
    const credential = await credentials.read().catch((failure) => {
      // A key that can't be read any more counts as none, or no new one could ever take its place.
      if (failure.code === "credential_invalid") return null;
      // Other read failures end the connection before anything is written, since the previous key
      // could not be put back.
      throw failure;
    });
    return { credential, state: await store.read() };
  } catch (failure) {
    throw asCoordinatorError(failure, connection.account);
  }
}

/** Puts files and provider settings back; the connection itself was not touched yet. */
async function restore({ dependencies }: AccountConnection, { credential, state }: Connected): Promise<void> {
  const { store, credentials, projectProvider } = dependencies;
  await (credential ? credentials.replace(credential.apiKey, credential.siteId) : credentials.clear());
  // A null half is cleared, not skipped, or the new account's record would stay behind.
  await (state ? store.write(state) : store.clear());
  // A key and a state that didn't belong together before are put back as files, but not projected.
  const matches = credential && state && credentialMatches(credential, state);
  await projectProvider(matches ? projectionForState(state, credential.apiKey) : null);
}
