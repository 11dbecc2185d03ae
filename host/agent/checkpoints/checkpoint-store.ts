import {
  type ToolLoopCheckpoint,
  toolLoopCheckpointKey,
  toolLoopCheckpointRevision,
} from "../../../shared/agent/tool-records.ts";
import type { SessionQueueSnapshot } from "../../../shared/session/queue/submission.ts";
import { checkpointEventType } from "../../core/session-log/durable-session-log.ts";
import { copyPlainData } from "../../core/storage/plain-copy.ts";
import { warnUnwritten } from "../../core/storage/storage-failure.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { queueAround } from "../../sessions/queue/shorter-queues.ts";
import { storedCheckpoint } from "./continuation-checkpoint.ts";

/**
 * Makes the checkpoint the one from which the session resumes and returns what is stored: the current checkpoint of
 * the same key when the given one is no newer, null when there is none or the host doesn't hold the session.
 */
export function persistToolLoopCheckpoint(
  host: CorvantaBackendHost,
  checkpoint: ToolLoopCheckpoint,
  resumeQueue?: SessionQueueSnapshot,
): ToolLoopCheckpoint | null {
  const { sessionId } = checkpoint;
  if (!host.sessions.has(sessionId)) return null;
  const key = toolLoopCheckpointKey(checkpoint);
  const revision = toolLoopCheckpointRevision(checkpoint);
  const heads = host.toolLoopCheckpointHeads.get(sessionId) ?? new Map<string, number>();
  if ((heads.get(key) ?? 0) >= revision) {
    const current = host.toolLoopCheckpoints.get(sessionId);
    return current && toolLoopCheckpointKey(current) === key ? copyPlainData(current) : null;
  }

  const recorded = appendCheckpoint(host, storedCheckpoint(checkpoint), resumeQueue);
  host.toolLoopCheckpoints.set(sessionId, recorded);
  host.toolLoopCheckpointHeads.set(sessionId, heads.set(key, toolLoopCheckpointRevision(recorded)));
  if (resumeQueue) host.sessionInboxSnapshots.set(sessionId, resumeQueue);
  host.schedulePersist();
  return copyPlainData(recorded);
}

/** The turn of the checkpoint has settled: nothing resumes from it any more. */
export function consumeToolLoopCheckpoint(
  host: CorvantaBackendHost,
  sessionId: string,
  checkpoint: ToolLoopCheckpoint,
): void {
  const current = host.toolLoopCheckpoints.get(sessionId);
  if (!current || checkpointId(current) !== checkpointId(checkpoint)) return;
  try {
    host.recordCheckpointResults(sessionId);
    appendCheckpoint(host, { ...withoutResume(current), status: "consumed" });
    void shortenLog(host, sessionId);
  } catch (error) {
    // The turn must end all the same. Only a paused prompt is resumed, so a checkpoint that comes back does no harm.
    warnUnwritten(`The log of thread ${sessionId} could not be written.`, error);
  }
  host.toolLoopCheckpoints.delete(sessionId);
  host.schedulePersist();
}

/** What a turn needs to resume is most of its log, and nothing once it has settled. The results of its calls stay. */
async function shortenLog(host: CorvantaBackendHost, sessionId: string): Promise<void> {
  try {
    await host.getSessionEventLog(sessionId).shortenEvents(checkpointEventType, (event) => {
      return { ...event, payload: { checkpoint: withoutResume(event.payload.checkpoint as ToolLoopCheckpoint) } };
    });
  } catch (error) {
    warnUnwritten(`The log of thread ${sessionId} could not be shortened.`, error);
  }
}

function withoutResume({ resumeState: _, ...checkpoint }: ToolLoopCheckpoint): ToolLoopCheckpoint {
  return checkpoint;
}

/** For a repeated mutation the log returns the event that it holds already, and that one counts. */
function appendCheckpoint(
  host: CorvantaBackendHost,
  checkpoint: ToolLoopCheckpoint,
  resumeQueue?: SessionQueueSnapshot,
): ToolLoopCheckpoint {
  const event = host.appendSessionEvent(
    checkpoint.sessionId,
    checkpointEventType,
    `tool-loop:${checkpointId(checkpoint)}:${checkpoint.status}`,
    { checkpoint, ...(resumeQueue && { resumeQueue: queueAround(resumeQueue, checkpoint.submissionId) }) },
  );
  return event.payload.checkpoint as ToolLoopCheckpoint;
}

function checkpointId(checkpoint: ToolLoopCheckpoint): string {
  const { operationId, submissionId, turnMessageId } = checkpoint;
  return JSON.stringify([operationId, submissionId, turnMessageId, toolLoopCheckpointRevision(checkpoint)]);
}
