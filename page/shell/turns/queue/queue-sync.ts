/*
 * Takes each queue snapshot from the host into the store and, for the viewed thread, on into the
 * page's state. Steers that the page shows ahead of the host are first laid over the snapshot, so
 * a queue sent before the host handled the steer doesn't undo them. The untouched snapshot then
 * settles which of them are dropped.
 */
import type { SessionQueueSnapshot, SessionSubmissionSnapshot } from "../../../../shared/session/queue/submission.ts";
import type { OptimisticSteeringMessage } from "../../../runtime/submissions/steering-messages.ts";
import { isViewedSession } from "../../selectors.ts";
import { state } from "../../state.ts";
import { sessionRuntimeProjectionStore } from "../../stores.ts";
import { syncViewingSessionOperation } from "../../threads/turn-state.ts";
import { followSentPrompts } from "../send/sent-prompts.ts";
import { freezeTurnBufferedText } from "../stream/buffered-text.ts";

/** Every queue that the host tells passes through here, of any session and in any order. The caller renders. */
export function syncSessionQueue(snapshot: SessionQueueSnapshot): void {
  const { queue } = sessionRuntimeProjectionStore.applyQueueSnapshot(withOptimisticSteers(snapshot));
  if (!queue) return;
  // A snapshot whose revision isn't the one now held settles nothing. The raw snapshot is asked,
  // because in the overlaid one each steer would look confirmed.
  if (queue.revision === snapshot.revision) {
    state.optimisticSteeringMessages = state.optimisticSteeringMessages.filter((steer) => !decides(snapshot, steer));
  }
  followSentPrompts(queue);
  if (!isViewedSession(queue.sessionId)) return;

  // Read before the next line replaces the queue; it limits the freeze below to steers that are
  // new here.
  const known = new Set(state.submissionQueue?.items.filter(isSteering).map(({ submissionId }) => submissionId));
  state.submissionQueue = queue;
  for (const { submissionId, steeringMessage } of queue.items) {
    if (!steeringMessage || known.has(submissionId)) continue;
    // The reply to the steer can arrive before the queue that tells of it.
    freezeTurnBufferedText(steeringMessage.turnMessageId, steeringMessage.afterSequence);
  }
  syncViewingSessionOperation();
}

const isSteering = ({ steeringMessage }: SessionSubmissionSnapshot): boolean => steeringMessage !== undefined;

function withOptimisticSteers(snapshot: SessionQueueSnapshot): SessionQueueSnapshot {
  const steers = state.optimisticSteeringMessages.filter(({ sessionId }) => sessionId === snapshot.sessionId);
  if (steers.length === 0) return snapshot;
  const items = snapshot.items.map((item): SessionSubmissionSnapshot => {
    const steer = steers.find(({ submissionId }) => submissionId === item.submissionId);
    // The host's own steering message wins over the page's guess.
    if (!steer || isSteering(item)) return item;
    const { turnMessageId, afterSequence, submittedAt } = steer;
    return { ...item, deliveryMode: "steer", steeringMessage: { turnMessageId, afterSequence, submittedAt } };
  });
  return { ...snapshot, items };
}

/** True when the host's own queue confirms or refuses a steer that the page has shown ahead of it. */
function decides({ sessionId, items }: SessionQueueSnapshot, steer: OptimisticSteeringMessage): boolean {
  const item = items.find(({ submissionId }) => submissionId === steer.submissionId);
  // A prompt absent from the snapshot decides nothing, so its steer stays until a later queue or
  // the end of the request.
  if (!item || sessionId !== steer.sessionId) return false;
  return (
    isSteering(item) || item.deliveryMode === "follow_up" || ["failed", "cancelled", "hidden"].includes(item.status)
  );
}
