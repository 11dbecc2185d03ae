import type { VelmoraCatalog } from "../../../../shared/account/model-catalog.ts";
import type { VelmoraCredential } from "../../stores/velmora-credential.ts";
import { asCoordinatorError, type VelmoraAccountState } from "../account-records.ts";
import { chooseModels } from "../model-selection.ts";
import { type AccountConnection, type Attempt, credentialMatches } from "./account-connection.ts";
import { connectedState } from "./connected-state.ts";
import { type InspectedKey, inspectKey } from "./inspect-key.ts";
import { readConnected } from "./read-connected.ts";

/** Asks the gateway for the models of the stored key. A failure is kept in the account, for the next start too. */
export async function refreshModels(connection: AccountConnection): Promise<VelmoraCatalog> {
  const attempt = connection.attempt();
  const { state, credential } = await readConnected(connection);
  // A refresh that began while a new key was being checked shares that key's generation, but has read the old key.
  const isOfPresentKey = () => credentialMatches(credential, connection.currentState ?? state);
  let inspected: InspectedKey;
  try {
    inspected = await inspectKey(connection, credential.apiKey, credential.siteId);
  } catch (failure) {
    return connection.serializeConnectionWrite(async () => {
      if (!attempt.isCurrent() || !isOfPresentKey()) throw failure;
      return keepFailure(connection, connection.currentState ?? state, credential, failure, attempt);
    });
  }
  return connection.serializeConnectionWrite(async () => {
    attempt.check();
    if (!isOfPresentKey()) throw new Error("Velmora account operation was superseded.");
    const latest = connection.currentState ?? state;
    const chosen = chooseModels(inspected.catalog, latest, true);
    const next = connectedState(latest.account, credential, inspected, chosen, connection.now());
    await connection.writeAccountState(next, latest, credential.apiKey, attempt);
    return next.catalog;
  });
}

async function keepFailure(
  connection: AccountConnection,
  latest: VelmoraAccountState,
  credential: VelmoraCredential,
  failure: unknown,
  attempt: Attempt,
): Promise<never> {
  const error = asCoordinatorError(failure, latest.account);
  const failed: VelmoraAccountState = {
    ...latest,
    account: error.account,
    catalog: { ...latest.catalog, source: "cache" },
  };
  try {
    // The account of this run tells the failure even where its file can't.
    await connection.dependencies.store.write(failed).catch(() => undefined);
    attempt.check();
    if (failed.account.status === "reauth_required") await connection.withdrawProvider(attempt);
  } catch (superseded) {
    await connection.putBack(latest, credential.apiKey);
    throw superseded;
  }
  connection.currentState = failed;
  throw error;
}
