import type { RuntimeEvent } from "../../../shared/session/progress/runtime-event.ts";
import { type HeldStreamDelta, joinDeltas } from "../../sessions/events/streams/pause-buffer.ts";

/** So many events may be on their way to the page. */
const mostUnderWay = 16;

/**
 * Hands events on to the page in their order. While it is busy, what a model streams is joined, so that an answer never
 * piles up in front of a slow page. `send` fulfils its promise when the page has dealt with the event.
 */
export function createEventFeed(send: (event: RuntimeEvent) => Promise<void>): (event: RuntimeEvent) => void {
  const waiting: RuntimeEvent[] = [];
  let underWay = 0;

  function pass(): void {
    while (underWay < mostUnderWay && waiting.length > 0) {
      underWay += 1;
      void send(waiting.shift()!).finally(() => {
        underWay -= 1;
        pass();
      });
    }
  }

  return (event) => {
    const last = waiting.findLastIndex(({ sessionId }) => sessionId === event.sessionId);
    const joined = last >= 0 && joinEvents(waiting[last]!, event);
    if (joined) waiting[last] = joined;
    else waiting.push(event);
    pass();
  };
}

function joinEvents(earlier: RuntimeEvent, later: RuntimeEvent): RuntimeEvent | undefined {
  const [one, other] = [streamedBy(earlier), streamedBy(later)];
  const joined = one && other && joinDeltas(one, other);
  if (!joined) return undefined;
  // A changed queue travels with one event only.
  const queue = earlier.sessionProjection?.queue;
  const projection = later.sessionProjection;
  const isNewer = queue && projection && queue.revision > projection.queue.revision;
  return {
    ...later,
    ...(isNewer && { sessionProjection: { ...projection, queue } }),
    ...(joined.kind === "assistant" ? { assistantDelta: joined.delta } : { toolArgsDelta: joined.delta }),
  };
}

function streamedBy({ assistantDelta, toolArgsDelta }: RuntimeEvent): HeldStreamDelta | undefined {
  if (assistantDelta) return { kind: "assistant", delta: assistantDelta };
  return toolArgsDelta && { kind: "tool", delta: toolArgsDelta };
}
