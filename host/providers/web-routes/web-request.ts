// What web searches and page fetches have in common.
import type { WebToolSettings } from "../../../shared/providers/provider-settings.ts";
import { RelayUnavailableError } from "../relay/relay-errors.ts";
import type { ProviderService } from "../service/provider-service.ts";
import { isTransientWebFailure } from "../transient-failure.ts";
import { abortableDelay, ROUTE_RETRY_DELAYS_MS } from "../transport/http/request-time.ts";
import { networkRestrictionsActive, type WebPolicy } from "../web/native/web-target-policy.ts";

export interface WebRequestOptions {
  /** For one attempt. */
  timeoutMs?: number;
  /** The waits between the attempts, so there is one attempt more than there are delays. */
  retryDelaysMs?: readonly number[];
  /** Holds where the service has no policy of its own. */
  securityPolicy?: WebPolicy;
  /** What the user wrote. Only a local or private host that it names, or that a rule allows, is fetched. */
  personText?: string;
}

/** What a web operation found, with the name of who found it. */
export interface LabelledResult<Result> {
  providerLabel: string;
  result: Result;
}

export const RELAY_PROVIDER_LABEL = "Corvanta relay";

export function webPolicy(service: ProviderService, options: WebRequestOptions): WebPolicy | undefined {
  return service.webSecurityPolicy ?? options.securityPolicy;
}

/**
 * Asks the relay where there is one; the answer is nothing when it can't serve. It follows redirects by itself, so it is
 * left out where rules of the user hold.
 */
export async function askRelay<Answer>(
  service: ProviderService,
  policy: WebPolicy | undefined,
  request: (relay: WebToolSettings) => Promise<Answer>,
): Promise<Answer | undefined> {
  const { webTools } = service.getSettings();
  if (!webTools.enabled || !webTools.relayBaseUrl || networkRestrictionsActive(policy?.())) return undefined;
  try {
    return await request(webTools);
  } catch (error) {
    if (!(error instanceof RelayUnavailableError)) throw error;
    console.warn(`The relay is unavailable, so the web is asked directly: ${error.message}`);
    return undefined;
  }
}

export async function retryWebRequest<Answer>(
  request: () => Promise<Answer>,
  retryDelaysMs: readonly number[] = ROUTE_RETRY_DELAYS_MS,
): Promise<Answer> {
  for (const delay of retryDelaysMs) {
    try {
      return await request();
    } catch (failure) {
      if (!isTransientWebFailure(failure)) throw failure;
      await abortableDelay(delay);
    }
  }
  return request();
}
