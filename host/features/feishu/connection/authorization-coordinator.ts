import { createSerialQueue } from "../../../../shared/serial-queue.ts";
import { SingleFlight } from "../../../core/single-flight.ts";
import { LarkRefusal } from "../client/failure.ts";
import { authenticationError } from "../errors.ts";
import type { LarkConfigurationService } from "./configuration.ts";
import type { FeishuConnectionService } from "./connection-service.ts";
import { type AuthorizationDomain, authorizationDomainKey, type FeishuAuthorizationStatus } from "./status.ts";

export interface AuthorizationDependencies {
  connection: FeishuConnectionService;
  configuration: LarkConfigurationService;
  lifetime: AbortSignal;
  /** Is told of every completed authorization before its caller is. */
  onAuthorized(status: FeishuAuthorizationStatus): Promise<void>;
}

const newGeneration = () => ({
  stop: new AbortController(),
  connects: new SingleFlight<FeishuAuthorizationStatus, string>(),
});

/** Takes the user through one authorization at a time. Requests for the same domains share one. */
export class FeishuAuthorizationCoordinator {
  readonly #dependencies: AuthorizationDependencies;
  readonly #enqueue = createSerialQueue();
  #generation = newGeneration();

  constructor(dependencies: AuthorizationDependencies) {
    this.#dependencies = dependencies;
  }

  /** Fires when the user cancels. Whoever prepares an authorization takes it at the start, and gives up when it does. */
  get cancelled(): AbortSignal {
    return this.#generation.stop.signal;
  }

  async connect(domains: readonly AuthorizationDomain[]): Promise<FeishuAuthorizationStatus> {
    const key = authorizationDomainKey(domains);
    const { stop, connects } = this.#generation;
    const signal = AbortSignal.any([stop.signal, this.#dependencies.lifetime]);
    return connects.run(key, () =>
      this.#enqueue(() => this.#authorize(key, signal)).catch((error) => {
        throw signal.aborted ? authenticationError("lark-authorization-cancelled") : error;
      }),
    );
  }

  /** Is never queued, so it also ends a connect that waits for the user, and that connect's process. */
  disconnect(): Promise<void> {
    this.#generation.stop.abort();
    this.#generation = newGeneration();
    return this.#dependencies.connection.disconnect();
  }

  async #authorize(domainKey: string, signal: AbortSignal): Promise<FeishuAuthorizationStatus> {
    const { connection, configuration, onAuthorized } = this.#dependencies;
    signal.throwIfAborted();
    await configuration.ensureConfigured(signal);
    // An attempt on disk is now one of a process that has ended, and would refuse this one until it expires.
    await connection.disconnect();
    try {
      const actionId = await connection.authorizeDomains(domainKey, signal).catch(async (error) => {
        if (!(error instanceof LarkRefusal && error.isUnsent)) throw error;
        await configuration.configureAnew(signal);
        return connection.authorizeDomains(domainKey, signal);
      });
      const status = await connection.consumeAuthorizationAction(actionId, signal);
      signal.throwIfAborted();
      await onAuthorized(status);
      return status;
    } catch (error) {
      // The first failure is the one to report, and the next authorization clears the attempt anyway.
      await connection.disconnect().catch(() => {});
      throw error;
    }
  }
}
