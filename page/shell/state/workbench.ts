/*
 * Builds the starting values for the part of the page's state that holds the host's records, from
 * preferences and registries to logs and the last error. Most records start as null, so readers
 * must cope with that until one is set, while lists and log text start empty and can be read at
 * once. Preferences start from defaults; takeWorkbench replaces them whole with those in the
 * bootstrap data. The casts widen the inferred types: a plain null would give a property that
 * accepts no record later. As a function it gives each caller new lists, so a state made anew
 * doesn't share them with the one before.
 */
import type { BrandAssets } from "../../../bridge/channels/desktop.ts";
import type { CommitHelperState, ExecutionOutline } from "../../../shared/agent/execution-outline.ts";
import {
  createDefaultDesktopPreferences,
  type DesktopPreferences,
} from "../../../shared/preferences/desktop-preferences.ts";
import type { ProviderSettings } from "../../../shared/providers/provider-settings.ts";
import type { DiagnosticsSnapshot } from "../../../shared/session/bootstrap-data.ts";
import type {
  AccountAuthState,
  AutomationTask,
  DeveloperSettings,
  McpRegistry,
  PermissionPolicySummary,
  PluginRegistry,
  ProviderUsageRecord,
  RoutePolicy,
} from "../../../shared/session/workbench-records.ts";
import type { SkillRegistry } from "../../../shared/skills/skill-registry.ts";
import type { ShellInfo } from "../../../shared/window/shell-info.ts";
import type { WorkspaceContext } from "../../../shared/workspace/workspace-context.ts";

/** What went wrong: the words of whoever tried, and the reason. */
export interface RuntimeError {
  lead: string;
  reason: string;
  /** What the user wrote, where the notice is the only place that still has it. */
  unsentText: string;
}

/** The host's own records as it last told them. */
export const workbenchState = () => ({
  preferences: createDefaultDesktopPreferences() as DesktopPreferences,
  brandAssets: null as BrandAssets | null,
  workspaceContext: null as WorkspaceContext | null,
  executionOutline: null as ExecutionOutline | null,
  commitHelper: null as CommitHelperState | null,
  permissionPolicy: null as PermissionPolicySummary | null,
  providerSettings: null as ProviderSettings | null,
  developerSettings: null as DeveloperSettings | null,
  accountAuth: null as AccountAuthState | null,
  mcpRegistry: null as McpRegistry | null,
  pluginRegistry: null as PluginRegistry | null,
  skillRegistry: null as SkillRegistry | null,
  providerUsage: [] as ProviderUsageRecord[],
  routePolicy: null as RoutePolicy | null,
  automationQueue: [] as AutomationTask[],
  diagnostics: null as DiagnosticsSnapshot | null,
  shellInfo: null as ShellInfo | null,
  recentLogs: "",
  lastError: null as RuntimeError | null,
});
