import { isToolLoopCheckpoint, type ToolLoopCheckpoint } from "../../../shared/agent/tool-records.ts";
import type { SessionSubmissionSnapshot } from "../../../shared/session/queue/submission.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { requireSession } from "../admission/session-operation.ts";
import { pendingApprovalOf } from "../settlement/pending-approval.ts";
import { changeSession } from "../state/live-session.ts";

export type PausedTurn = SessionSubmissionSnapshot & { operationId: string; turnMessageId: string };

export const isPausedTurn = (item: SessionSubmissionSnapshot): item is PausedTurn =>
  item.status === "paused" && item.operationId !== null && item.turnMessageId !== null;

/** The ready checkpoint that a paused prompt left, whether or not it is still sound. */
export function checkpointLeftBy(
  host: CorvantaBackendHost,
  sessionId: string,
  submissionId: string,
): ToolLoopCheckpoint | null {
  const checkpoint = host.toolLoopCheckpoints.get(sessionId);
  return checkpoint?.status === "ready" && checkpoint.submissionId === submissionId ? checkpoint : null;
}

/**
 * An action that was cut short leaves its intent behind, which would keep every later turn from being resumed. It never
 * runs again by itself: the checkpoint tells the model of it.
 */
export function dropInterruptedIntent(host: CorvantaBackendHost, sessionId: string): void {
  if (!host.sessions.get(sessionId)?.pendingIntent || pendingApprovalOf(host, sessionId)) return;
  changeSession(host, sessionId, () => ({ pendingIntent: null }));
}

/**
 * Returns true if going on from the checkpoint continues the prompt's turn, in the same folder. An approval that was
 * discussed goes on under the newest prompt, as the turn that asked.
 */
export function canContinueFrom(
  host: CorvantaBackendHost,
  checkpoint: ToolLoopCheckpoint,
  item: SessionSubmissionSnapshot,
  expectedOperationId: string,
): boolean {
  const session = requireSession(host, item.sessionId);
  return (
    isToolLoopCheckpoint(checkpoint) &&
    host.hasSoundToolCache(checkpoint) &&
    checkpoint.sessionId === session.id &&
    checkpoint.workspacePath === session.workspacePath &&
    checkpoint.operationId === expectedOperationId &&
    item.status === "paused" &&
    item.operationId === expectedOperationId &&
    !pendingApprovalOf(host, session.id) &&
    !session.pendingIntent
  );
}
