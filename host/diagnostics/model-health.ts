// The route's status only says that the settings are complete. Whether the model answers is known from the last request.
import type { ProviderRuntimeStatus } from "../../shared/session/workbench-records.ts";
import { nowIso } from "../core/clock.ts";
import type { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import { hasLostConnection, type ProviderCompletion } from "../providers/service/provider-completion.ts";

export function noteModelOutcome(host: CorvantaBackendHost, completion: ProviderCompletion): void {
  // The server's own words stay out: users copy the diagnostics for others to read.
  const summary = hasLostConnection(completion)
    ? "The last request could not reach the model service, or was cut off."
    : "The last request to the model service failed.";
  host.lastModelFailure = completion.reason === "provider_request_failed" ? { summary, lastCheckedAt: nowIso() } : null;
}

export function modelHealth({
  providerRuntimeStatus: status,
  lastModelFailure,
}: CorvantaBackendHost): ProviderRuntimeStatus {
  if (!lastModelFailure || !status.healthy || status.reason !== "live") return status;
  return { ...status, ...lastModelFailure, healthy: false };
}
