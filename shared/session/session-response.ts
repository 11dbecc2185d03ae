import type { ActivityEntry, CommitHelperState, ExecutionOutline, PlanPhase } from "../agent/execution-outline.ts";
import type { ExecutionRecord } from "../agent/execution-record.ts";
import type { ApprovalHistoryEntry, ApprovalRequest } from "../approvals/approval-request.ts";
import type { PermissionAccessSnapshot } from "../approvals/permission-access.ts";
import type { ProviderSettings } from "../providers/provider-settings.ts";
import type { ContextBudgetSnapshot } from "./context-budget.ts";
import type { SessionLifecycleProjection } from "./lifecycle-projection.ts";
import type { RevisionResult } from "./prompt-revision.ts";
import type { TaskRuntimeStep } from "./runtime-step.ts";
import type { RuntimeSummary } from "./runtime-summary.ts";
import type { Session } from "./session.ts";
import type { TaskChain } from "./task-chain.ts";
import type {
  AccountAuthState,
  DeveloperSettings,
  PermissionPolicySummary,
  WorkbenchSignal,
} from "./workbench-records.ts";
import type { WorkspaceContext } from "./workspace-context.ts";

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
  promptCorvantaRevision?: RevisionResult;
}
