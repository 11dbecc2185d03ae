import { randomUUID } from "node:crypto";
import type { UnstampedRuntimeEvent } from "../../../shared/session/progress/runtime-event.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/**
 * The one way to the page. An event that mirrors a record of the session's log keeps its identity, but its number only
 * where that still rises: the page drops whatever does not come after the last event it took.
 */
export function pushRuntimeEvent(host: CorvantaBackendHost, event: UnstampedRuntimeEvent): void {
  const { sessionId } = event;
  const next = (host.runtimeEventSequenceBySession.get(sessionId) ?? 0) + 1;
  const sequence = Math.max(next, event.sequence ?? next);
  host.runtimeEventSequenceBySession.set(sessionId, sequence);
  const sessionProjection = host.buildSessionLifecycleProjection(sessionId, event, sequence);
  host.onRuntimeEvent({
    ...event,
    eventId: event.eventId ?? `event-${randomUUID()}`,
    sequence,
    ...(sessionProjection && { sessionProjection }),
  });
}
