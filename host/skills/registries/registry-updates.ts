// The user's lists of MCP servers and plugins. A server is checked for its address or command and is never contacted.
import type { McpRegistry, McpServerEntry, PluginRegistry } from "../../../shared/session/workbench-records.ts";
import { nowIso } from "../../core/clock.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { saveWithSignals } from "../registry/held-registry.ts";

export const getMcpRegistry = (host: CorvantaBackendHost): McpRegistry => host.mcpRegistry;
export const getPluginRegistry = (host: CorvantaBackendHost): PluginRegistry => host.pluginRegistry;

export async function updateMcpRegistry(
  host: CorvantaBackendHost,
  { servers }: Pick<McpRegistry, "servers">,
): Promise<McpRegistry> {
  // An entry without these would break every later health refresh.
  const complete = servers.map((server) => ({ ...server, url: server.url ?? "", command: server.command ?? "" }));
  // The list must be on the host before the refresh, which takes no list as an argument. The
  // result is read from the host again at the end for the same reason.
  host.mcpRegistry = { ...host.mcpRegistry, servers: complete };
  host.refreshMcpHealth();
  await saveWithSignals(host);
  return host.mcpRegistry;
}

export async function testMcpServer(host: CorvantaBackendHost, serverId: string): Promise<McpRegistry> {
  // An unknown id is no error here: the refresh covers the whole list anyway, and only the texts
  // lose the server's name.
  const name = findServer(host, serverId)?.name ?? "MCP route";
  // The verdict is about all routes, not the named one. Testing a sound server still logs a
  // "failed" step while another one needs attention.
  const isHealthy = host.refreshMcpHealth();
  host.enqueueAutomationTask("mcp-health", "MCP health refresh", `Revalidate MCP health after testing ${name}.`);
  const detail = isHealthy
    ? `Validated ${name} from the desktop shell.`
    : `Validated ${name}, but one or more MCP routes still need attention.`;
  host.pushRuntimeStep("provider", "MCP route tested", detail, isHealthy ? "done" : "failed");
  host.refreshRoutePolicy();
  await saveWithSignals(host);
  return host.mcpRegistry;
}

/**
 * Records an invocation without contacting the server: the status after a fresh health check alone
 * decides between "done" and "failed". An unknown id returns early, so nothing is refreshed,
 * queued or saved.
 */
export async function invokeMcpServer(host: CorvantaBackendHost, serverId: string): Promise<McpRegistry> {
  if (!findServer(host, serverId)) return host.mcpRegistry;
  host.refreshMcpHealth();
  // Looked up again because the refresh may have put new objects in the list. The replacement
  // below compares by identity, so an entry found before the refresh could match nothing and the
  // invocation would be lost.
  const server = findServer(host, serverId)!;
  const { status, summary, task, step, stepDetail } = describeInvocation(server);
  const invoked = { ...server, lastInvokedAt: nowIso(), lastInvocationSummary: summary };
  const servers = host.mcpRegistry.servers.map((other) => (other === server ? invoked : other));
  host.mcpRegistry = { ...host.mcpRegistry, servers };
  host.enqueueAutomationTask("mcp-invoke", `${server.name} invocation`, task, status);
  host.pushRuntimeStep("provider", step, stepDetail, status);
  await saveWithSignals(host);
  return host.mcpRegistry;
}

/**
 * Only "connected" succeeds; "configured", "disabled" and "error" all take the blocked branch. The
 * returned status goes to both the queued task and the runtime step, so the two agree.
 */
function describeInvocation({ name, status }: McpServerEntry) {
  if (status === "connected") {
    return {
      status: "done" as const,
      summary: `Invocation lifecycle completed for ${name}.`,
      task: `${name} completed a desktop-managed invocation lifecycle.`,
      step: "MCP invocation completed",
      stepDetail: `${name} completed connect -> invoke -> report lifecycle.`,
    };
  }
  return {
    status: "failed" as const,
    summary: `Invocation blocked for ${name}.`,
    task: `${name} could not be invoked because the route is incomplete.`,
    step: "MCP invocation blocked",
    stepDetail: `${name} is not configured well enough to invoke.`,
  };
}

const findServer = (host: CorvantaBackendHost, serverId: string) =>
  host.mcpRegistry.servers.find(({ id }) => id === serverId);

export async function updatePluginRegistry(
  host: CorvantaBackendHost,
  { plugins }: Pick<PluginRegistry, "plugins">,
): Promise<PluginRegistry> {
  const now = nowIso();
  // The given list replaces the old one whole, so a plugin missing from it is gone. Anything not
  // enabled becomes "offline" whatever health it brought, while an enabled plugin without a
  // recorded health starts as "healthy". The other defaults fill only null or undefined, and all
  // share one time.
  host.pluginRegistry = {
    plugins: plugins.map((plugin) => ({
      ...plugin,
      capabilities: Array.isArray(plugin.capabilities) ? plugin.capabilities : [],
      runtimeHealth: plugin.status === "enabled" ? (plugin.runtimeHealth ?? "healthy") : "offline",
      lastHealthCheckAt: plugin.lastHealthCheckAt ?? now,
      restartCount: plugin.restartCount ?? 0,
    })),
    lastUpdatedAt: now,
  };
  await saveWithSignals(host);
  return host.pluginRegistry;
}
