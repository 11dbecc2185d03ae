/*
 * Pairs the account state with the credential it was made for, taking the state in memory before
 * the stored one, so that callers never work with a key from another connection.
 */
import type { VelmoraCredential } from "../../stores/velmora-credential.ts";
import {
  accountWithError,
  asCoordinatorError,
  unconfiguredAccount,
  VelmoraAccountCoordinatorError,
  type VelmoraAccountState,
} from "../account-records.ts";
import { type AccountConnection, credentialMatches } from "./account-connection.ts";

/** The account with its key; fails unless both are there and belong together. */
export async function readConnected(
  connection: AccountConnection,
): Promise<{ state: VelmoraAccountState; credential: VelmoraCredential }> {
  const { store, credentials } = connection.dependencies;
  const state = connection.currentState ?? (await store.read());
  const account = state?.account ?? unconfiguredAccount();
  // A failed read is rethrown with the account attached; a missing or foreign credential ends
  // below as "credential_corrupt".
  const credential = await credentials.read().catch((failure) => {
    throw asCoordinatorError(failure, account);
  });
  if (state && credential && credentialMatches(credential, state)) return { state, credential };
  throw new VelmoraAccountCoordinatorError("credential_corrupt", accountWithError(account, "credential_corrupt"));
}
