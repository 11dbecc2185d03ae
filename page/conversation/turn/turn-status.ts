// How a turn stands. Its clock, its feed and its footer all ask here, so that they agree.

import type { TaskTimelineEntry } from "../../../shared/session/progress/task-timeline.ts";
import type { TurnEnd } from "../../../shared/session/session.ts";
import { mergeLegacyToolTimelineEntries } from "../../runtime/timeline/legacy-entries.ts";
import type { WaterfallStatus } from "../../runtime/timeline/reasoning-waterfall.ts";
import { isToolTimelineActivity } from "../../runtime/timeline/tools/tool-activity.ts";
import type { TurnPresentation } from "../../runtime/turn/types.ts";
import { isSidebarReviewTimelineEntry } from "../tools/entry-texts.ts";
import { answerStreams, type Turn, taskTimelineActionResult } from "./turn.ts";

/**
 * The flags don't exclude each other: a turn that waits for an approval is both active and
 * waiting. shouldShowThinking therefore needs active with the other three false.
 */
export interface ProgressFlags {
  active: boolean;
  /** For the user. */
  waiting: boolean;
  executing: boolean;
  answering: boolean;
}

/**
 * Being a Record over TurnEnd, this fails to compile when a new end is added without a status.
 */
const statusOfEnd: Readonly<Record<TurnEnd, WaterfallStatus>> = {
  completed: "done",
  stopped: "done",
  failed: "failed",
  cancelled: "failed",
  paused: "paused",
};

/** A turn that waits for an approval is active too. */
export const expertWaterfallStatus = ({ approval, end }: Pick<Turn, "approval" | "end">): WaterfallStatus =>
  approval || !end ? "active" : statusOfEnd[end];

export function turnProgressFlags(turn: Turn, presentation: TurnPresentation): ProgressFlags {
  const entries = turn.entries.filter(isToolTimelineActivity);
  // Segments that hold only white space don't count as answers, so they can't end the thinking
  // state or outdate a running row.
  const segments = entries.filter(({ kind, text }) => kind === "assistant_segment" && text?.trim());
  const lastAnswer = segments.at(-1);
  const actions = mergeLegacyToolTimelineEntries(entries, turn.id, presentation.process.steps).filter(
    ({ kind }) => kind !== "assistant_segment",
  );
  // Reviews shown in the sidebar are left out, so a pending one alone doesn't make the turn wait.
  const awaitsDecision = (entry: TaskTimelineEntry) =>
    entry.kind === "approval" && entry.status === "pending" && !isSidebarReviewTimelineEntry(turn, entry);
  return {
    active: expertWaterfallStatus(turn) === "active",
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
  // Where a result exists it overrules the entry, whose own status may lag behind.
  const result = taskTimelineActionResult(turn, action);
  if (result) return result.status === "running";
  // With the last answer at sequence 7, a row at 8 is current. A row at 5 is current only if it
  // was updated after that answer was created.
  return !lastAnswer || action.sequence > lastAnswer.sequence || action.updatedAt > lastAnswer.createdAt;
}

/**
 * For an answer at sequence 7, an action at 8 or a steering message with afterSequence 7 stands
 * below it, so the answer is no longer last. A steering message with afterSequence 6 stands above
 * it and changes nothing.
 */
function standsLast(turn: Turn, answer: TaskTimelineEntry, actions: readonly TaskTimelineEntry[]): boolean {
  return (
    answer.status !== "cancelled" &&
    answer.status !== "failed" &&
    !actions.some(({ sequence }) => sequence > answer.sequence) &&
    !turn.steering.some(({ afterSequence }) => afterSequence >= answer.sequence)
  );
}
