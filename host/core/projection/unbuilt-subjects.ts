// What the workbench shows of subjects that the host doesn't have yet. Each member is the subject's own operation or
// store: once the host has it, its answer takes the place of the default here.
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import type {
  PermissionAccessSnapshot,
  WorkspaceCommandPermissionPolicy,
} from "../../../shared/approvals/permission-access.ts";
import type { ContextItem } from "../../../shared/context/context-item.ts";
import type { FrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import type { TaskChain, TaskChainEventName } from "../../../shared/session/task-chain.ts";
import type { AutomationTask } from "../../../shared/session/workbench-records.ts";
import type { WecomCallDescription } from "../diagnostics/wecom-rejection.ts";

export interface LaterSubjects {
  readonly taskChains?: {
    getChain(sessionId: string): TaskChain | null;
    lastEventName(sessionId: string): TaskChainEventName | null;
  };
  /** Ends the skill run of a turn; does nothing when there is none. */
  settleSkillTask?(
    sessionId: string,
    turnMessageId: string,
    state: "completed" | "failed",
    forcedStatus?: "cancelled",
  ): void;
  readonly contextManager?: {
    has(sessionId: string): boolean;
    normalizedItems(sessionId: string): ContextItem[];
  };
  /** The route of the last usage that a provider reported. */
  readonly providerUsageRouteBySession?: ReadonlyMap<string, FrozenProviderRoute>;
  readonly providerRequestEstimateBySession?: ReadonlyMap<string, RequestEstimate>;

  readonly permissionAccess?: {
    snapshot(owner: { sessionId: string; workspacePath: string } | null): PermissionAccessSnapshot;
    completeTask(sessionId: string, taskId: string): void;
  };
  workspaceCommandPermissionsProjection?(workspacePath: string): WorkspaceCommandPermissionPolicy | null;

  getExpertCatalog?(): unknown;
  readonly skillRegistry?: unknown;
  refreshSkillRegistry?(): void;
  /** As the page may see them: both hold keys. */
  readonly cloudflareDeliveryConfig?: unknown;
  readonly chinaChannelConfig?: unknown;

  /** The file of a drama project's generation log; nothing when no project has a log of this id. */
  getDramaGenerationLogPath?(logId: string): string | undefined;
  describeWecomCall?(call: ToolCallUse, effect: "read" | "write"): WecomCallDescription;

  readonly backgroundAutomationBusy?: boolean;
  refreshRoutePolicy?(): void;
  refreshPermissionPolicy?(): void;
  executeAutomationTask?(task: AutomationTask): string | Promise<string>;
  syncAccountUsage?(): string;
}

/** What the last request to a provider was estimated at, over the first items of the history. */
export interface RequestEstimate {
  tokens: number;
  itemCount: number;
  route: FrozenProviderRoute;
}

/** Nobody was allowed anything yet. */
export const noPermissionAccess: PermissionAccessSnapshot = {
  revision: 0,
  sessionId: null,
  workspacePath: null,
  globalMode: "default",
  sessionMode: "default",
  workspaceMode: "default",
  effectiveMode: "default",
  sessionModeInherited: false,
  grants: [],
  savedRules: [],
};
