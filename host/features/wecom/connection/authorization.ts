import { randomUUID } from "node:crypto";
import { mkdir } from "node:fs/promises";
import { isAbsolute, resolve } from "node:path";
import { isWecomAuthorizationRequired } from "../../../../shared/wecom/user-messages.ts";
import { SingleFlight } from "../../../core/single-flight.ts";
import { waitForAbortableProvider } from "../../../core/wait-for-abortable-provider.ts";
import { type authorizationStepCodes, ensure } from "../errors.ts";
import { decodeWecomCommandFailure } from "../runtime/decode-failure.ts";
import type { WecomIdentity } from "../runtime/identity.ts";
import { createWecomCommandRunner, type WecomCommandRunner } from "../runtime/runner.ts";
import {
  accountFingerprintOf,
  bindingOf,
  configRootOf,
  disconnectedFingerprint,
  readActive,
  removeAllLogins,
  removeLogin,
  writeActive,
} from "./binding-file.ts";
import { askWhoami, isLoggedIn, scanQrCode } from "./login-commands.ts";

export interface WecomConnectionStatus {
  connected: boolean;
  /** Changes with every login. It is kept while the login can't be confirmed. */
  fingerprint: string;
  identity?: WecomIdentity;
  errorCode?: string;
}

export interface WecomConnectOptions {
  /** Logs in anew even while connected. */
  force?: boolean | undefined;
  signal?: AbortSignal | undefined;
}

export interface WecomAccess {
  fingerprint: string;
  accountFingerprint: string;
  /** Refuses to run once another login has replaced this one. */
  runner: WecomCommandRunner;
}

interface Dependencies {
  stateRoot: string;
  /** Returns the path of the verified client. */
  runtime(): Promise<string>;
  openAuthorizationUrl(url: string): Promise<void>;
  lifetime?: AbortSignal;
}

type StepCode = (typeof authorizationStepCodes)[number];

/** Its message is the code of the step that failed. */
class WecomAuthorizationError extends Error {}

const cancelled = () => new Error("WeCom authorization cancelled");

const disconnected = (situation: string) => ({ connected: false, fingerprint: disconnectedFingerprint(situation) });

/** Owns the user's one WeCom login. A disconnect begins a new epoch, in which nothing older counts. */
export class WecomAuthorization {
  readonly #dependencies: Dependencies;
  readonly #root: string;
  readonly #statusReads = new SingleFlight<WecomConnectionStatus, number>();
  readonly #attempts = new SingleFlight<WecomConnectionStatus, number>();
  #epoch = 0;
  #epochEnd = new AbortController();
  #cleanedUp: Promise<unknown> = Promise.resolve();
  /** The generation of a login that was scanned, but whose identity couldn't be read yet. */
  #pendingVerification: string | null = null;

  constructor(dependencies: Dependencies) {
    if (!isAbsolute(dependencies.stateRoot)) throw new Error("WeCom authorization state root must be absolute");
    this.#dependencies = dependencies;
    this.#root = resolve(dependencies.stateRoot);
  }

  /** Never fails. */
  async status(): Promise<WecomConnectionStatus> {
    const epoch = this.#epoch;
    const status = await this.#statusReads.run(epoch, () => this.#readStatus());
    return epoch === this.#epoch ? status : disconnected(String(this.#epoch));
  }

  /** The stored login counts as valid until the client has been asked. */
  async storedStatus(): Promise<WecomConnectionStatus> {
    const binding = await readActive(this.#root);
    if (!binding) return disconnected(this.#root);
    return { connected: true, fingerprint: binding.fingerprint, identity: binding.identity };
  }

  async #readStatus(): Promise<WecomConnectionStatus> {
    await this.#cleanedUp;
    const binding = await readActive(this.#root);
    if (!binding) return disconnected(this.#root);
    const { generation, fingerprint } = binding;
    const unconfirmed = { connected: false, fingerprint, identity: binding.identity };
    try {
      const runner = await this.#runnerFor(generation);
      if (!(await isLoggedIn(runner))) return disconnected(generation);
      const { result, identity } = await askWhoami(runner);
      const failure = decodeWecomCommandFailure(result);
      // A client that can't reach the service says nothing of the login.
      if (failure?.code === "WECOM_COMMAND_FAILED") return { ...unconfirmed, errorCode: "WECOM_STATUS_UNAVAILABLE" };
      if (failure) return { ...unconfirmed, errorCode: failure.code };
      const isSame = identity && bindingOf(this.#root, generation, identity).fingerprint === fingerprint;
      return isSame ? { connected: true, fingerprint, identity } : disconnected(generation);
    } catch {
      return { ...unconfirmed, errorCode: "WECOM_STATUS_UNAVAILABLE" };
    }
  }

  async connect(options: WecomConnectOptions = {}): Promise<WecomConnectionStatus> {
    const signal = AbortSignal.any([this.#epochEnd.signal, options.signal].filter((one) => one !== undefined));
    // This and the attempt may have to download the client. That goes on for the next one.
    const status = await waitForAbortableProvider(this.status(), signal).catch(() => {
      throw cancelled();
    });
    if (status.errorCode && !isWecomAuthorizationRequired(status.errorCode)) throw new Error(status.errorCode);
    if (signal.aborted) throw cancelled();
    if (status.connected && !options.force) return status;
    return this.#attempts.run(this.#epoch, () => this.#attempt(signal));
  }

  async #attempt(signal: AbortSignal): Promise<WecomConnectionStatus> {
    async function step<Result>(code: StepCode, work: () => Promise<Result | false | null>): Promise<Result> {
      // The client's own words may hold credentials, so only the step is reported.
      const result = await work().catch(() => null);
      if (signal.aborted) throw cancelled();
      if (result === null || result === false) throw new WecomAuthorizationError(code);
      return result;
    }
    const isScanned = this.#pendingVerification !== null;
    const generation = this.#pendingVerification ?? randomUUID();
    this.#pendingVerification = null;
    const previous = await readActive(this.#root);
    let canBeRechecked = isScanned;
    try {
      const runner = await step("WECOM_AUTH_RUNTIME_PREP", async () => {
        await mkdir(configRootOf(this.#root, generation), { recursive: true, mode: 0o700 });
        return waitForAbortableProvider(this.#runnerFor(generation), signal);
      });
      const { openAuthorizationUrl } = this.#dependencies;
      if (!isScanned) await step("WECOM_AUTH_INIT_QR", () => scanQrCode(runner, signal, openAuthorizationUrl));
      await step("WECOM_AUTH_LOCAL_CONFIRMATION", async () => {
        canBeRechecked = await isLoggedIn(runner, signal);
        return canBeRechecked;
      });
      const { identity: answered } = await step("WECOM_AUTH_CLOUD_IDENTITY", async () => {
        const answer = await askWhoami(runner, signal);
        return answer.result.exitCode === 0 && answer;
      });
      const identity = await step("WECOM_AUTH_IDENTITY_SCHEMA", async () => answered);
      canBeRechecked = false;
      const binding = bindingOf(this.#root, generation, identity);
      await step("WECOM_AUTH_PERSISTENCE", () => writeActive(this.#root, binding));
      // The new login holds even if the old folder can't be removed; a disconnect tries again.
      if (previous) await removeLogin(this.#root, previous.generation).catch(() => {});
      return { connected: true, fingerprint: binding.fingerprint, identity };
    } catch (error) {
      if (canBeRechecked && !signal.aborted) this.#pendingVerification = generation;
      else await removeLogin(this.#root, generation);
      throw error;
    }
  }

  /** Leaves no credentials on disk. */
  async disconnect(): Promise<void> {
    const attempt = this.#attempts.running(this.#epoch);
    this.#epoch += 1;
    this.#epochEnd.abort();
    this.#epochEnd = new AbortController();
    this.#pendingVerification = null;
    // The client of a running attempt could write into its folder again.
    const removal = Promise.allSettled([attempt, this.#cleanedUp]).then(() => removeAllLogins(this.#root));
    this.#cleanedUp = Promise.allSettled([removal]);
    await removal;
  }

  async verifiedAccess(): Promise<WecomAccess> {
    const epoch = this.#epoch;
    const { connected, fingerprint, errorCode } = await this.status();
    if (errorCode) throw new Error(errorCode);
    const currentBinding = async () => {
      const binding = await readActive(this.#root);
      return binding?.fingerprint === fingerprint && epoch === this.#epoch ? binding : null;
    };
    const binding = connected && (await currentBinding());
    ensure(binding, "WECOM_AUTH_REQUIRED");
    const runner = await this.#runnerFor(binding.generation);
    return {
      fingerprint,
      accountFingerprint: accountFingerprintOf(binding.identity),
      runner: {
        async run(args, options) {
          ensure(await currentBinding(), "WECOM_ACCOUNT_CHANGED");
          return runner.run(args, options);
        },
      },
    };
  }

  /** Of the stored login, without asking the client. */
  async storedFingerprint(): Promise<string | null> {
    return (await readActive(this.#root))?.fingerprint ?? null;
  }

  /** Stays the same when the same user and bot log in again. */
  async accountFingerprint(): Promise<string | null> {
    const binding = await readActive(this.#root);
    return binding && accountFingerprintOf(binding.identity);
  }

  async #runnerFor(generation: string): Promise<WecomCommandRunner> {
    const { runtime, lifetime } = this.#dependencies;
    const configRoot = configRootOf(this.#root, generation);
    return createWecomCommandRunner({ executablePath: await runtime(), configRoot, lifetime });
  }
}
