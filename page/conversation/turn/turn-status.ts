// Whether a turn still works, and at what. Its clock, its feed and its footer all ask here, so that they agree.

import type { TaskTimelineEntry } from "../../../shared/session/progress/task-timeline.ts";
import type { InferenceState } from "../../../shared/session/queue/inference-states.ts";
import type { SubmissionStatus } from "../../../shared/session/queue/submission-rules.ts";
import { resolveTurnProcessProjection } from "../../runtime/live/progress/turn-process.ts";
import { chainFailureSettlesTurn, chainKeepsTurnActive } from "../../runtime/task-chain.ts";
import { mergeLegacyToolTimelineEntries } from "../../runtime/timeline/legacy-entries.ts";
import type { WaterfallStatus } from "../../runtime/timeline/reasoning-waterfall.ts";
import { isToolTimelineActivity } from "../../runtime/timeline/tools/tool-activity.ts";
import type { TurnPresentation } from "../../runtime/turn/types.ts";
import { isSidebarReviewTimelineEntry } from "../tools/entry-texts.ts";
import { answerStreams, type Turn, taskTimelineActionResult } from "./turn.ts";

export interface ProgressFlags {
  active: boolean;
  /** For the user. */
  waiting: boolean;
  executing: boolean;
  answering: boolean;
}

const statusOfExecution: Readonly<Partial<Record<InferenceState, WaterfallStatus>>> = {
  completed: "done",
  failed: "failed",
  cancelled: "failed",
};

const statusOfSubmission: Readonly<Partial<Record<SubmissionStatus, WaterfallStatus>>> = {
  queued: "active",
  claimed: "active",
  running: "active",
  paused: "active",
  completed: "done",
  failed: "failed",
  cancelled: "failed",
};

/** The first that knows the turn decides: its task chain, the user's pause, the execution, the queue, its own records. */
export function expertWaterfallStatus(
  turn: Turn,
  presentation: TurnPresentation,
  streams: readonly { done: boolean }[] = answerStreams(turn),
): WaterfallStatus {
  const { id, chain, execution } = turn;
  if (chainFailureSettlesTurn(chain, id)) return "failed";
  if (turn.isPausedByUser) return "paused";
  if (chainKeepsTurnActive(chain, id)) return "active";
  if (execution?.state === "paused") return "paused";
  if (execution) return execution.activeSlot ? "active" : (statusOfExecution[execution.state] ?? "active");

  // A prompt that steered the turn is completed as soon as the model has read it.
  const submission = turn.submissions.findLast(({ steeringMessage }) => !steeringMessage);
  // After a restart only the queue still names the turn that was cut off.
  if (submission?.status === "paused" && !turn.isOperation && !turn.approval) return "paused";
  const queued = submission && statusOfSubmission[submission.status];
  if (queued) return queued;
  if (turn.replies.some(({ blocks }) => blocks?.some(({ kind }) => kind === "failure"))) return "failed";
  const resultStatus = presentation.result?.status ?? null;
  if (!submission && resultStatus === "succeeded") return "done";

  const hasStep = (status: string) => presentation.process.steps.some((step) => step.status === status);
  const { state } = resolveTurnProcessProjection({
    chain,
    turnMessageId: id,
    pendingApprovalForTurn: turn.approval !== null,
    hasActiveStep: turn.isOperation || streams.some(({ done }) => !done) || hasStep("active"),
    hasPendingStep: hasStep("pending"),
    hasFailedStep: hasStep("failed"),
    resultStatus,
  });
  if (state === "done" || state === "failed") return state;
  // Steps that were live when a turn was cut off stay so; a later prompt shows that nothing works on them.
  return turn.nextPrompt && !turn.isOperation && !turn.approval ? "failed" : "active";
}

export function turnProgressFlags(turn: Turn, presentation: TurnPresentation): ProgressFlags {
  const entries = turn.entries.filter(isToolTimelineActivity);
  const segments = entries.filter(({ kind, text }) => kind === "assistant_segment" && text?.trim());
  const lastAnswer = segments.at(-1);
  const actions = mergeLegacyToolTimelineEntries(entries, turn.id, presentation.process.steps).filter(
    ({ kind }) => kind !== "assistant_segment",
  );
  const awaitsDecision = (entry: TaskTimelineEntry) =>
    entry.kind === "approval" && entry.status === "pending" && !isSidebarReviewTimelineEntry(turn, entry);
  return {
    active: expertWaterfallStatus(turn, presentation, turn.streams) === "active",
    waiting: turn.approval !== null || turn.expertPreparationRetry !== null || entries.some(awaitsDecision),
    executing: turn.isCompacting || actions.some((action) => isCurrentAction(turn, action, lastAnswer)),
    answering:
      (lastAnswer !== undefined && standsLast(turn, lastAnswer, actions)) ||
      turn.hasBufferedText ||
      answerStreams(turn).some(({ done, text }) => !done && text.trim()) ||
      segments.some(({ status }) => status === "streaming"),
  };
}

export const shouldShowThinking = ({ active, waiting, executing, answering }: ProgressFlags): boolean =>
  active && !waiting && !executing && !answering;

/** A row without a result that still says "running" was left behind once an answer followed it. */
function isCurrentAction(turn: Turn, action: TaskTimelineEntry, lastAnswer: TaskTimelineEntry | undefined): boolean {
  if (action.status !== "running") return false;
  const result = taskTimelineActionResult(turn, action);
  if (result) return result.status === "running";
  return !lastAnswer || action.sequence > lastAnswer.sequence || action.updatedAt > lastAnswer.createdAt;
}

function standsLast(turn: Turn, answer: TaskTimelineEntry, actions: readonly TaskTimelineEntry[]): boolean {
  return (
    answer.status !== "cancelled" &&
    answer.status !== "failed" &&
    !actions.some(({ sequence }) => sequence > answer.sequence) &&
    !turn.steering.some(({ afterSequence }) => afterSequence >= answer.sequence)
  );
}
