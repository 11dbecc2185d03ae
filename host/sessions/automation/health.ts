// Checks that read the settings alone and contact no server.
import type { McpServerEntry, ProviderRuntimeStatus } from "../../../shared/session/workbench-records.ts";
import { nowIso } from "../../core/clock.ts";
import { createDefaultAccountAuthState } from "../../core/records/workbench-policies.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/**
 * Replaces the whole status, so nothing of the former check survives. The route policy reads the
 * healthy flag from it but is not recomputed here.
 */
export function refreshProviderStatus(host: CorvantaBackendHost): ProviderRuntimeStatus {
  host.providerRuntimeStatus = {
    ...host.providerService.testActiveRoute(host.developerSettings),
    lastCheckedAt: nowIso(),
  };
  return host.providerRuntimeStatus;
}

/** Returns true when no enabled server lacks its address or command. */
export function refreshMcpHealth(host: CorvantaBackendHost): boolean {
  const now = nowIso();
  // The fresh status, error and time come after the stored fields in the spread and so win over
  // them.
  const servers = host.mcpRegistry.servers.map((server) => ({ ...server, ...mcpStatusOf(server), lastCheckedAt: now }));
  host.mcpRegistry = { ...host.mcpRegistry, servers, lastUpdatedAt: now };
  // Disabled servers do not count against the result, and an empty registry gives true.
  return servers.every(({ status }) => status !== "error");
}

function mcpStatusOf({
  enabled,
  transport,
  url,
  command,
}: McpServerEntry): Pick<McpServerEntry, "status" | "errorMessage"> {
  if (!enabled) return { status: "disabled", errorMessage: null };
  // Any transport other than "http" is judged by its command. A value of blanks alone counts as
  // missing.
  if ((transport === "http" ? url : command).trim()) return { status: "connected", errorMessage: null };
  const errorMessage =
    transport === "http"
      ? "Base URL is required before this MCP route can connect."
      : "Command is required before this MCP route can connect.";
  return { status: "error", errorMessage };
}

/** Returns the line that the page shows. */
export function syncAccountUsage(host: CorvantaBackendHost): string {
  const { mode, connectedProviderId, connectedLabel, quotaRemaining } = host.accountAuth;
  // Without a connected provider the account state is reset to its defaults, not just left as it
  // was.
  if (mode !== "connected" || !connectedProviderId) {
    const message = "No connected provider route is available for account sync.";
    host.accountAuth = createDefaultAccountAuthState();
    host.pushRuntimeStep("provider", "Account sync skipped", message, "failed");
    return message;
  }
  // Every sync takes 3 off the quota and stops at 0: an unknown quota counts as 100 and becomes
  // 97, while 2 becomes 0. The new object replaces the old one, and the label and summary take the
  // route policy as it stands now.
  host.accountAuth = {
    ...host.accountAuth,
    lastSyncAt: nowIso(),
    usageSource: "local",
    quotaRemaining: Math.max((quotaRemaining ?? 100) - 3, 0),
    quotaLabel: host.routePolicy.quotaState === "watch" ? "Watch local quota" : "Advisory local quota",
    usageSummary: `${connectedLabel} refreshed local usage state. Route policy is ${host.routePolicy.mode}.`,
  };
  host.pushRuntimeStep(
    "provider",
    "Account usage synced",
    `${connectedLabel} refreshed local account usage state.`,
    "done",
  );
  return `${connectedLabel} usage state was refreshed locally.`;
}
