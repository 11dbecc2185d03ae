import type { ActivityEntry, CommitHelperState, ExecutionOutline, PlanPhase } from "../agent/execution-outline.ts";
import type { ExecutionRecord } from "../agent/execution-record.ts";
import type { ApprovalHistoryEntry, ApprovalRequest } from "../approvals/approval-request.ts";
import type { PermissionAccessSnapshot } from "../approvals/permission-access.ts";
import type { ContextBudgetSnapshot } from "../context/context-budget.ts";
import type { PromptCorvantaRevisionResponse } from "../media/revision/records.ts";
import type { ProviderSettings } from "../providers/provider-settings.ts";
import type { WorkspaceContext } from "../workspace/workspace-context.ts";
import type { SessionLifecycleProjection } from "./progress/lifecycle-projection.ts";
import type { TaskRuntimeStep } from "./progress/runtime-step.ts";
import type { RuntimeSummary } from "./progress/runtime-summary.ts";
import type { TaskChain } from "./progress/task-chain.ts";
import type { Session } from "./session.ts";
import type {
  AccountAuthState,
  DeveloperSettings,
  PermissionPolicySummary,
  WorkbenchSignal,
} from "./workbench-records.ts";

/** What every answer of the host shows of the workbench, seen from one session. */
export interface WorkbenchView {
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
  planPhases: PlanPhase[];
  activity: ActivityEntry[];
  signals: WorkbenchSignal[];
  accountAuth: AccountAuthState;
}

/**
 * The answer of every operation on a session, whose own approvals alone it holds. It also holds keys, so it is never logged.
 *
 * The optional members are absent when the session can't go on: the page then keeps, for one, the task chain it has.
 */
export interface SessionResponse extends WorkbenchView {
  session: Session;
  permissionAccess?: PermissionAccessSnapshot;
  sessionLifecycleProjection?: SessionLifecycleProjection;
  taskChain?: TaskChain | null;
  contextBudget?: ContextBudgetSnapshot;
  /** Only in the answer to a prompt that asked for a revision. */
  promptCorvantaRevision?: PromptCorvantaRevisionResponse;
}
