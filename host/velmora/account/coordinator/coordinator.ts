/*
 * Ties the account operations to one shared connection and offers them as a single object.
 * Operations that write go through that connection's queue, and connecting or disconnecting
 * supersedes what began earlier. Answers are cloned on the way out, so callers can't reach the
 * records in memory. Disconnecting is done here, since it needs no inspection and no earlier
 * state.
 */
import type { AccountConnectionResult, AccountCredential } from "../../../../bridge/channels/account.ts";
import type { VelmoraAccountSnapshot } from "../../../../shared/account/account-records.ts";
import type { VelmoraCatalog } from "../../../../shared/account/model-catalog.ts";
import type { ModelPreference } from "../../../../shared/account/model-preference.ts";
import type { VelmoraUsageSnapshot } from "../../../../shared/account/usage.ts";
import { asCoordinatorError, unavailableUsage, unconfiguredAccount } from "../account-records.ts";
import { AccountConnection, type CoordinatorDependencies } from "./account-connection.ts";
import { bootstrap } from "./bootstrap.ts";
import { setDefaultPreference, setModelSelection } from "./choose-models.ts";
import { connect, replaceCredential } from "./connect.ts";
import { refreshModels } from "./refresh.ts";
import { refreshUsage } from "./refresh-usage.ts";

/** The one owner of the account: its key, its file and its provider change together or not at all. */
export interface VelmoraAccountCoordinator {
  /**
   * Answers from memory once an account is loaded, so it also serves to ask for the current
   * account.
   */
  bootstrap(): Promise<VelmoraAccountSnapshot>;
  connect(request: AccountCredential): Promise<AccountConnectionResult>;
  replaceCredential(request: AccountCredential): Promise<AccountConnectionResult>;
  /**
   * Rejects when the gateway refuses or can't be reached; the account then tells its new status
   * through `bootstrap`.
   */
  refreshModels(): Promise<VelmoraCatalog>;
  setModelSelection(modelIds: readonly string[]): Promise<string[]>;
  setDefaultPreference(preference: ModelPreference): Promise<ModelPreference>;
  disconnect(): Promise<VelmoraAccountSnapshot>;
  /** The usage as last fetched. */
  usage(): VelmoraUsageSnapshot;
  refreshUsage(): Promise<VelmoraUsageSnapshot>;
}

export function createVelmoraAccountCoordinator(dependencies: CoordinatorDependencies): VelmoraAccountCoordinator {
  // One connection for each coordinator. Two coordinators over the same files would not see each
  // other's queue or generation.
  const connection = new AccountConnection(dependencies);
  // Callers may change what they are given.
  const copyOf = async <Answer>(answer: Promise<Answer>) => structuredClone(await answer);
  return {
    bootstrap: () => copyOf(bootstrap(connection)),
    connect: (request) => copyOf(connect(connection, request)),
    replaceCredential: (request) => copyOf(replaceCredential(connection, request)),
    refreshModels: () => copyOf(refreshModels(connection)),
    setModelSelection: (modelIds) => copyOf(setModelSelection(connection, modelIds)),
    setDefaultPreference: (preference) => copyOf(setDefaultPreference(connection, preference)),
    disconnect: () => copyOf(disconnect(connection)),
    // Synchronous and without a request; before the first reading it is the unavailable usage.
    usage: () => structuredClone(connection.currentUsage),
    refreshUsage: () => copyOf(refreshUsage(connection)),
  };
}

function disconnect(connection: AccountConnection): Promise<VelmoraAccountSnapshot> {
  const { store, credentials, projectProvider } = connection.dependencies;
  // Raised before queueing, so that operations still waiting for the gateway or for their turn
  // fail at their next check and don't bring the account back.
  connection.supersedeOthers();
  return connection.serializeConnectionWrite(async () => {
    try {
      // The three run one after another, and a failure skips the rest. After a restart, a state
      // left without its key is restored as an account that asks for a key.
      await credentials.clear();
      await store.clear();
      await projectProvider(null);
    } catch (failure) {
      throw asCoordinatorError(failure, connection.account);
    }
    // Memory is emptied only after files and settings were cleared, so the error above can still
    // carry the account.
    connection.currentState = null;
    connection.currentUsage = unavailableUsage();
    return unconfiguredAccount();
  });
}
