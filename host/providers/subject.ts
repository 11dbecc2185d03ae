/*
 * Builds the state of the providers subject: one secret box, shared by the returned state and the
 * store, and a provider service on top of that store.
 */
import { getCorvantaToolDefinitions } from "../context/tools/tool-catalogue.ts";
import { noSecureStorage, type SecretBox } from "../core/storage/secret-box.ts";
import type { Subject } from "../subject.ts";
import { createCredentialResolver, noCredentialStore } from "../velmora/stores/credential-store.ts";
import { ProviderService } from "./service/provider-service.ts";
import { ProviderStore } from "./settings/provider-store.ts";

export interface ProviderState {
  /** Seals the keys that the document holds. */
  readonly secretBox: SecretBox;
  readonly providerService: ProviderService;
}

export const providers: Subject<ProviderState> = {
  operations: {},
  createState({ storageRoot, options }) {
    // Each option can be absent: the secret box and the credential store then fall back to their
    // "no" variants, and without a storage layout the store gets undefined as its legacy root.
    const { secretBox = noSecureStorage, storageLayout, velmoraCredentials = noCredentialStore } = options;
    const store = new ProviderStore(storageRoot, storageLayout?.legacyStateRoot(), secretBox);
    return {
      secretBox,
      providerService: new ProviderService(
        store,
        createCredentialResolver(velmoraCredentials),
        getCorvantaToolDefinitions,
      ),
    };
  },
};
