/*
 * Decides what a runtime event that may end a turn does to the page. An event that keeps the
 * session running, or a task chain that doesn't allow settling yet, stops it at once. Otherwise it
 * marks threads out of view as unread, completes the live tail of the viewed one and clears the
 * operation if the settlement check says so. The list of recent identities is shared by all
 * sessions and keeps repeated news of one end from counting twice.
 */
import type { RuntimeEvent } from "../../../shared/session/progress/runtime-event.ts";
import { MAX_TERMINAL_RUNTIME_IDENTITIES } from "../../runtime/constants.ts";
import {
  rememberTerminalRuntimeIdentity,
  runtimeEventKeepsSessionRunning,
  shouldSettleOperationOnRuntimeEvent,
  terminalRuntimeEventIdentity,
} from "../../runtime/settlement.ts";
import { chainAllowsRuntimeSettlement } from "../../runtime/task-chain.ts";
import { isViewedSession } from "../selectors.ts";
import { updateThreadMeta } from "../sidebar/marks-store.ts";
import { state } from "../state.ts";
import { markThreadLiveTailCompleted } from "./live-tail.ts";
import { clearOperation, hasInFlightOperation } from "./operation.ts";

let recentTerminalIdentities: string[] = [];

/** Ends the page's operation with the event that ends its work, and does once what the end of a turn asks for. */
export function settleTurn(event: RuntimeEvent): void {
  const { sessionId, runtimeSummary: summary } = event;
  if (runtimeEventKeepsSessionRunning(event) || !chainAllowsRuntimeSettlement(state.taskChainBySession[sessionId]))
    return;
  const turnMessageId = event.turnMessageId ?? event.step.turnMessageId;
  if (isCutOff(event) && !isViewedSession(sessionId)) updateThreadMeta(sessionId, { unread: true });
  if (isFirstNewsOfEnd(event, turnMessageId)) {
    if (!isViewedSession(sessionId)) updateThreadMeta(sessionId, { unread: true });
    else if (summary.state === "completed") markThreadLiveTailCompleted(turnMessageId ?? state.operationTurnMessageId);
  }
  const { operationStartedAt, operationTurnMessageId, operationSessionId } = state;
  // Asked for repeated news as well: the first news matters for the marks above, not for the
  // clearing.
  const settles = shouldSettleOperationOnRuntimeEvent({
    summary,
    operationStartedAt,
    operationTurnMessageId,
    hasInFlightOperation: hasInFlightOperation(),
    eventSessionId: sessionId,
    operationSessionId,
  });
  if (settles) clearOperation();
}

/** By a failure in the midst of the work, which waits until the user resumes it. */
function isCutOff({ submissionId, queue, sessionProjection }: RuntimeEvent): boolean {
  // A pause by the user isn't a cut-off, and the event's own submission must be a paused item in
  // the queue.
  if (sessionProjection?.lifecycleState !== "paused" || sessionProjection.userPaused) return false;
  return queue?.items.some((item) => item.submissionId === submissionId && item.status === "paused") === true;
}

function isFirstNewsOfEnd(event: RuntimeEvent, turnMessageId: string | null | undefined): boolean {
  // The queue of the session projection stands in when the event has none of its own.
  const { operationId, submissionId, runtimeSummary, queue = event.sessionProjection?.queue } = event;
  const identity = terminalRuntimeEventIdentity({
    accepted: true,
    runtimeState: runtimeSummary.state,
    submissionStatus: queue?.items.find((item) => item.submissionId === submissionId)?.status,
    turnMessageId,
    operationId,
  });
  if (!identity) return false;
  // Handed over beside the identity, so that an end can also be recognised by its operation: op-1
  // gives operation:op-1.
  const alias = operationId && `operation:${operationId}`;
  const { recentIdentities, isNew } = rememberTerminalRuntimeIdentity(recentTerminalIdentities, identity, alias);
  recentTerminalIdentities = recentIdentities.slice(0, MAX_TERMINAL_RUNTIME_IDENTITIES);
  return isNew;
}
