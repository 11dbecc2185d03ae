/*
 * Measures a turn from its opening message to its latest end, or to the present while it is live.
 * Ends come from finished work, interruptions and the final answer.
 */
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { ToolActionResult } from "../../../shared/agent/tool-action-result.ts";
import { isActiveRuntimeStatus } from "../settlement.ts";
import { labelTime, recordTime, zoneChange } from "../time-labels.ts";
import { actionStepStatus, recordStepStatus } from "./step-status.ts";
import { ofTurn, pendingTurnApproval, workTime } from "./turn-records.ts";
import type { TurnPresentation, TurnRecords } from "./types.ts";

/** Never less than the caller knows. The time of a live turn runs on with the clock. */
export function projectedTurnElapsedMs(
  input: TurnRecords,
  records: readonly ExecutionRecord[],
  actions: readonly ToolActionResult[],
  finalMessage: TurnPresentation["evidence"]["finalMessage"],
): number {
  const { messages, turnMessageId, elapsedMs } = input;
  const start = messages.findIndex(({ id }) => id === turnMessageId);
  // Without the opening message or a usable time for it there is nothing to measure from, so the
  // caller's figure stands.
  const labelledStart = messages[start] ? recordTime(messages[start]) : 0;
  if (labelledStart <= 0) return elapsedMs;
  // The shift corrects message times only, both start and answer; the times of work are used as
  // they are.
  const change = zoneChange(messages.slice(start));
  const startedAt = labelledStart + change;

  const work = [
    ...records.map((record) => ({ time: workTime(record), status: recordStepStatus[record.status] })),
    ...actions.map((action) => ({ time: workTime(action), status: actionStepStatus[action.status] })),
    ...ofTurn(input.runtimeSteps, turnMessageId).map((step) => ({ time: recordTime(step), status: step.status })),
  ];
  const interruptions = ofTurn(input.interruptions, turnMessageId);
  const answer = messages.find(({ id }) => id === finalMessage?.id);
  const answeredAt = answer ? recordTime(answer) + change : 0;

  const isLive = input.isActiveTurn || pendingTurnApproval(input) !== null;
  // Unfinished work has no end yet. Without an answer the 0 keeps the list from being empty, and
  // the negative difference it may lead to loses to elapsedMs.
  const ends = [
    ...work.filter((item) => !isActiveRuntimeStatus(item)).map(({ time }) => time),
    ...interruptions.map(({ at }) => labelTime(at)),
    answeredAt,
  ];
  return Math.max(elapsedMs, (isLive ? Date.now() : Math.max(...ends)) - startedAt);
}
