/*
 * Gathers what a turn holds into the one input from which projectTurnTaskResult makes its
 * presentation. The prompt goes first among the messages, and a turn counts as active as long as
 * it has no end.
 */
import { projectTurnTaskResult } from "../../runtime/turn/task-result.ts";
import type { TurnPresentation } from "../../runtime/turn/types.ts";
import type { Turn } from "../turn/turn.ts";

export function projectTurnPresentation(turn: Turn): TurnPresentation {
  const { id, prompt, replies, operationStartedAt } = turn;
  // A turn with no start time measures 0, which makes the || below fall back to the stored
  // duration.
  const measuredMs = operationStartedAt === null ? 0 : Date.now() - operationStartedAt;
  return projectTurnTaskResult({
    turnMessageId: id,
    messages: [prompt, ...replies],
    history: turn.history,
    runtimeSteps: turn.runtimeSteps,
    toolActions: turn.toolActions,
    interruptions: turn.interruptions,
    pendingApproval: turn.approval,
    elapsedMs: measuredMs || turn.storedElapsedMs,
    isActiveTurn: turn.end === null,
    terminalFailure: turn.end === "failed",
  });
}
