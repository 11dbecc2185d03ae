import { getProviderDefinition, type ProviderStyle } from "../../../shared/providers/provider-definitions.ts";
import type { ProviderConfig } from "../../../shared/providers/provider-settings.ts";

type Headers = Record<string, string>;

/** Without a key there is no header at all, not even that of the version. */
export function applyAnthropicAuthHeaders(headers: Headers, provider: ProviderConfig): Headers {
  if (!provider.apiKey) return headers;
  if (provider.anthropicAuthHeader === "bearer" || isLogin(provider)) applyBearerHeader(headers, provider);
  else headers["x-api-key"] = provider.apiKey;
  headers["anthropic-version"] = "2023-06-01";
  return headers;
}

export function applyBearerHeader(headers: Headers, provider: ProviderConfig): Headers {
  if (provider.apiKey) headers.authorization = isLogin(provider) ? provider.apiKey : `Bearer ${provider.apiKey}`;
  return headers;
}

/** A login from the provider's address stands in the key's place. */
const isLogin = ({ apiKey }: ProviderConfig) => apiKey.startsWith("Basic ");

/** Tells a provider that lists its callers who is calling. */
export function applyAttributionHeaders(headers: Headers, provider: ProviderConfig): Headers {
  if (provider.kind === "openrouter") {
    headers["http-referer"] = "http://localhost/corvanta";
    headers["x-title"] = "Corvanta";
  }
  return headers;
}

/** The headers of a request that is answered with one JSON document. */
export function structuredHeaders(provider: ProviderConfig, requestProtocol?: ProviderStyle): Headers {
  const headers: Headers = { "content-type": "application/json", accept: "application/json" };
  const protocol = requestProtocol ?? getProviderDefinition(provider.kind).compatibleStyle;
  if (protocol === "anthropic") applyAnthropicAuthHeaders(headers, provider);
  else applyBearerHeader(headers, provider);
  return applyAttributionHeaders(headers, provider);
}
