// What the queue card shows: the prompts that wait for their turn, and what the user may do with each.
import type { SessionSubmissionSnapshot } from "../../../shared/session/queue/submission.ts";
import { compareSubmissionPriority, isSubmissionMutable } from "../../../shared/session/queue/submission-rules.ts";
import { translated } from "../../texts/fixed-texts.ts";

/**
 * Built anew by withActions for each waiting prompt; the flags are derived from the snapshot's own
 * fields and not kept anywhere else.
 */
export interface SubmissionQueueItem extends SessionSubmissionSnapshot {
  canSteer: boolean;
  canUnsteer: boolean;
  canEdit: boolean;
  canCancel: boolean;
  /** A cancelled prompt is never offered again. */
  canRestore: false;
  undoRemainingMs: 0;
}

interface ActiveSlots {
  activeSlotCount: number;
  maxActiveSlots: number;
}

export interface SubmissionQueueView extends ActiveSlots {
  items: SubmissionQueueItem[];
  notice: string | null;
  compactionLabel: null;
}

/**
 * The returned counts are the caller's, not derived from the list. The notice depends on the
 * filtered list: with only running prompts in items, it is null.
 */
export function buildSubmissionQueueView({
  items,
  activeSlotCount,
  maxActiveSlots,
  notice,
}: ActiveSlots & { items: readonly SessionSubmissionSnapshot[]; notice: string | null }): SubmissionQueueView {
  // Sorting comes before the mapping and works on the filtered copy, so the readonly input keeps
  // its order.
  const waiting = items.filter(waitsForItsTurn).sort(compareSubmissionPriority).map(withActions);
  return {
    items: waiting,
    activeSlotCount,
    maxActiveSlots,
    notice: waiting.length > 0 && notice ? translated(notice) : null,
    compactionLabel: null,
  };
}

function waitsForItsTurn({ status, steeringMessage, operationId, turnMessageId }: SessionSubmissionSnapshot): boolean {
  // Such a prompt stands inside the turn that it steers; without this line a "steering" one would
  // appear in the card as well.
  if (steeringMessage) return false;
  // One missing id is enough to keep a paused prompt here; only one with both has begun its turn.
  if (status === "paused") return operationId === null || turnMessageId === null;
  return status === "queued" || status === "steering";
}

/**
 * A mutable prompt with mode "steer" gets canSteer false and the other three flags true; one that
 * isn't mutable gets four times false.
 */
function withActions(submission: SessionSubmissionSnapshot): SubmissionQueueItem {
  const mutable = isSubmissionMutable(submission);
  return {
    ...submission,
    canSteer: mutable && submission.deliveryMode === "follow_up",
    canUnsteer: mutable && submission.deliveryMode === "steer",
    canEdit: mutable,
    canCancel: mutable,
    canRestore: false,
    undoRemainingMs: 0,
  };
}
