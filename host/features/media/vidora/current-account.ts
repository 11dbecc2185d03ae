// Binds all work with the media site to one gateway key. Each key gets a new `Account`, so that nothing of an old one
// can count for the next.
import { type VelmoraSiteId, velmoraSite } from "../../../../shared/account/sites.ts";
import { velmoraCredentialFingerprint } from "../../../velmora/stores/velmora-credential.ts";
import { SyncError } from "./sync-error.ts";

export interface SiteSession {
  accountId: string;
  cookie: string;
  csrfToken: string;
}

export interface Account {
  readonly fingerprint: string;
  readonly apiKey: string;
  readonly siteId: VelmoraSiteId;
  /** Fires when the account stops being the current one. */
  readonly lifetime: AbortController;
  session?: SiteSession;
  login?: Promise<SiteSession>;
  /** The id that the gateway gave for this key. The site has to agree. */
  verifiedId?: string;
  /** The `eventId` that was last uploaded, by task. */
  readonly uploaded: Map<string, string>;
  nextUploadAt: number;
}

export type ReadCredential = () => Promise<{ apiKey: string; siteId?: string } | null | undefined>;

export class CurrentAccount {
  readonly #readCredential: ReadCredential;
  readonly #signOut: (session: SiteSession) => void;
  #account: Account | undefined;
  #epoch = 0;
  #changing = 0;
  #disposed = false;

  constructor(readCredential: ReadCredential, signOut: (session: SiteSession) => void) {
    this.#readCredential = readCredential;
    this.#signOut = signOut;
  }

  async capture(): Promise<Account> {
    const epoch = this.#epoch;
    if (this.#disposed || this.#changing > 0) throw new SyncError("account_changed");
    const stored = await this.#read();
    if (epoch !== this.#epoch) throw new SyncError("account_changed");
    if (this.#account && this.#account.fingerprint !== stored?.fingerprint) this.#reset();
    if (!stored) throw new SyncError("disconnected");
    this.#account ??= { ...stored, lifetime: new AbortController(), uploaded: new Map(), nextUploadAt: 0 };
    return this.#account;
  }

  check(account: Account): void {
    if (account !== this.#account) throw new SyncError("account_changed");
  }

  /** Also notices a key that was replaced without `change`. */
  async assertCurrent(account: Account): Promise<void> {
    this.check(account);
    const stored = await this.#read();
    this.check(account);
    if (stored?.fingerprint !== account.fingerprint) this.#reset();
    this.check(account);
  }

  async change<Result>(action: () => Promise<Result>): Promise<Result> {
    this.#changing++;
    this.#reset();
    try {
      return await action();
    } finally {
      this.#changing--;
      this.#reset();
    }
  }

  dispose(): void {
    this.#disposed = true;
    this.#reset();
  }

  async #read() {
    const credential = await this.#readCredential();
    if (!credential) return undefined;
    const { apiKey } = credential;
    const siteId = velmoraSite(credential.siteId).id;
    return { apiKey, siteId, fingerprint: velmoraCredentialFingerprint(apiKey, siteId) };
  }

  #reset(): void {
    const ended = this.#account;
    this.#epoch++;
    this.#account = undefined;
    ended?.lifetime.abort();
    if (ended?.session) this.#signOut(ended.session);
  }
}
