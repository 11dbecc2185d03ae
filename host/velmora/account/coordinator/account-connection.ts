import type { VelmoraAccountSnapshot } from "../../../../shared/account/account-records.ts";
import { type VelmoraSiteId, velmoraSite } from "../../../../shared/account/sites.ts";
import type { VelmoraUsageSnapshot } from "../../../../shared/account/usage.ts";
import { createSerialQueue } from "../../../../shared/serial-queue.ts";
import { nowIso } from "../../../core/clock.ts";
import type { InspectAccess } from "../../access/access-client.ts";
import type { VelmoraAccountStore } from "../../stores/account-store.ts";
import type { VelmoraCredentialStore } from "../../stores/credential-store.ts";
import { type VelmoraCredential, velmoraCredentialFingerprint } from "../../stores/velmora-credential.ts";
import {
  asCoordinatorError,
  projectionForState,
  unavailableUsage,
  unconfiguredAccount,
  type VelmoraAccountState,
  type VelmoraProviderProjection,
} from "../account-records.ts";

export interface CoordinatorDependencies {
  store: VelmoraAccountStore;
  credentials: VelmoraCredentialStore;
  /** Brings the provider settings in line with the account; null takes the account out of them. */
  projectProvider(projection: VelmoraProviderProjection | null): Promise<void>;
  inspectAccess?: InspectAccess;
  /** Asked for the models when there is no `inspectAccess`. */
  fetchModels(apiKey: string, siteId: VelmoraSiteId): Promise<unknown>;
  fetchUsage(apiKey: string, siteId: VelmoraSiteId): Promise<VelmoraUsageSnapshot>;
  /** Prepares the folder that a newly connected account works in. */
  initializeWorkspace(): Promise<unknown>;
  now?: () => string;
}

/** One run of an operation, which a later connection or disconnection supersedes. */
export interface Attempt {
  isCurrent(): boolean;
  /** Fails when the attempt is superseded. */
  check(): void;
}

/** What the coordinator's operations share. Its records are replaced, never changed. */
export class AccountConnection {
  readonly dependencies: CoordinatorDependencies;
  readonly now: () => string;
  /** The account as last loaded or written. */
  currentState: VelmoraAccountState | null = null;
  currentUsage: VelmoraUsageSnapshot = unavailableUsage();
  /** Counts the readings of the usage, which can overlap. */
  usageReadings = 0;
  /** The latest reading whose answer was kept. */
  keptUsageReading = 0;
  #accountGeneration = 0;
  readonly #writeInTurn = createSerialQueue();

  constructor(dependencies: CoordinatorDependencies) {
    this.dependencies = dependencies;
    this.now = dependencies.now ?? nowIso;
  }

  get account(): VelmoraAccountSnapshot {
    return this.currentState?.account ?? unconfiguredAccount();
  }

  attempt(message = "Velmora account operation was superseded."): Attempt {
    const generation = this.#accountGeneration;
    const isCurrent = () => this.#accountGeneration === generation;
    return {
      isCurrent,
      check() {
        if (!isCurrent()) throw new Error(message);
      },
    };
  }

  supersedeOthers(): void {
    this.#accountGeneration += 1;
  }

  /** Runs the section after all that were asked for before it. */
  serializeConnectionWrite<Result>(section: () => Promise<Result>): Promise<Result> {
    return this.#writeInTurn(section);
  }

  async storeAndProject(state: VelmoraAccountState, apiKey: string, attempt: Attempt): Promise<void> {
    const { store, projectProvider } = this.dependencies;
    attempt.check();
    await store.write(state);
    attempt.check();
    await projectProvider(projectionForState(state, apiKey));
    attempt.check();
  }

  /** Undoes a write as far as it can: the failure that made it necessary is the one to report. */
  async putBack(state: VelmoraAccountState, apiKey: string): Promise<void> {
    const { store, projectProvider } = this.dependencies;
    await store.write(state).catch(() => undefined);
    await projectProvider(projectionForState(state, apiKey)).catch(() => undefined);
  }

  /** Takes the account out of the provider settings, as far as it can. */
  async withdrawProvider(attempt: Attempt): Promise<void> {
    await this.dependencies.projectProvider(null).catch(() => undefined);
    attempt.check();
  }

  /** Puts one state in place of another, or leaves everything as it was. */
  async writeAccountState(
    next: VelmoraAccountState,
    previous: VelmoraAccountState,
    apiKey: string,
    attempt: Attempt,
  ): Promise<void> {
    try {
      await this.storeAndProject(next, apiKey, attempt);
    } catch (failure) {
      await this.putBack(previous, apiKey);
      throw asCoordinatorError(failure, previous.account);
    }
    this.currentState = next;
  }
}

/** Whether the key is the one with which the state was written, on the same site. */
export function credentialMatches(credential: VelmoraCredential, state: VelmoraAccountState): boolean {
  const { account, credentialFingerprint } = state;
  try {
    const site = velmoraSite(credential.siteId);
    return (
      credential.keyHint === account.keyHint &&
      site.id === velmoraSite(account.siteId).id &&
      site.origin === account.baseUrl &&
      (credentialFingerprint === undefined ||
        credentialFingerprint === velmoraCredentialFingerprint(credential.apiKey, site.id))
    );
  } catch {
    // The state names a site that doesn't exist.
    return false;
  }
}
