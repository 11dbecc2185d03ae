import { join } from "node:path";
import type { VelmoraCatalog } from "../../shared/account/model-catalog.ts";
import type { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import { createVelmoraAccessClient } from "./access/access-client.ts";
import { createVelmoraAccountCoordinator, type VelmoraAccountCoordinator } from "./account/coordinator/coordinator.ts";
import { createVelmoraModelFetcher } from "./catalog/fetch-models.ts";
import { createVelmoraAccountStore, type VelmoraAccountStore } from "./stores/account-store.ts";
import { noCredentialStore, type VelmoraCredentialStore } from "./stores/credential-store.ts";
import { createVelmoraUsageClient } from "./usage/usage-client.ts";

/** The gateway account, and what the host routes with of it. */
export interface AccountState {
  readonly velmoraAccountCoordinator: VelmoraAccountCoordinator;
  readonly velmoraAccountStore: VelmoraAccountStore;
  readonly velmoraCredentials: VelmoraCredentialStore;
  /** Null while there is no usable account. */
  accountModelCatalog: VelmoraCatalog | null;
  /** The models of the composer; empty for all of the catalogue's. */
  accountSelectedModelIds: string[];
  /** True while there is an account that the provider settings can't offer. */
  velmoraAccountProjectionUnavailable: boolean;
  /** Aborted and replaced when the key changes: media work of the old key has to end. */
  velmoraMediaController: AbortController;
}

const fileName = "velmora-account.json";

export function createAccountState(host: CorvantaBackendHost): AccountState {
  const { storageLayout, defaultAccountWorkspace, velmoraCredentials = noCredentialStore } = host.options;
  const velmoraAccountStore = createVelmoraAccountStore(join(host.storageRoot, fileName), {
    legacyFilePath: storageLayout && join(storageLayout.legacyStateRoot(), fileName),
  });
  return {
    velmoraAccountStore,
    velmoraCredentials,
    velmoraAccountCoordinator: createVelmoraAccountCoordinator({
      store: velmoraAccountStore,
      credentials: velmoraCredentials,
      projectProvider: (projection) => host.projectVelmoraProvider(projection),
      inspectAccess: createVelmoraAccessClient(),
      fetchModels: createVelmoraModelFetcher(),
      fetchUsage: createVelmoraUsageClient(),
      async initializeWorkspace() {
        if (!defaultAccountWorkspace) throw new Error("This host has no default workspace.");
        return host.initializeAccountWorkspace(await defaultAccountWorkspace());
      },
    }),
    accountModelCatalog: null,
    accountSelectedModelIds: [],
    velmoraAccountProjectionUnavailable: false,
    velmoraMediaController: new AbortController(),
  };
}
