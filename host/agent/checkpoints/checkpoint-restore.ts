import { isRecord } from "../../../shared/rules.ts";
import type { SessionQueueSnapshot } from "../../../shared/session/queue/submission.ts";
import { activeStatuses } from "../../../shared/session/queue/submission-rules.ts";
import { checkpointEventType } from "../../core/session-log/durable-session-log.ts";
import type { SessionEventLog } from "../../core/session-log/session-event-log.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { reduceSessionEvent, replayState, type SessionReplayState } from "../../sessions/replay/session-replay.ts";

/**
 * Brings the checkpoints back after a restart. To be called with the stored queues in place and before the prompts
 * that were in work are paused, since a turn that was just being resumed is found in the log alone.
 */
export function restoreToolLoopCheckpoints(host: CorvantaBackendHost): void {
  for (const [sessionId, queue] of host.sessionInboxSnapshots) {
    // Where no prompt has work before it, no turn can resume, and the log need not be read.
    if (!queue.items.some(({ status }) => activeStatuses.includes(status))) continue;
    const logged = newestCheckpoint(host.getSessionEventLog(sessionId), sessionId);
    if (!logged?.toolLoopCheckpoint) continue;
    host.toolLoopCheckpoints.set(sessionId, logged.toolLoopCheckpoint);
    host.toolLoopCheckpointHeads.set(sessionId, logged.toolLoopCheckpointHeads);
    const resumed = logged.queueSnapshot;
    if (resumed && resumed.revision > queue.revision) {
      host.sessionInboxSnapshots.set(sessionId, withEndedPrompts(resumed, queue));
    }
  }
}

/** What the last checkpoint event says, which outdates all before it: a log can hold gigabytes of them. */
function newestCheckpoint(log: SessionEventLog, sessionId: string): SessionReplayState | null {
  const nothing = replayState(sessionId);
  for (const event of log.newestFirst(checkpointEventType)) {
    if (event.type !== checkpointEventType) continue;
    const state = reduceSessionEvent(nothing, event);
    if (state !== nothing) return state;
    const { checkpoint } = event.payload;
    if (isRecord(checkpoint) && checkpoint.status === "consumed") return null;
  }
  return null;
}

/** The logged queue leaves out the prompts that had ended by then; the stored one still has them. */
function withEndedPrompts(logged: SessionQueueSnapshot, stored: SessionQueueSnapshot): SessionQueueSnapshot {
  const known = new Set(logged.items.map(({ submissionId }) => submissionId));
  const ended = stored.items.filter((item) => !known.has(item.submissionId) && !activeStatuses.includes(item.status));
  const items = [...ended, ...logged.items].sort((left, right) => left.enqueueSequence - right.enqueueSequence);
  return { ...logged, items };
}
