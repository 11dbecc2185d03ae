import {
  type CloudflareConnectorSnapshot,
  disconnectedCloudflare,
} from "../../../../../shared/publishing/cloudflare.ts";
import { createSerialQueue } from "../../../../../shared/serial-queue.ts";
import { createSignal } from "../../../../../shared/signal.ts";
import { SingleFlight } from "../../../../core/single-flight.ts";
import type { CloudflareCredentialStore, CloudflareOAuthCredential as Credential } from "../credential-store.ts";
import type { CloudflareClient } from "./cloudflare-client.ts";

const RENEW_AHEAD_MS = 30_000;

export class CloudflareConnectorError extends Error {
  readonly code = "connection_unavailable";

  constructor() {
    super("Cloudflare could not be reached to renew the authorization.");
  }
}

/** Never carries a text of Cloudflare, the network or the store. */
export const errorSnapshot = (message?: string): CloudflareConnectorSnapshot => ({
  ...disconnectedCloudflare(),
  phase: "error",
  ...(message && { message }),
});

/** The credential in force and what is shown of it. */
export class Connection {
  credential: Credential | null = null;
  snapshot = disconnectedCloudflare();
  /** A renewal has used up the earlier refresh token, or found it dead. */
  readonly renewed = createSignal<Credential | null>();
  readonly queueStorage = createSerialQueue();
  readonly store: CloudflareCredentialStore;
  readonly client: CloudflareClient;
  #generation = 0;
  #isLoaded = false;
  readonly #load = new SingleFlight<void>();
  readonly #renewal = new SingleFlight<Credential | null>();

  constructor(store: CloudflareCredentialStore, client: CloudflareClient) {
    this.store = store;
    this.client = client;
  }

  /** Returns the test of whether nobody has taken over since. Work asks it again after every wait. */
  watch(): () => boolean {
    const generation = this.#generation;
    return () => generation === this.#generation;
  }

  /** Voids all work in flight. */
  takeOver(): () => boolean {
    this.#generation++;
    return this.watch();
  }

  async load(): Promise<void> {
    if (this.#isLoaded) return;
    await this.#load.run(undefined, () =>
      this.store.read().then(
        (credential) => this.adopt(credential),
        () => {
          this.snapshot = errorSnapshot();
        },
      ),
    );
  }

  /** Puts the credential in force and shows it, with its capabilities unknown. */
  adopt(credential: Credential | null): void {
    this.credential = credential;
    this.#isLoaded = true;
    const accounts = credential?.accounts ?? [];
    const account = accounts.find(({ id }) => id === credential?.accountId) ?? null;
    const phase = account ? "connected" : accounts.length > 1 ? "select-account" : "disconnected";
    this.snapshot = { ...disconnectedCloudflare(), phase, account, accounts };
  }

  /** Stores the credential that is in force when the write has its turn. */
  save(): Promise<void> {
    return this.queueStorage(() => (this.credential ? this.store.write(this.credential) : this.store.clear()));
  }

  /** Returns the credential if the API refuses it. */
  async updateCapabilities(): Promise<Credential | null> {
    const { credential } = this;
    if (!credential?.accountId) return null;
    const isCurrent = this.watch();
    const { capabilities, isRefused } = await this.client.probeCapabilities(credential);
    if (!isCurrent() || this.credential !== credential) return null;
    this.snapshot = { ...this.snapshot, capabilities, checkedAt: new Date(this.client.now()).toISOString() };
    return isRefused ? credential : null;
  }

  /** The credential, renewed if it is about to expire. */
  async validCredential(): Promise<Credential | null> {
    await this.load();
    const { credential } = this;
    if (!credential || credential.expiresAt - this.client.now() > RENEW_AHEAD_MS) return credential;
    return this.renew(credential);
  }

  /** Forgets a credential whose renewal is refused. */
  renew(credential: Credential): Promise<Credential | null> {
    return this.#renewal.run(undefined, () => this.#renew(credential));
  }

  async #renew({ refreshToken }: Credential): Promise<Credential | null> {
    const isCurrent = this.watch();
    const answer = await this.client
      .requestTokens({ grant_type: "refresh_token", refresh_token: refreshToken })
      .catch(() => null);
    if (answer && !isCurrent() && !answer.tokens) return null;
    if (answer?.status === 400 || answer?.status === 401) return this.#forget();
    if (!answer?.tokens) {
      if (isCurrent()) this.snapshot = errorSnapshot();
      throw new CloudflareConnectorError();
    }
    if (this.credential?.refreshToken !== refreshToken) return null;
    // Kept even if somebody has taken over meanwhile: the old refresh token is used up.
    const renewed = { ...this.credential, ...answer.tokens };
    this.credential = renewed;
    this.renewed.emit(renewed);
    try {
      await this.save();
    } catch {
      // It stays in memory, and serves the next call.
      return null;
    }
    if (!isCurrent() || this.credential !== renewed) return null;
    this.adopt(renewed);
    return renewed;
  }

  async #forget(): Promise<null> {
    this.takeOver();
    this.adopt(null);
    this.renewed.emit(null);
    // A file that stays holds only a dead token.
    await this.save().catch(() => {});
    return null;
  }
}
