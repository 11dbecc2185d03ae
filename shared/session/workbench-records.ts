// The workbench's own records, which every session response or the bootstrap data show.

export interface WorkbenchSignal {
  title: string;
  value: string;
}

/** Developer mode, and which of its features are on. */
export interface DeveloperSettings {
  enabled: boolean;
  allowList: Record<string, boolean>;
}

/** Which provider account answers, with its advisory quota. */
export interface AccountAuthState {
  mode: "local-shell" | "connected";
  connectedProviderId: string | null;
  connectedLabel: string;
  lastSyncAt: string | null;
  usageSource: string;
  identityLabel: string;
  quotaLabel: string;
  quotaRemaining: number | null;
  usageSummary: string;
}

export interface RoutePolicy {
  mode: "provider-first" | "local-first";
  fallbackAllowed: boolean;
  retryOnProviderFailure: boolean;
  verificationRequiresCleanRetry: boolean;
  summary: string;
  preferredProviderId: string | null;
  quotaState: "healthy" | "watch" | "exhausted";
  advisory: string;
  nextFallback: string;
}

export interface PermissionPolicySummary {
  summary: string;
  /** The suggested actions that would ask the user. */
  guardedActionCount: number;
  pendingApprovals: number;
  /** The newest decision of the approval history. */
  lastDecision: "none" | "pending" | "approved" | "rejected";
  safeRetryEnabled: boolean;
}

export type AutomationTaskKind =
  | "verification"
  | "recovery"
  | "skill-run"
  | "provider-health"
  | "mcp-health"
  | "account-sync"
  | "mcp-invoke"
  | "recurring";

export interface AutomationTask {
  id: string;
  kind: AutomationTaskKind;
  title: string;
  detail: string;
  status: "queued" | "running" | "done" | "failed";
  /** A failed task may be queued again. */
  retryable: boolean;
  attempts: number;
  maxAttempts: number;
  updatedAt: string;
  lastResult: string | null;
}

export interface ProviderUsageRecord {
  providerId: string;
  requestCount: number;
  successCount: number;
  failureCount: number;
  fallbackCount: number;
  lastUsedAt: string | null;
  lastOutcome: "never" | "success" | "failure" | "fallback";
  health: "healthy" | "watch" | "degraded";
}

export interface McpServerEntry {
  id: string;
  name: string;
  transport: "http" | "stdio";
  command: string;
  args: string[];
  url: string;
  enabled: boolean;
  status: "connected" | "error" | "disabled" | "configured";
  notes: string;
  lastCheckedAt: string | null;
  errorMessage: string | null;
  lastInvokedAt: string | null;
  lastInvocationSummary: string | null;
}

export interface McpRegistry {
  servers: McpServerEntry[];
  lastUpdatedAt: string;
}

export interface PluginEntry {
  id: string;
  name: string;
  description: string;
  version: string;
  /** One that is "coming_soon" can't be switched. */
  status: "enabled" | "disabled" | "coming_soon";
  /** "local" marks a plugin that the user added. */
  source: string;
  capabilities: string[];
  runtimeHealth: "healthy" | "degraded" | "offline";
  lastHealthCheckAt: string;
  restartCount: number;
}

export interface PluginRegistry {
  plugins: PluginEntry[];
  lastUpdatedAt: string;
}

/** Where model calls go, as far as the settings tell without asking the network. */
export interface ProviderRouteStatus {
  routeLabel: string;
  reasoningRouteLabel: string;
  visionRouteLabel: string;
  mode: "provider" | "fallback";
  summary: string;
  healthy: boolean;
  /** "disabled" after a reset of the provider route. */
  reason: "live" | "provider_not_selected" | "provider_incomplete" | "disabled";
}

export interface ProviderRuntimeStatus extends ProviderRouteStatus {
  lastCheckedAt: string;
}
