import { randomUUID } from "node:crypto";
import type { SessionQueueSnapshot } from "../../../../shared/session/queue/submission.ts";
import { nowIso } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { DurableSessionInbox } from "../../queue/session-inbox.ts";
import { queueForLog } from "../../queue/shorter-queues.ts";
import { tryAppendSessionEvent } from "../../state/session-events.ts";

/** The session's queue; one that isn't in use yet is made from what was stored. */
export function getSessionInbox(host: CorvantaBackendHost, sessionId: string): DurableSessionInbox {
  const known = host.sessionInboxes.get(sessionId);
  if (known) return known;
  const inbox = new DurableSessionInbox({
    sessionId,
    now: nowIso,
    initial: host.sessionInboxSnapshots.get(sessionId),
    initialMutationResults: host.sessionInboxMutationResults.get(sessionId),
  });
  host.sessionInboxes.set(sessionId, inbox);
  return inbox;
}

/** Keeps the queue as the session's present one and logs it, without the ended prompts but for the one concerned. */
export function recordSessionQueueSnapshot(
  host: CorvantaBackendHost,
  sessionId: string,
  queue: SessionQueueSnapshot,
  submissionId: string | null = null,
): void {
  host.sessionInboxSnapshots.set(sessionId, queue);
  const runtime = host.sessionRuntimeRegistry.get(sessionId);
  const { contextSurfaceRevision = 0 } = runtime?.peek() ?? {};
  runtime?.setRevisions({ queueRevision: queue.revision, contextSurfaceRevision });
  const mutationId = `queue-snapshot:${queue.revision}:${randomUUID()}`;
  tryAppendSessionEvent(host, sessionId, "queue.snapshot", mutationId, { queue: queueForLog(queue, submissionId) });
}
