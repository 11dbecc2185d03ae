// What the conversation shows of one turn, put together from the session's records.
import type { ArtifactKind, ExecutionArtifact, ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { TaskResultSummary } from "../../../shared/agent/task-result-summary.ts";
import type { ToolActionKind, ToolActionResult } from "../../../shared/agent/tool-action-result.ts";
import type { ApprovalDecision, ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { TurnInterruption } from "../../../shared/session/progress/runtime-event.ts";
import type { TaskRuntimeStep } from "../../../shared/session/progress/runtime-step.ts";
import type { SessionMessage } from "../../../shared/session/session.ts";

export type { TurnInterruption };

/** The viewed session's records, of all its turns, and what the page knows of the one turn. */
export interface TurnRecords {
  turnMessageId: string;
  messages: readonly SessionMessage[];
  /** Runs, steps and actions come newest first. */
  history: readonly ExecutionRecord[];
  runtimeSteps: readonly TaskRuntimeStep[];
  toolActions: readonly ToolActionResult[];
  interruptions: readonly TurnInterruption[];
  pendingApproval: ApprovalRequest | null;
  /** How long the turn took as far as the caller knows, 0 for not at all. */
  elapsedMs: number;
  /** True while the host works on the turn, or is about to. */
  isActiveTurn: boolean;
  /** True when the turn has ended in a failure. */
  terminalFailure: boolean;
}

export interface TurnPresentation {
  /** Null while there is nothing to report. */
  result: TurnTaskResult | null;
  process: {
    expanded: false;
    elapsedMs: number;
    /** One for each operation, in the order in which they began. */
    steps: TurnProcessStep[];
  };
  evidence: {
    /** One for each path, files that were only read among them. */
    artifacts: ExecutionArtifact[];
    sources: WebSourceEvidence[];
    approvals: TurnApproval[];
    finalMessage: { id: string; title: string; content: string } | null;
  };
  /** The runs of the turn, newest first. */
  commandPreview: ExecutionRecord[];
}

export interface TurnTaskResult extends Omit<TaskResultSummary, "schemaVersion" | "artifacts" | "sources"> {
  progress: { completed: number; total: number; percent: number } | null;
}

export interface TurnApproval {
  /** The approval's id. */
  id: string;
  decision: ApprovalDecision;
  title: string;
  detail: string;
}

export interface WebSourceEvidence {
  url: string;
  title?: string;
}

/** One operation of the turn, whatever number of records tell of it. */
export interface TurnProcessStep {
  /** "operation:" and the key that the operation's records share. */
  id: string;
  kind: "interruption" | "action" | "command" | "runtime";
  status: TaskRuntimeStep["status"];
  title: string;
  detail: string;
  groupId?: string;
  commandExecutionId?: string;
  approvalId?: string;
  actionKind?: ToolActionKind;
  artifactPaths: string[];
  evidence: StepEvidence[];
}

export type StepEvidence =
  | ({ kind: "command" } & Omit<ExecutionRecord, "commandId" | "turnMessageId" | "artifacts" | "resultSummary">)
  | { kind: "runtime"; step: TaskRuntimeStep }
  | { kind: "interruption"; interruption: TurnInterruption }
  | ({ kind: "artifact"; artifactKind: ArtifactKind } & Omit<ExecutionArtifact, "kind">)
  | ({ kind: "source" } & WebSourceEvidence)
  | ({ kind: "approval"; approvalId: string } & Omit<TurnApproval, "id">);
