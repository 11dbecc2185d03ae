// What the queue card shows: the prompts that wait for their turn, and what the person may do with each.
import {
  compareSubmissionPriority,
  isSubmissionMutable,
  type SessionSubmissionSnapshot,
} from "../../shared/session/submission.ts";
import { type TextCatalogue, t } from "../shell/texts.ts";

/**
 * Everything the host's snapshot holds plus the flags for its buttons, so the card reads one
 * object per prompt.
 */
export interface SubmissionQueueItem extends SessionSubmissionSnapshot {
  /**
   * True only for a mutable prompt with delivery mode "follow_up". The next flag tests the same
   * field for "steer", so the two are never true together.
   */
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

/** The host writes each notice in one language; these are its texts and their counterparts. */
export const queueNoticeTexts = {
  "queue.compactionWaits": {
    "zh-CN": "正在等待压缩上下文",
    "en-US": "Waiting to compact the context",
  },
  "queue.compactionRetryWaits": {
    "zh-CN": "正在等待重试压缩上下文",
    "en-US": "Waiting to compact the context again",
  },
  "queue.compactionRetries": {
    "zh-CN": "正在重试压缩上下文",
    "en-US": "Compacting the context again",
  },
  "queue.differentExpert": {
    "zh-CN": "已选择其他专家。这条提示会留在队列中，在当前轮次结束后单独处理。",
    "en-US": "A different expert is selected. This prompt stays queued as a separate follow-up after the current turn.",
  },
} satisfies TextCatalogue;

/**
 * Filters, then sorts, then adds the flags; the slot counts pass through untouched. The notice
 * becomes null when no prompt waits or when its text is empty.
 */
export function buildSubmissionQueueView({
  items,
  activeSlotCount,
  maxActiveSlots,
  notice,
}: ActiveSlots & { items: readonly SessionSubmissionSnapshot[]; notice: string | null }): SubmissionQueueView {
  // The filter yields a fresh array, so the in-place sort can't disturb the order of the caller's
  // items.
  const waiting = items.filter(waitsForItsTurn).sort(compareSubmissionPriority).map(withActions);
  return {
    items: waiting,
    activeSlotCount,
    maxActiveSlots,
    notice: waiting.length > 0 && notice ? localizedNotice(notice) : null,
    compactionLabel: null,
  };
}

/**
 * Tests the steering message before the status: a prompt that carries one is left out even while
 * it is "queued".
 */
function waitsForItsTurn({ status, steeringMessage, operationId, turnMessageId }: SessionSubmissionSnapshot): boolean {
  if (steeringMessage) return false;
  // With both ids set, work has begun and the prompt leaves the queue. With operationId
  // "operation-1" and turnMessageId null it still waits.
  if (status === "paused") return operationId === null || turnMessageId === null;
  return status === "queued" || status === "steering";
}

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

/**
 * Looks the text up by its wording, in either language, and must match it whole. A notice that the
 * table lacks is shown as the host wrote it.
 */
function localizedNotice(notice: string): string {
  // "正在重试压缩上下文" is among the texts of "queue.compactionRetries", so that key goes to t.
  const known = Object.entries(queueNoticeTexts).find(([, texts]) => Object.values(texts).includes(notice));
  return known ? t(known[0]) : notice;
}
