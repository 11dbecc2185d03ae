// What web searches and page fetches have in common.
import type { WebToolSettings } from "../../../shared/providers/provider-settings.ts";
import type { ProviderService } from "../service/provider-service.ts";
import { isTransientWebFailure } from "../transient-failure.ts";
import { abortableDelay, ROUTE_RETRY_DELAYS_MS } from "../transport/request-time.ts";
import { networkRestrictionsActive, type WebPolicy } from "../web/native/web-target-policy.ts";

export interface WebRequestOptions {
  /** For one attempt. */
  timeoutMs?: number;
  /** The waits between the attempts, so there is one attempt more than there are delays. */
  retryDelaysMs?: readonly number[];
  /** Holds where the service has no policy of its own. */
  securityPolicy?: WebPolicy;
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

/** The relay when it is to be asked. It follows redirects by itself, so no rule of the person would hold there. */
export function usableRelay(service: ProviderService, policy: WebPolicy | undefined): WebToolSettings | undefined {
  const { webTools } = service.getSettings();
  const isUsable = webTools.enabled && webTools.relayBaseUrl !== "" && !networkRestrictionsActive(policy?.());
  return isUsable ? webTools : undefined;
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
