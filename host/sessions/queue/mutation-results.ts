import { z } from "zod";
import { SessionQueueSnapshot, SessionSubmissionSnapshot } from "../../../shared/session/queue/submission.ts";

export const inboxMutationFailureReasons = ["empty", "not_found", "not_mutable", "undo_expired", "queue_full"] as const;
export type InboxMutationFailureReason = (typeof inboxMutationFailureReasons)[number];

/** The answer to one change of a queue. */
export const InboxMutationResult = z.discriminatedUnion("ok", [
  z.object({ ok: z.literal(true), submission: SessionSubmissionSnapshot, snapshot: SessionQueueSnapshot }).readonly(),
  z
    .object({ ok: z.literal(false), reason: z.enum(inboxMutationFailureReasons), snapshot: SessionQueueSnapshot })
    .readonly(),
]);
export type InboxMutationResult = z.infer<typeof InboxMutationResult>;

/** A result as it is stored. It names its prompt instead of repeating it, since the queue is stored beside it. */
export const StoredMutationResult = z.discriminatedUnion("ok", [
  z.strictObject({ ok: z.literal(true), submissionId: z.string() }),
  z.strictObject({ ok: z.literal(false), reason: z.enum(inboxMutationFailureReasons) }),
]);
export type StoredMutationResult = z.infer<typeof StoredMutationResult>;

/** A clean copy of an answer that an earlier release stored whole, or null when it doesn't fit the session's present queue. */
export function sanitizeInboxMutationResult(
  value: unknown,
  sessionId: string,
  currentItems: readonly SessionSubmissionSnapshot[],
): InboxMutationResult | null {
  const parsed = InboxMutationResult.safeParse(value);
  if (!parsed.success || parsed.data.snapshot.sessionId !== sessionId) return null;
  const { items } = parsed.data.snapshot;
  const lists = (list: readonly SessionSubmissionSnapshot[], id: string) =>
    list.some(({ submissionId }) => submissionId === id);
  if (!items.every(({ submissionId }) => lists(currentItems, submissionId))) return null;
  if (parsed.data.ok && !lists(items, parsed.data.submission.submissionId)) return null;
  return parsed.data;
}
