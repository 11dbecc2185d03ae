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
  readonly #checks = new SingleFlight<void, string>();

  constructor(dependencies: BrokerDependencies) {
    this.#dependencies = dependencies;
  }

  ensure(capabilities: readonly FeishuCapability[]): Promise<void> {
    const { readScopes, authorizeDomains } = this.#dependencies;
    return this.#checks.run([...new Set(capabilities)].sort().join(","), async () => {
      if (areGranted(capabilities, await readScopes())) return;
      await authorizeDomains(capabilities.flatMap((capability) => AUTH_DOMAINS[capability]));
      if (!areGranted(capabilities, await readScopes())) throw new FeishuConnectorError("FEISHU_PERMISSION_REQUIRED");
    });
  }
}
