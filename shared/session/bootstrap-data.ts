import type { ActivityEntry, CommitHelperState, ExecutionOutline, PlanPhase } from "../agent/execution-outline.ts";
import type { ExecutionRecord } from "../agent/execution-record.ts";
import type { ApprovalHistoryEntry, ApprovalRequest } from "../approvals/approval-request.ts";
import type { PermissionAccessSnapshot, WorkspaceCommandPermissionPolicy } from "../approvals/permission-access.ts";
import type { DesktopPreferences } from "../preferences/desktop-preferences.ts";
import type { ProviderSettings } from "../providers/provider-settings.ts";
import type { CompactionSnapshot } from "./compaction-snapshot.ts";
import type { ContextBudgetSnapshot } from "./context-budget.ts";
import type { SessionLifecycleProjection } from "./lifecycle-projection.ts";
import type { StructuredMemoryReceipt } from "./memory-receipt.ts";
import type { RecentSessionSummary } from "./recent-session.ts";
import type { TaskRuntimeStep } from "./runtime-step.ts";
import type { RuntimeSummary } from "./runtime-summary.ts";
import type { Session } from "./session.ts";
import type { SessionQueueSnapshot } from "./submission.ts";
import type { TaskChain } from "./task-chain.ts";
import type {
  AccountAuthState,
  AutomationTask,
  DeveloperSettings,
  McpRegistry,
  PermissionPolicySummary,
  PluginRegistry,
  ProviderRuntimeStatus,
  ProviderUsageRecord,
  RoutePolicy,
  WorkbenchSignal,
} from "./workbench-records.ts";
import type { ProjectSummary, RecentProject, WorkspaceContext } from "./workspace-context.ts";

/** The whole workbench for the session that the page shows. Holds keys, so it is never logged. */
export interface BootstrapData {
  workspaceCommandPermissions: WorkspaceCommandPermissionPolicy | null;
  expertCatalog: unknown;
  activeProject: ProjectSummary;
  /** Empty while the account has none. */
  defaultWorkspacePath: string;
  activeSessionId: string | null;
  workspaceContext: WorkspaceContext;
  executionOutline: ExecutionOutline;
  executionHistory: ExecutionRecord[];
  runtimeSummary: RuntimeSummary;
  runtimeSteps: TaskRuntimeStep[];
  pendingApproval: ApprovalRequest | null;
  approvalHistory: ApprovalHistoryEntry[];
  permissionPolicy: PermissionPolicySummary;
  developerSettings: DeveloperSettings;
  providerSettings: ProviderSettings;
  commitHelper: CommitHelperState;
  recentProjects: RecentProject[];
  recentSessions: RecentSessionSummary[];
  /** One for each session of the host. */
  sessionLifecycleProjections: SessionLifecycleProjection[];
  capabilityChecklist: string[];
  planPhases: PlanPhase[];
  signals: WorkbenchSignal[];
  /** The session that the data was built for. */
  starterSession: Session | null;
  activity: ActivityEntry[];
  automationQueue: AutomationTask[];
  mcpRegistry: McpRegistry;
  pluginRegistry: PluginRegistry;
  cloudflareDeliveryConfig: unknown;
  chinaChannelConfig: unknown;
  skillRegistry: unknown;
  providerUsage: ProviderUsageRecord[];
  routePolicy: RoutePolicy;
  accountAuth: AccountAuthState;
  preferences: DesktopPreferences;
  /** Absent without a session. */
  contextBudget?: ContextBudgetSnapshot;
  /** What the model proposed to remember and the user has yet to confirm. */
  semanticMemoryCandidates: StructuredMemoryReceipt[];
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
