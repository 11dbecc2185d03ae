// What a session is doing right now, as acceptances and lifecycle projections carry it.
import { z } from "zod";
import type { ExecutionOutline } from "../../agent/execution-outline.ts";
import type { ApprovalRequest } from "../../approvals/approval-request.ts";
import { count, timestamp } from "../../schemas.ts";
import type { WorkspaceContext } from "../../workspace/workspace-context.ts";
import type { TaskRuntimeStep } from "../progress/runtime-step.ts";
import type { RuntimeSummary } from "../progress/runtime-summary.ts";
import type { TaskChain } from "../progress/task-chain.ts";
import { inferenceStates } from "./inference-states.ts";

/** Why a turn stopped with its work kept, to be taken up again. */
export const promptPauseReasons = [
  "user_pause",
  "workspace_memory_conflict",
  "context_compaction_failed",
  "provider_continuation_failed",
  "storage_failed",
] as const;
export type PromptPauseReason = (typeof promptPauseReasons)[number];

export const SessionExecutionSnapshot = z.object({
  sessionId: z.string(),
  operationId: z.string().nullable(),
  state: z.enum(inferenceStates),
  turnMessageId: z.string().nullable(),
  providerId: z.string().nullable(),
  model: z.string().nullable(),
  contextSurfaceRevision: count,
  queueRevision: count,
  /** An operation holds the session. */
  activeSlot: z.boolean(),
  maxActiveSlots: count.optional(),
  pendingApprovalId: z.string().nullable(),
  updatedAt: timestamp,
});
export type SessionExecutionSnapshot = z.infer<typeof SessionExecutionSnapshot>;

export function isSessionExecutionSnapshot(value: unknown, sessionId: string): value is SessionExecutionSnapshot {
  const parsed = SessionExecutionSnapshot.safeParse(value);
  return parsed.success && parsed.data.sessionId === sessionId;
}

/** The whole execution runtime of a session, as it is stored. */
export interface RuntimeSnapshot extends SessionExecutionSnapshot {
  workspacePath: string;
  runtimeSummary: RuntimeSummary;
  runtimeSteps: TaskRuntimeStep[];
  pendingApproval: ApprovalRequest | null;
  /** The group under which the turn's tool steps are shown. */
  toolGroupId: string | null;
  workspaceContext: WorkspaceContext | null;
  executionOutline: ExecutionOutline | null;
  taskChain: TaskChain | null;
  pauseReason: PromptPauseReason | null;
  /** What the pause holds. */
  pauseOperationId: string | null;
  pauseSubmissionId: string | null;
  /** The paused prompt may be started again from its beginning. */
  pauseCanRestartPrompt: boolean;
}
