/*
 * Turns the host's current state into a flat list of title and value pairs, with each value
 * already formatted as text. The permission policy is refreshed first; then counts are derived
 * from the automation queue and the two registries, and small helpers choose the wording of the
 * provider and source lines. The list keeps the order in which the titles stand in the object
 * literal.
 */
import type { WorkbenchSignal } from "../../../shared/session/workbench-records.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { describeProviderRoute } from "../../providers/settings/route-description.ts";

/** The status lines of the workbench, after the given prompt. The caller stores them as `signals`. */
export function buildSignals(host: CorvantaBackendHost, prompt: string): WorkbenchSignal[] {
  // Has to come before the host is destructured: a refresh that replaces the policy object would
  // otherwise leave the older one in hand.
  host.refreshPermissionPolicy();
  // Having no session is fine: the thread lines then read "draft" and "0 saved".
  const session = host.sessions.get(host.sessionScopedStateId() ?? "");
  const { runtimeSummary, permissionPolicy, routePolicy, accountAuth } = host;
  const { servers } = host.mcpRegistry;
  const { plugins } = host.pluginRegistry;
  const queuedTasks = host.automationQueue.filter(({ status }) => status === "queued").length;
  const connectedServers = servers.filter(({ status }) => status === "connected").length;
  const enabledServers = servers.filter(({ enabled }) => enabled).length;
  const enabledPlugins = plugins.filter(({ status }) => status === "enabled").length;

  // The titles are keys, so a repeated one would replace the earlier line. The focus line keeps at
  // most five words: " fix the login page for me" becomes "fix the login page for", and a blank
  // prompt becomes "Idle".
  const values: Record<string, string> = {
    "Runtime phase": runtimeSummary.currentPhase,
    "Next step": runtimeSummary.nextStep,
    "Thread lifecycle": session?.lifecycleState ?? "draft",
    "Checkpoint stack": `${session?.checkpoints.length ?? 0} saved`,
    "UI mode": "Chat Workbench",
    "Scope package": "Package 2",
    Workspace: host.activeProject.path || "Not selected",
    "Latest focus": prompt.trim().split(/\s+/, 5).join(" ") || "Idle",
    "Developer mode": host.developerSettings.enabled ? "Enabled" : "Default off",
    "Provider route": providerRoute(host),
    "Provider status": providerStatus(host),
    "Instruction sources": loadedSources(host.workspaceInstructionSources),
    "Memory sources": loadedSources(host.workspaceMemorySources),
    "Commit helper": host.commitHelper.canCommit ? "Ready" : "Waiting for changes",
    Approval: host.pendingApproval?.title ?? "None pending",
    "Approval history": `${host.approvalHistory.length} recorded`,
    Policy: `${permissionPolicy.guardedActionCount} guarded / ${permissionPolicy.lastDecision}`,
    "Automation queue": `${queuedTasks} queued / background ${host.backgroundAutomationBusy ? "running" : "idle"}`,
    "MCP registry": `${connectedServers} healthy / ${enabledServers} enabled`,
    Plugins: `${enabledPlugins} enabled / ${plugins.length} visible`,
    "Route policy": `${routePolicy.mode} / ${routePolicy.quotaState}`,
    Account: `${accountAuth.connectedLabel} / ${accountAuth.quotaLabel}`,
  };
  return Object.entries(values).map(([title, value]) => ({ title, value }));
}

function providerRoute({ providerRuntimeStatus, providerSettings }: CorvantaBackendHost): string {
  // A label from the runtime status wins; the settings are described only when there is none.
  if (providerRuntimeStatus.routeLabel) return providerRuntimeStatus.routeLabel;
  const { configured, label, detail } = describeProviderRoute(providerSettings);
  return configured ? `${label} / ${detail}` : "Local runbook fallback";
}

function providerStatus({ providerRuntimeStatus: { healthy, mode } }: CorvantaBackendHost): string {
  // Health is judged before the mode, so an unhealthy fallback asks for attention too.
  if (!healthy) return "Attention required";
  return mode === "provider" ? "Live route healthy" : "Fallback ready";
}

function loadedSources({ length }: readonly string[]): string {
  return length > 0 ? `${length} loaded` : "none";
}
