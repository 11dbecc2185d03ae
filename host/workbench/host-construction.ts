/*
 * Assembles the host from the states of its subjects. The account comes first because the provider
 * service needs its credentials, then all states are copied onto the host in one step, and the
 * focused state is installed last, on the filled host.
 */
import type { RuntimeEvent } from "../../shared/session/runtime-event.ts";
import { createContextState } from "../context/context-state.ts";
import { noSecureStorage, type SecretBox } from "../core/storage/secret-box.ts";
import type { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import { createDiagnosticsState } from "../diagnostics/diagnostics-state.ts";
import { ProviderService } from "../providers/service/provider-service.ts";
import { ProviderStore } from "../providers/settings/provider-store.ts";
import { createAdmissionState } from "../sessions/admission/admission-state.ts";
import { createEventState } from "../sessions/events/event-state.ts";
import { installFocusedState } from "../sessions/state/focused-state.ts";
import { createSessionState } from "../sessions/state/session-state.ts";
import { createAccountState } from "../velmora/account-state.ts";
import { createCredentialResolver } from "../velmora/stores/credential-store.ts";
import { createSavingState } from "./saving/saving-state.ts";
import { createWorkbenchState } from "./workbench-state.ts";

export interface ProviderState {
  /** Seals the keys that the document holds. */
  readonly secretBox: SecretBox;
  readonly providerService: ProviderService;
}

/** Gives the host the state of every subject, before anything is read from disk. */
export function createHostState(host: CorvantaBackendHost, onRuntimeEvent: (event: RuntimeEvent) => void): void {
  // Built ahead of the others so that its credentials can feed the resolver below. All arguments
  // of Object.assign are evaluated before the first is copied, so a builder that gets the host
  // can't yet find another builder's state on it. If two states share a name, the later one wins.
  const account = createAccountState(host);
  Object.assign(
    host,
    createSavingState(host),
    createWorkbenchState(),
    createSessionState(),
    createAdmissionState(),
    createContextState(host),
    createEventState(onRuntimeEvent),
    createDiagnosticsState(host.storageRoot, host.options),
    account,
    createProviderState(host, createCredentialResolver(account.velmoraCredentials)),
  );
  installFocusedState(host);
}

/**
 * Reads the storage root and the options from the host, so both must be set before.
 */
function createProviderState(
  { storageRoot, options }: CorvantaBackendHost,
  credentialResolver: ProviderService["credentialResolver"],
): ProviderState {
  // The store and the host get the same box, so both seal keys in one way.
  const secretBox = options.secretBox ?? noSecureStorage;
  const store = new ProviderStore(storageRoot, options.storageLayout?.legacyStateRoot(), secretBox);
  return { secretBox, providerService: new ProviderService(store, credentialResolver) };
}
