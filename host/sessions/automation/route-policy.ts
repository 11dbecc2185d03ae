// How well the providers have answered, as the workbench shows it. None of this steers a model call.
import type { ProviderUsageRecord, RoutePolicy } from "../../../shared/session/workbench-records.ts";
import { nowIso } from "../../core/clock.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/**
 * Shares of failures and fallbacks among the requests. They are compared with >=, so exactly 0.35
 * is already "watch".
 */
const WATCH_RATIO = 0.35;
const FAILING_RATIO = 0.6;
const FAILING_COUNT = 3;

type Counters = Pick<ProviderUsageRecord, "requestCount" | "successCount" | "failureCount" | "fallbackCount">;

/**
 * Shared by all providers without a record, so it must not be changed in place.
 */
const unused: Counters = { requestCount: 0, successCount: 0, failureCount: 0, fallbackCount: 0 };

export function recordProviderUsage(
  host: CorvantaBackendHost,
  providerId: string | null | undefined,
  outcome: "success" | "failure" | "fallback",
): void {
  if (!providerId) return;
  const before = usageOf(host, providerId);
  // A copy, so that the increment below touches neither the stored record nor the shared zero
  // counters.
  const counters = { ...before, requestCount: before.requestCount + 1 };
  // The outcome names its counter: "fallback" raises fallbackCount. Each call raises requestCount
  // and exactly one other.
  counters[`${outcome}Count`] += 1;
  const record = { ...counters, providerId, lastUsedAt: nowIso(), lastOutcome: outcome, health: healthOf(counters) };
  // The provider used last comes first, and its old record is dropped, so it has one record only.
  // The policy reads this list and must be refreshed afterwards.
  host.providerUsage = [record, ...host.providerUsage.filter((other) => other.providerId !== providerId)];
  refreshRoutePolicy(host);
}

export function refreshRoutePolicy(host: CorvantaBackendHost): void {
  const { providers, activeProviderId } = host.providerSettings;
  // The first enabled provider steps in only when the active id matches none. An active provider
  // that is disabled is still chosen, and then closes the route below.
  const provider = providers.find(({ id }) => id === activeProviderId) ?? providers.find(({ enabled }) => enabled);
  const { enabled, allowList } = host.developerSettings;
  const isRouteEnabled = enabled && allowList.providerSettings && provider?.enabled;
  const quotaState = quotaStateOf(usageOf(host, provider?.id));
  // A quota state of "watch" keeps the provider preferred and changes only the advice.
  const isPreferred = isRouteEnabled && host.providerRuntimeStatus.healthy && quotaState !== "exhausted";
  const name = provider?.name || "Active provider";

  const always = {
    fallbackAllowed: true,
    retryOnProviderFailure: true,
    verificationRequiresCleanRetry: true,
    quotaState,
  };
  host.routePolicy = isPreferred
    ? {
        ...always,
        mode: "provider-first",
        preferredProviderId: provider.id,
        summary: `Provider-first using ${provider.name || "configured provider"} with automatic safe fallback.`,
        advisory:
          quotaState === "watch"
            ? `${name} is live but should be watched for fallback churn.`
            : `${name} is healthy and remains the preferred live route.`,
        nextFallback: "Fallback to the local planner if the next live request or verification pass fails.",
      }
    : {
        ...always,
        mode: "local-first",
        preferredProviderId: null,
        summary: "Local-first routing with automatic fallback when live provider routing is unavailable.",
        advisory: isRouteEnabled
          ? `${name} is configured, but the shell should bias back to local-first until the route stabilizes.`
          : "Provider routing is gated or incomplete, so the shell should stay local-first.",
        nextFallback:
          "Keep local planner primary, then retry the configured provider only after a safe verification path is available.",
      };
  host.refreshPermissionPolicy();
}

function usageOf(host: CorvantaBackendHost, providerId: string | undefined): Counters {
  return host.providerUsage.find((usage) => usage.providerId === providerId) ?? unused;
}

/**
 * Fallbacks weigh as much as failures: 1 of each in 5 requests gives 0.4, which is "watch". The
 * lower bound of 1 gives an unused provider 0 instead of NaN.
 */
function instabilityOf({ requestCount, failureCount, fallbackCount }: Counters): number {
  return (failureCount + fallbackCount) / Math.max(requestCount, 1);
}

/**
 * Three failures are enough whatever the ratio, and the count never falls here: 3 failures among
 * 100 requests still mean "degraded".
 */
function healthOf(usage: Counters): ProviderUsageRecord["health"] {
  if (usage.failureCount >= FAILING_COUNT || instabilityOf(usage) >= FAILING_RATIO) return "degraded";
  return instabilityOf(usage) >= WATCH_RATIO ? "watch" : "healthy";
}

/** More lenient than the health: a provider that has ever answered is judged by its ratio alone. */
function quotaStateOf(usage: Counters): RoutePolicy["quotaState"] {
  // With 3 failures and 3 successes the ratio is 0.5, so the quota is at "watch" while the health
  // is "degraded".
  const neverAnswered = usage.failureCount >= FAILING_COUNT && usage.successCount === 0;
  if (neverAnswered || instabilityOf(usage) >= FAILING_RATIO) return "exhausted";
  return instabilityOf(usage) >= WATCH_RATIO ? "watch" : "healthy";
}
