/*
 * Handles the checkpoints of a session's tool loop in two ways. Replay takes a checkpoint event
 * into the state if its revision is new for its line and any queue it brings fits, and a consumed
 * one clears the checkpoint it matches. Reading a retained result goes back through the raw events
 * instead, so it also finds results in checkpoints that were consumed or replaced since.
 */
import {
  isToolLoopCheckpoint,
  type ToolCallResult,
  type ToolLoopCheckpoint,
  toolLoopCheckpointKey,
  toolLoopCheckpointRevision,
} from "../../../shared/agent/tool-records.ts";
import { sameWorkspacePath } from "../../../shared/paths.ts";
import { type SessionQueueSnapshot, sanitizeSessionQueueSnapshot } from "../../../shared/session/queue/submission.ts";
import type { SessionEvent } from "../../core/session-log/session-event.ts";
import { copyPlainData } from "../../core/storage/plain-copy.ts";
import type { SessionReplayState } from "./session-replay.ts";

/** What a checkpoint event changes. One whose queue does not fit its checkpoint is passed over whole. */
export function replayToolLoopCheckpoint(
  payload: Record<string, unknown>,
  state: SessionReplayState,
  event: SessionEvent,
): Partial<SessionReplayState> | false {
  const { checkpoint } = payload;
  if (!isToolLoopCheckpoint(checkpoint) || checkpoint.sessionId !== state.sessionId) return false;
  const queueSnapshot = toolLoopResumeQueue(event);
  // A payload without the member is fine, but one that has it must bring a fitting queue, even if
  // the value is null. Otherwise the session would resume with a queue that belongs to something
  // else.
  if ("resumeQueue" in payload && !queueSnapshot) return false;

  const key = toolLoopCheckpointKey(checkpoint);
  const revision = toolLoopCheckpointRevision(checkpoint);
  const { toolLoopCheckpoint: current, toolLoopCheckpointHeads: heads } = state;
  // Revisions compare only within one line, so the current checkpoint counts just when its key is
  // the same.
  const currentRevision =
    current && toolLoopCheckpointKey(current) === key ? toolLoopCheckpointRevision(current) : undefined;
  // A new map, since the earlier state must stay as it was.
  const toolLoopCheckpointHeads = new Map(heads).set(key, revision);
  // Clears the very revision that is current. With 3 current, consuming 2 has no effect, nor has
  // consuming a checkpoint of another line, for which currentRevision is undefined.
  if (checkpoint.status === "consumed") {
    return currentRevision === revision && { toolLoopCheckpoint: null, toolLoopCheckpointHeads };
  }
  // The heads outlast a consumed checkpoint: after 3 is consumed, 3 is refused and 4 is taken. A
  // line not seen before starts at 0, so its first revision must be above that.
  if (revision <= Math.max(heads.get(key) ?? 0, currentRevision ?? 0)) return false;
  return {
    toolLoopCheckpoint: copyPlainData(checkpoint),
    toolLoopCheckpointHeads,
    ...(queueSnapshot && { queueSnapshot }),
  };
}

/** The queue with which the session resumes from the event's checkpoint, or null when the two don't fit together. */
export function toolLoopResumeQueue({ type, sessionId, payload }: SessionEvent): SessionQueueSnapshot | null {
  if (type !== "tool_loop.checkpoint") return null;
  const queue = sanitizeSessionQueueSnapshot(payload.resumeQueue, sessionId);
  const { checkpoint } = payload;
  if (!queue || !isToolLoopCheckpoint(checkpoint)) return null;
  // A checkpoint without resumeState has nothing to go on from, and one that isn't ready must not
  // start the queue again.
  const isResumable = checkpoint.resumeState && checkpoint.sessionId === sessionId && checkpoint.status === "ready";
  const item = queue.items.find(({ submissionId }) => submissionId === checkpoint.submissionId);
  // The item must be claimed, be the queue's active one and belong to the checkpoint's operation,
  // or another turn would be resumed.
  const isClaimed =
    item?.status === "claimed" &&
    item.submissionId === queue.activeSubmissionId &&
    item.operationId === checkpoint.operationId;
  return isResumable && isClaimed && isSameRoute(item.frozenRoute, checkpoint.frozenRoute) ? queue : null;
}

type Route = ToolLoopCheckpoint["frozenRoute"] | undefined;

/**
 * A missing route, a null one and one without these members count as the same. Differences in
 * other members are not looked at.
 */
function isSameRoute(left: Route, right: Route): boolean {
  const members = ["providerId", "model", "requestProtocol"] as const;
  return members.every((member) => (left?.[member] ?? null) === (right?.[member] ?? null));
}

/**
 * The first four members name the turn and must all match the checkpoint; toolUseId then picks the
 * call.
 */
export interface RetainedToolResultRequest {
  sessionId: string;
  submissionId: string;
  operationId: string;
  turnMessageId: string;
  toolUseId: string;
}

/** The result of a tool call as the newest checkpoint of its turn holds it, or null. */
export function readRetainedToolResult(
  events: readonly SessionEvent[],
  request: RetainedToolResultRequest,
  expectedWorkspacePath?: string,
): ToolCallResult | null {
  const owner = ["sessionId", "submissionId", "operationId", "turnMessageId"] as const;
  // An empty id could match nothing useful, so it ends the search at once.
  if (![...owner, "toolUseId" as const].every((member) => typeof request[member] === "string" && request[member])) {
    return null;
  }
  // The filter makes a new array, so sorting leaves the caller's events in their order.
  const newestFirst = events
    .filter(({ type, sessionId }) => type === "tool_loop.checkpoint" && sessionId === request.sessionId)
    .sort((left, right) => left.sequence - right.sequence)
    .reverse();
  for (const { payload } of newestFirst) {
    const { checkpoint } = payload;
    if (!isToolLoopCheckpoint(checkpoint) || owner.some((member) => checkpoint[member] !== request[member])) continue;
    const isOfWorkspace =
      expectedWorkspacePath === undefined || sameWorkspacePath(checkpoint.workspacePath, expectedWorkspacePath);
    const result = checkpoint.toolResults.find(({ tool_use_id }) => tool_use_id === request.toolUseId);
    // A checkpoint of another workspace or without this call doesn't end the search; an older one
    // may still hold the result.
    if (isOfWorkspace && result) return copyPlainData(result);
  }
  return null;
}
