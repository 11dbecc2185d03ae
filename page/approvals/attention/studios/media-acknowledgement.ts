// A studio may show a result before its record has reached the page; the record is marked read as soon as it has.

import { needsAttention } from "../../../../shared/attention/attention-rules.ts";
import type { MediaTarget, TaskAttentionRecord } from "../../../../shared/attention/records.ts";

interface PendingAcknowledgement extends PromiseWithResolvers<void> {
  fallbackId?: string;
  inFlight?: boolean;
}

/** Equal for two targets that name the same result. */
export function mediaTargetKey(target: MediaTarget): string {
  switch (target.kind) {
    case "image-to-ui-result":
      return `image-to-ui:${target.jobId}`;
    case "prompt-image-result":
      return target.sessionId === null
        ? `image:null:${target.batchId}:${target.sessionIds.toSorted().join("\x1f")}`
        : `image:${target.sessionId}:${target.batchId}`;
    case "prompt-drama-result":
      return JSON.stringify(["drama", target.projectId, target.episodeId, target.shotId, target.attemptId]);
    case "prompt-video-result":
      return `video:${target.sessionId}:${target.jobId}`;
  }
}

export function createMediaAcknowledgements(
  records: () => TaskAttentionRecord[],
  acknowledgeRecord: (id: string) => Promise<unknown>,
) {
  const pending = new Map<string, PendingAcknowledgement>();

  function settle(key: string): void {
    pending.get(key)?.resolve();
    pending.delete(key);
  }

  /** Call it whenever the records have changed. */
  function retry(): void {
    for (const [key, acknowledgement] of pending) {
      if (acknowledgement.inFlight) continue;
      const matching = records()
        .filter(({ target }) => target.kind !== "thread-approval" && mediaTargetKey(target) === key)
        .sort((a, b) => b.updatedAtMs - a.updatedAtMs || b.createdAtMs - a.createdAtMs);
      const id = matching.length > 0 ? matching.find(needsAttention)?.id : acknowledgement.fallbackId;
      if (id) {
        acknowledgement.inFlight = true;
        void acknowledgeRecord(id).then(() => settle(key));
      } else if (matching.length > 0) {
        settle(key);
      }
    }
  }

  /** `fallbackId` is marked read if no record names the target. */
  function acknowledge(target: MediaTarget, fallbackId?: string): Promise<void> {
    const key = mediaTargetKey(target);
    const acknowledgement: PendingAcknowledgement = pending.get(key) ?? Promise.withResolvers();
    acknowledgement.fallbackId ??= fallbackId;
    pending.set(key, acknowledgement);
    retry();
    return acknowledgement.promise;
  }

  function settleAll(): void {
    for (const key of pending.keys()) settle(key);
  }

  return { acknowledge, retry, settleAll };
}
