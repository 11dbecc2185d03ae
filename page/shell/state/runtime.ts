import type { ActivityEntry, PlanPhase } from "../../../shared/agent/execution-outline.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { ToolActionResult } from "../../../shared/agent/tool-action-result.ts";
import type { ApprovalHistoryEntry, ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { ContextBudgetSnapshot } from "../../../shared/context/context-budget.ts";
import type { TaskRuntimeStep } from "../../../shared/session/progress/runtime-step.ts";
import type { RuntimeSummary } from "../../../shared/session/progress/runtime-summary.ts";
import type { TaskChain } from "../../../shared/session/progress/task-chain.ts";
import type { SessionQueueSnapshot } from "../../../shared/session/queue/submission.ts";
import type { WorkbenchSignal } from "../../../shared/session/workbench-records.ts";
import type { OptimisticSteeringMessage } from "../../runtime/submissions/steering-messages.ts";

/** The work of the viewed thread, and the operation that the page times. */
export const runtimeState = () => ({
  runtimeSummary: null as RuntimeSummary | null,
  /** Newest first, as are the next two. */
  runtimeSteps: [] as TaskRuntimeStep[],
  toolActionResults: [] as ToolActionResult[],
  executionHistory: [] as ExecutionRecord[],
  /** Earlier runs, which the host has read from the thread's log, by turn. */
  loggedRuns: new Map<string, readonly ExecutionRecord[]>(),

  pendingApproval: null as ApprovalRequest | null,
  approvalHistory: [] as ApprovalHistoryEntry[],
  approvalModalOpen: false,
  /** The approval for which the modal was opened. */
  approvalModalIdentity: null as string | null,
  /** The decision on its way to the host. */
  approvalResolution: null as { approvalId: string; decision: "approve" | "reject" } | null,
  /** Made for each attempt and compared by identity. */
  approvalResolutionAttempt: null as object | null,
  /** The identity of the approval whose last decision didn't reach the host. */
  commandApprovalFailureOwner: null as string | null,
  /** While the permissions are read again, and when that has failed. */
  permissionSync: "idle" as "idle" | "refreshing" | "failed",

  submissionQueue: null as SessionQueueSnapshot | null,
  optimisticSteeringMessages: [] as OptimisticSteeringMessage[],
  submitting: false,
  runningCommandId: null as string | null,
  operationSessionId: null as string | null,
  /** The operation's turn, named by its user message. */
  operationTurnMessageId: null as string | null,
  /** Milliseconds since the epoch. */
  operationStartedAt: null as number | null,
  /** Milliseconds that the last command run from the page took, by session. */
  lastOperationElapsedBySession: {} as Record<string, number>,
  /** The thread whose pause or stop is on its way. */
  cancelingSessionId: null as string | null,
  executionControlAction: null as "pause" | "resume" | null,

  /** By session. */
  taskChainBySession: {} as Record<string, TaskChain | null>,
  contextBudget: null as ContextBudgetSnapshot | null,
  planPhases: [] as PlanPhase[],
  activity: [] as ActivityEntry[],
  signals: [] as WorkbenchSignal[],
});
