import type { PermissionAccessSnapshot, WorkspaceCommandPermissionPolicy } from "../approvals/permission-access.ts";
import type { CompactionSnapshot } from "../context/compaction-snapshot.ts";
import type { ContextBudgetSnapshot } from "../context/context-budget.ts";
import type { MemoryCandidate } from "../context/memory-receipt.ts";
import type { DesktopPreferences } from "../preferences/desktop-preferences.ts";
import type { ExpertCatalogEntry } from "../skills/expert-catalog.ts";
import type { SkillRegistry } from "../skills/skill-registry.ts";
import type { ProjectSummary, RecentProject } from "../workspace/workspace-context.ts";
import type { SessionLifecycleProjection } from "./progress/lifecycle-projection.ts";
import type { TaskChain } from "./progress/task-chain.ts";
import type { SessionQueueSnapshot } from "./queue/submission.ts";
import type { RecentSessionSummary } from "./recent-session.ts";
import type { Session } from "./session.ts";
import type { WorkbenchView } from "./session-response.ts";
import type {
  AutomationTask,
  McpRegistry,
  PluginRegistry,
  ProviderRuntimeStatus,
  ProviderUsageRecord,
  RoutePolicy,
} from "./workbench-records.ts";

/** The whole workbench for the session that the page shows. Holds keys, so it is never logged. */
export interface BootstrapData extends WorkbenchView {
  workspaceCommandPermissions: WorkspaceCommandPermissionPolicy | null;
  expertCatalog: readonly ExpertCatalogEntry[];
  activeProject: ProjectSummary;
  /** Empty while the account has none. */
  defaultWorkspacePath: string;
  activeSessionId: string | null;
  recentProjects: RecentProject[];
  recentSessions: RecentSessionSummary[];
  /** One for each session of the host. */
  sessionLifecycleProjections: SessionLifecycleProjection[];
  capabilityChecklist: string[];
  /** The session that the data was built for. */
  starterSession: Session | null;
  automationQueue: AutomationTask[];
  mcpRegistry: McpRegistry;
  pluginRegistry: PluginRegistry;
  cloudflareDeliveryConfig: unknown;
  chinaChannelConfig: unknown;
  skillRegistry: SkillRegistry;
  providerUsage: ProviderUsageRecord[];
  routePolicy: RoutePolicy;
  preferences: DesktopPreferences;
  /** Absent without a session. */
  contextBudget?: ContextBudgetSnapshot;
  /** What the model proposed to remember and the user has yet to confirm. */
  semanticMemoryCandidates: MemoryCandidate[];
  compaction: CompactionSnapshot | null;
  taskChain: TaskChain | null;
  queue: SessionQueueSnapshot | null;
  permissionAccess: PermissionAccessSnapshot;
}

export interface LogLocation {
  id: "shell" | "backend" | "evaluation";
  /** The shell log's file; for the others the folder that holds their files. */
  path: string;
  /** Whether this run writes the log. */
  recording: boolean;
  /** Whether the next start will write it. */
  requested?: boolean;
}

export interface DiagnosticsSnapshot {
  workspacePath: string;
  logPath: string;
  statePath: string;
  activeSessionId: string | null;
  lastCommandSummary: string | null;
  provider: ProviderRuntimeStatus;
  logLocations: LogLocation[];
}

export interface RecoveryResult {
  ok: true;
  action: string;
  message: string;
  diagnostics: DiagnosticsSnapshot;
  bootstrap: BootstrapData;
}
