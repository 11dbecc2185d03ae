import { createHash } from "node:crypto";
import type { ProviderConfig } from "../../../shared/providers/provider-settings.ts";
import { isNonBlank } from "../../../shared/rules.ts";
import { normalizeBaseUrl } from "../wire/provider-address.ts";

/** Raised with every change in how tool calls travel, so that no older frozen route is continued. */
const TRANSPORT_TOOL_CONTRACT = "1";

/**
 * Tells whether a provider was reconfigured since a route was frozen. A new key, name, default model or switch does not
 * count. The order of the members is part of every stored fingerprint.
 */
export function buildProviderRouteFingerprint(provider: ProviderConfig): string {
  const { credentialRef, endpointTypes = [], contextWindow, supportsTools, toolContractVersion } = provider;
  const identity = JSON.stringify({
    version: 1,
    kind: provider.kind,
    baseUrl: normalizeBaseUrl(provider.baseUrl),
    anthropicAuthHeader: provider.anthropicAuthHeader ?? "x-api-key",
    credentialRef: trimmedOrNull(credentialRef),
    transportToolContract: TRANSPORT_TOOL_CONTRACT,
    endpointTypes: endpointTypes.map((type) => type.trim().toLowerCase()).sort(),
    contextWindow: Number.isSafeInteger(contextWindow) && contextWindow! > 0 ? contextWindow : null,
    supportsTools: typeof supportsTools === "boolean" ? supportsTools : null,
    toolContractVersion: trimmedOrNull(toolContractVersion),
  });
  return `v1:${createHash("sha256").update(identity).digest("hex")}`;
}

function trimmedOrNull(text: unknown): string | null {
  return isNonBlank(text) ? text.trim() : null;
}
