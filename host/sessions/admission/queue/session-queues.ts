import { randomUUID } from "node:crypto";
import type { SessionQueueSnapshot } from "../../../../shared/session/submission.ts";
import { nowIso } from "../../../core/clock.ts";
import { type InboxMutationResult, queueAround } from "../../queue/mutation-results.ts";
import { DurableSessionInbox } from "../../queue/session-inbox.ts";
import type { AdmissionHost } from "../admission-host.ts";

/** The session's queue; one that isn't in use yet is made from what was stored. */
export function getSessionInbox(host: AdmissionHost, sessionId: string): DurableSessionInbox {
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

/** The answers to queue changes as they are stored, of the sessions that have any. */
export function snapshotSessionInboxMutationResults(
  host: AdmissionHost,
): Record<string, Record<string, InboxMutationResult>> {
  const results = [...host.sessions.keys()].map((sessionId) => {
    const inbox = host.sessionInboxes.get(sessionId);
    return [sessionId, inbox?.mutationResultsSnapshot() ?? host.sessionInboxMutationResults.get(sessionId)] as const;
  });
  return Object.fromEntries(
    results.flatMap(([sessionId, stored]) => (stored && Object.keys(stored).length > 0 ? [[sessionId, stored]] : [])),
  );
}

/** Keeps the queue as the session's present one and logs it, without the ended prompts but for the one concerned. */
export function recordSessionQueueSnapshot(
  host: AdmissionHost,
  sessionId: string,
  queue: SessionQueueSnapshot,
  submissionId: string | null = null,
): void {
  host.sessionInboxSnapshots.set(sessionId, queue);
  const runtime = host.sessionRuntimeRegistry.get(sessionId);
  const { contextSurfaceRevision = 0 } = runtime?.snapshot() ?? {};
  runtime?.setRevisions({ queueRevision: queue.revision, contextSurfaceRevision });
  const mutationId = `queue-snapshot:${queue.revision}:${randomUUID()}`;
  host.appendSessionEvent(sessionId, "queue.snapshot", mutationId, { queue: queueAround(queue, submissionId) });
}
