import { practiceKey, type StandInGateway } from "../../dev/gateway/stand-in-gateway.ts";
import type { ProviderConfig } from "../../shared/providers/provider-settings.ts";

/** A user's own provider, behind which the gateway answers. */
export function ownProvider({ origin }: StandInGateway): ProviderConfig {
  return {
    id: "own",
    kind: "openai-compatible",
    name: "Own",
    baseUrl: origin,
    apiKey: practiceKey,
    model: "gpt-6.1-sol",
    enabled: true,
  };
}
