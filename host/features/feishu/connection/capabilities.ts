import gateway from "../../../../resources/gateway.json" with { type: "json" };
import { SingleFlight } from "../../../core/single-flight.ts";
import { FeishuConnectorError } from "../errors.ts";
import type { AuthorizationDomain } from "./status.ts";

/** Groups of scopes. One granted scope of each group is enough. */
const REQUIRED_SCOPES = gateway.feishu.requiredScopes;
export type FeishuCapability = keyof typeof REQUIRED_SCOPES;

const AUTH_DOMAINS: Record<FeishuCapability, AuthorizationDomain[]> = {
  calendar: ["calendar"],
  tasks: ["task"],
  task_changes: ["task"],
  document_search: ["docs"],
  document_read: ["docs"],
  document_create: ["docs"],
};

export function areGranted(capabilities: readonly FeishuCapability[], scopes: readonly string[]): boolean {
  const groups = capabilities.flatMap((capability) => REQUIRED_SCOPES[capability]);
  return groups.every((group) => group.some((scope) => scopes.includes(scope)));
}

export interface BrokerDependencies {
  readScopes(): Promise<string[]>;
  authorizeDomains(domains: AuthorizationDomain[]): Promise<unknown>;
}

/** Asks the user for a feature's permissions when it is first used. */
export class FeishuCapabilityBroker {
  readonly #dependencies: BrokerDependencies;
  readonly #checks = new SingleFlight<boolean, string>();
  readonly #authorizations = new SingleFlight<void, string>();

  constructor(dependencies: BrokerDependencies) {
    this.#dependencies = dependencies;
  }

  /** The check may have to download the client first. For a caller who has given up by then no page opens. */
  async ensure(capabilities: readonly FeishuCapability[], signal: AbortSignal): Promise<void> {
    const { readScopes, authorizeDomains } = this.#dependencies;
    const key = [...new Set(capabilities)].sort().join(",");
    const areThere = async () => areGranted(capabilities, await readScopes());
    if (await this.#checks.run(key, areThere)) return;
    signal.throwIfAborted();
    await this.#authorizations.run(key, async () => {
      await authorizeDomains(capabilities.flatMap((capability) => AUTH_DOMAINS[capability]));
      if (!(await areThere())) throw new FeishuConnectorError("FEISHU_PERMISSION_REQUIRED");
    });
  }
}
