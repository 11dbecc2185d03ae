/*
 * Fetches a site's model list and sorts what can go wrong into three stages: no connection, a
 * refusing status, an unreadable body. Each stage throws the same error class with its own code,
 * so callers can tell them apart without parsing messages.
 */
import { type VelmoraSiteId, velmoraSite } from "../../../shared/account/sites.ts";
import { type RefusalCode, statusCode } from "../access/account-errors.ts";
import { boundedJson, type GatewayRequestOptions, MODEL_BYTES, openGatewayRequest } from "../access/gateway-request.ts";
import { VelmoraAccountRemoteError } from "./catalog-error.ts";

/**
 * The record type demands a message for every refusal code, so a new code doesn't compile without
 * one.
 */
const refusals: Record<RefusalCode, string> = {
  invalid_api_key: "Velmora rejected the API Key.",
  access_denied: "Velmora access is unavailable.",
  rate_limited: "Velmora access is unavailable.",
  service_unavailable: "Velmora model service is unavailable.",
};

/** Reads the model list of a site as the gateway gives it; whoever asked checks it. */
export function createVelmoraModelFetcher(options: GatewayRequestOptions = {}) {
  return async (apiKey: string, siteId?: VelmoraSiteId): Promise<unknown> => {
    const url = `${velmoraSite(siteId).origin}/v1/models`;
    const { response, deadline } = await openGatewayRequest(url, apiKey, options).catch(() => {
      throw new VelmoraAccountRemoteError("network_unavailable", "Velmora could not be reached.");
    });
    if (!response.ok) {
      // The unread body is given up before throwing, so that it doesn't hold the connection.
      await response.body?.cancel();
      const code = statusCode(response.status);
      throw new VelmoraAccountRemoteError(code, refusals[code], response.status);
    }
    return boundedJson(response, MODEL_BYTES, deadline).catch(() => {
      throw new VelmoraAccountRemoteError("catalog_invalid", "Velmora returned invalid JSON.");
    });
  };
}
