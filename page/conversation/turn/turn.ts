import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { ToolActionResult } from "../../../shared/agent/tool-action-result.ts";
import type { ApprovalHistoryEntry, ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { TurnInterruption } from "../../../shared/session/progress/runtime-event.ts";
import type { TaskRuntimeStep } from "../../../shared/session/progress/runtime-step.ts";
import type { TaskChain } from "../../../shared/session/progress/task-chain.ts";
import type { TaskTimelineEntry } from "../../../shared/session/progress/task-timeline.ts";
import type { SessionSubmissionSnapshot } from "../../../shared/session/queue/submission.ts";
import type { ExpertPreparationRetry, SessionMessage, TurnEnd } from "../../../shared/session/session.ts";
import type { SteeringItem } from "../../runtime/submissions/steering-messages.ts";
import { knownActionKind } from "../../runtime/timeline/tools/action-kinds.ts";
import type { StreamingAnswer } from "../../shell/state/conversation.ts";

export type TurnStream = StreamingAnswer & { streamId: string };

/**
 * All that the page knows of one turn: a user message and what the agent did and said in reply. A turn is drawn from
 * this record, and drawn again only when the record differs, so whatever changes its look belongs here.
 */
export interface Turn {
  /** The id of its user message. */
  id: string;
  sessionId: string;
  prompt: SessionMessage;
  /** With those that the feed hides. */
  replies: readonly SessionMessage[];
  /** What slash commands answered after the prompt. */
  notes: readonly SessionMessage[];
  isLatest: boolean;
  /** The prompt isn't among the host's messages yet. */
  isUnconfirmed: boolean;

  entries: readonly TaskTimelineEntry[];
  streams: readonly TurnStream[];
  /** In the order in which they stand in the feed. */
  steering: readonly SteeringItem[];
  /** The queue's prompts that opened or joined the turn. */
  submissions: readonly SessionSubmissionSnapshot[];
  history: readonly ExecutionRecord[];
  runtimeSteps: readonly TaskRuntimeStep[];
  toolActions: readonly ToolActionResult[];
  interruptions: readonly TurnInterruption[];

  /** Null while the host works on the turn, or is about to. */
  end: TurnEnd | null;
  /** The session's task chain and retry, each only where it concerns this turn. */
  chain: TaskChain | null;
  expertPreparationRetry: ExpertPreparationRetry | null;

  /** The approval for which the turn waits. */
  approval: ApprovalRequest | null;
  /** What became of the approvals that its entries name. */
  approvalHistory: readonly ApprovalHistoryEntry[];

  /** Milliseconds since the epoch; null unless the page times the turn. */
  operationStartedAt: number | null;
  storedElapsedMs: number;
  isPausedByUser: boolean;
  isCompacting: boolean;
  /** Some text has arrived that isn't revealed yet. */
  hasBufferedText: boolean;
}

export const answerStreams = (turn: Turn): TurnStream[] => turn.streams.filter(({ phase }) => phase === "answer");

/** The result of the tool action that an entry tells of; of an earlier one only its run is left. */
export function taskTimelineActionResult(turn: Turn, entry: TaskTimelineEntry): ToolActionResult | undefined {
  const { actionId, operationId } = entry.toolRef ?? {};
  const action = actionId && turn.toolActions.find((result) => result.actionId === actionId);
  if (action) return action;
  const run = operationId && turn.history.find(({ executionId }) => executionId === operationId);
  return run ? resultOfRun(run, entry) : undefined;
}

function resultOfRun(run: ExecutionRecord, { toolRef, status }: TaskTimelineEntry): ToolActionResult {
  const { executionId, turnMessageId = null, summary, startedAt, finishedAt, artifacts } = run;
  const { command, stdout, stderr, exitCode } = run;
  const ended = status === "cancelled" ? "cancelled" : run.status === "completed" ? "succeeded" : "failed";
  return {
    actionId: toolRef?.actionId ?? executionId,
    adapterId: toolRef?.name ?? "",
    actionKind: knownActionKind(toolRef?.actionKind ?? ""),
    status: ended,
    taskId: null,
    turnMessageId,
    commandExecutionId: executionId,
    approvalId: null,
    summary,
    startedAt,
    finishedAt,
    command: { command, executable: "", args: [], stdout, stderr, exitCode },
    artifacts,
    approval: null,
    error: null,
    metadata: {},
  };
}
