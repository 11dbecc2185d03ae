// The workbench's own records as they stand before anything was connected or tried.
import type {
  AccountAuthState,
  PermissionPolicySummary,
  RoutePolicy,
} from "../../../shared/session/workbench-records.ts";

/** Also what an account that was disconnected leaves behind. */
export const createDefaultAccountAuthState = (): AccountAuthState => ({
  mode: "local-shell",
  connectedProviderId: null,
  connectedLabel: "Local shell only",
  lastSyncAt: null,
  usageSource: "local",
  identityLabel: "Corvanta local shell",
  quotaLabel: "Local advisory quota",
  quotaRemaining: null,
  usageSummary: "No provider-backed account is connected yet.",
});

/**
 * Each call returns a new object, so changing one policy leaves the others alone. The summary,
 * advisory and fallback texts are fixed and not derived from the flags, so whoever changes a flag
 * has to adapt the wording too.
 */
export const createDefaultRoutePolicy = (): RoutePolicy => ({
  mode: "local-first",
  fallbackAllowed: true,
  retryOnProviderFailure: true,
  verificationRequiresCleanRetry: true,
  summary: "Local-first routing with allowed fallback and safe verification retries.",
  preferredProviderId: null,
  quotaState: "healthy",
  advisory: "Local planner remains primary until a healthy live provider is fully configured.",
  nextFallback: "Use the local planner and verification-safe retries.",
});

/**
 * The last decision starts as the word "none", not as null. The summary is a fixed sentence that
 * doesn't follow the counts, so both need to be set when the state changes.
 */
export const createDefaultPermissionPolicy = (): PermissionPolicySummary => ({
  summary: "Current runbook actions are safe to execute immediately.",
  guardedActionCount: 0,
  pendingApprovals: 0,
  lastDecision: "none",
  safeRetryEnabled: true,
});
