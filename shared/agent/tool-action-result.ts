import type { TaskRuntimeStep } from "../session/progress/runtime-step.ts";
import type { ExecutionArtifact } from "./execution-record.ts";
import type { TaskResultSummary } from "./task-result-summary.ts";

export type ToolActionKind =
  | "shell"
  | "read"
  | "write"
  | "edit"
  | "search"
  | "fetch"
  | "attachment"
  | "approval"
  | "dependency"
  | "download"
  | "artifact"
  | "provider"
  | "verification"
  | "task";

export type ToolActionStatus =
  "queued" | "awaiting_approval" | "running" | "succeeded" | "degraded" | "failed" | "cancelled";

export type ToolActionErrorKind =
  "dependency_missing" | "permission_denied" | "timeout" | "python_runtime_error" | "parser_error" | "tool_error";

/** The uniform report of one action that the host carried out for a session. */
export interface ToolActionResult {
  actionId: string;
  /** Who carried it out, such as "command.fetch", "filesystem.node" or "approval.command". */
  adapterId: string;
  actionKind: ToolActionKind;
  status: ToolActionStatus;
  taskId: string | null;
  turnMessageId: string | null;
  /** The execution record that the action made. */
  commandExecutionId: string | null;
  approvalId: string | null;
  summary: string;
  startedAt: string;
  /** Null while the action runs or waits. */
  finishedAt: string | null;
  command: {
    command: string;
    executable: string;
    args: string[];
    stdout?: string;
    stderr?: string;
    exitCode?: number | null;
  } | null;
  artifacts: ExecutionArtifact[];
  resultSummary?: TaskResultSummary | null;
  approval: { approvalId: string; decision: string } | null;
  error: { kind: ToolActionErrorKind | (string & {}); message: string; retryable: boolean } | null;
  metadata: Record<string, unknown>;
  /** The tool group of the turn, stamped when the result is recorded. */
  groupId?: string;
}

/** A session keeps its newest results, newest first and one for each action. */
export const MAX_TOOL_ACTION_RESULTS = 80;

/** The state of an action as the state of its step. */
export const actionStepStatus: Readonly<Record<ToolActionStatus, TaskRuntimeStep["status"]>> = {
  queued: "pending",
  awaiting_approval: "pending",
  running: "active",
  succeeded: "done",
  degraded: "done",
  failed: "failed",
  cancelled: "failed",
};
