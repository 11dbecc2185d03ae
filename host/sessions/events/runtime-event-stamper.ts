import { randomUUID } from "node:crypto";
import type { UnstampedRuntimeEvent } from "../../../shared/session/progress/runtime-event.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { withoutPrompts } from "../queue/shorter-queues.ts";

/**
 * The one way to the page. An event that mirrors a record of the session's log keeps its identity, but its number only
 * where that still rises: the page drops whatever does not come after the last event it took.
 *
 * It takes a queue only when it is newer than its own. So the prompts, which may hold megabytes, travel once for each
 * revision, and never beside the projection.
 */
export function pushRuntimeEvent(host: CorvantaBackendHost, event: UnstampedRuntimeEvent): void {
  const { sessionId } = event;
  const next = (host.runtimeEventSequenceBySession.get(sessionId) ?? 0) + 1;
  const sequence = Math.max(next, event.sequence ?? next);
  host.runtimeEventSequenceBySession.set(sessionId, sequence);
  const stamped = { ...event, eventId: event.eventId ?? `event-${randomUUID()}`, sequence };
  const sessionProjection = host.buildSessionLifecycleProjection(sessionId, event, sequence);
  if (!sessionProjection) {
    host.onRuntimeEvent(stamped);
    return;
  }
  const { queue } = sessionProjection;
  const isNew = host.lastQueueRevisionSent.get(sessionId) !== queue.revision;
  host.lastQueueRevisionSent.set(sessionId, queue.revision);
  const statuses = withoutPrompts(queue);
  host.onRuntimeEvent({
    ...stamped,
    ...(event.queue && { queue: statuses }),
    sessionProjection: isNew ? sessionProjection : { ...sessionProjection, queue: statuses },
  });
}
