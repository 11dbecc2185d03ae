// A prompt on its way through a session's queue.
import { z } from "zod";
import { FrozenProviderRoute } from "../../providers/frozen-provider-route.ts";
import { count, nonEmptyText, timestamp } from "../../schemas.ts";
import { activeStatuses, hasPromptContent, submissionStatuses } from "./submission-rules.ts";

export const PromptAttachmentSnapshot = z
  .object({
    id: nonEmptyText,
    name: nonEmptyText,
    path: nonEmptyText,
    kind: z.enum(["file", "image", "directory"]),
    source: z.enum(["picker", "paste", "drop", "file-tree"]),
    mimeType: z.string().nullable(),
    size: z.number().min(0).nullable(),
    previewText: z.string().nullish(),
    previewTruncated: z.boolean().optional(),
  })
  .readonly();
export type PromptAttachmentSnapshot = z.infer<typeof PromptAttachmentSnapshot>;

/** The expert chosen for one prompt, as the catalogue described it at that time. */
export const ExpertSelection = z
  .object({ expertId: nonEmptyText, expertVersion: nonEmptyText, profileDigest: nonEmptyText })
  .readonly();
export type ExpertSelection = z.infer<typeof ExpertSelection>;

/** The generated picture or video whose prompt is to be revised. */
export const RevisionTargetSelector = z.discriminatedUnion("mediaType", [
  z.strictObject({ mediaType: z.literal("image"), taskId: z.string().trim().min(1), jobId: z.null() }),
  z.strictObject({ mediaType: z.literal("video"), taskId: z.null(), jobId: z.string().trim().min(1) }),
]);
export type RevisionTargetSelector = z.infer<typeof RevisionTargetSelector>;

const reviewMembers = {
  /** The reviewed item. */
  id: nonEmptyText,
  sessionId: nonEmptyText,
  editableText: nonEmptyText.max(200_000),
  turnMessageId: z.string().nullish(),
};

/** Marks a prompt that answers a review instead of opening a subject of its own. */
export const ReviewContinuation = z.discriminatedUnion("kind", [
  z.object({ ...reviewMembers, kind: z.enum(["content_review", "ppt_stage", "image_gen"]) }).readonly(),
  z
    .object({
      ...reviewMembers,
      kind: z.literal("kb_write"),
      // Only the proposal of a single article can be answered with a prompt.
      knowledgeBase: z.looseObject({
        proposalId: nonEmptyText,
        articleId: nonEmptyText,
        sourcePromotion: z.undefined().optional(),
        batch: z.tuple([]).optional(),
      }),
    })
    .readonly(),
]);
export type ReviewContinuation = z.infer<typeof ReviewContinuation>;

/** Where a steering prompt stands inside the turn that it joins. */
export const SteeringMessageAnchor = z
  .object({
    turnMessageId: nonEmptyText,
    /** The turn's last timeline entry when the prompt came; 0 for none. */
    afterSequence: count,
    submittedAt: timestamp,
  })
  .readonly();
export type SteeringMessageAnchor = z.infer<typeof SteeringMessageAnchor>;

/** Records of the queue never change: a new state is a new record, so that snapshots can share what stayed the same. */
export const SessionSubmissionSnapshot = z
  .object({
    submissionId: nonEmptyText,
    sessionId: z.string(),
    prompt: z.string(),
    displayPrompt: z.string(),
    attachments: z.array(PromptAttachmentSnapshot).readonly(),
    skillId: nonEmptyText.optional(),
    reviewContinuation: ReviewContinuation.optional(),
    expertContext: ExpertSelection.nullish(),
    promptCorvantaRevisionTarget: RevisionTargetSelector.optional(),
    frozenRoute: FrozenProviderRoute.nullish(),
    deliveryMode: z.enum(["follow_up", "steer"]),
    status: z.enum(submissionStatuses),
    revision: count,
    enqueueSequence: count,
    steerSequence: count.nullable(),
    /** The place that the user gave it; 0 is the first. */
    queueOrder: count.nullish(),
    /** The operation before a resume, or the one that took the prompt as steering. */
    parentOperationId: z.string().nullable(),
    operationId: z.string().nullable(),
    /** The user message that the prompt became or joined. */
    turnMessageId: z.string().nullable(),
    steeringMessage: SteeringMessageAnchor.optional(),
    createdAt: timestamp,
    updatedAt: timestamp,
    undoExpiresAt: timestamp.nullable(),
  })
  .refine(hasPromptContent, "a blank prompt needs an attachment")
  .refine(
    ({ sessionId, reviewContinuation }) => !reviewContinuation || reviewContinuation.sessionId === sessionId,
    "the review belongs to another session",
  )
  .readonly();
export type SessionSubmissionSnapshot = z.infer<typeof SessionSubmissionSnapshot>;

export const SessionQueueSnapshot = z
  .object({
    sessionId: z.string(),
    /** Raised by every change of the queue. */
    revision: count,
    items: z.array(SessionSubmissionSnapshot).readonly(),
    /** The prompt that is being worked on. */
    activeSubmissionId: z.string().nullable(),
    queuedCount: count,
    notice: z.string().nullable(),
  })
  .refine(isConsistentQueue, "the items don't bear out the queue")
  .readonly();
export type SessionQueueSnapshot = z.infer<typeof SessionQueueSnapshot>;

export const isPromptAttachmentSnapshot = (value: unknown): value is PromptAttachmentSnapshot =>
  PromptAttachmentSnapshot.safeParse(value).success;

export const isExpertSelection = (value: unknown): value is ExpertSelection => ExpertSelection.safeParse(value).success;

export const isReviewContinuation = (value: unknown): value is ReviewContinuation =>
  ReviewContinuation.safeParse(value).success;

export function isSessionSubmissionSnapshot(value: unknown, sessionId: string): value is SessionSubmissionSnapshot {
  const parsed = SessionSubmissionSnapshot.safeParse(value);
  return parsed.success && parsed.data.sessionId === sessionId;
}

/** A clean copy of a stored queue of the session, or null. */
export function sanitizeSessionQueueSnapshot(value: unknown, sessionId: string): SessionQueueSnapshot | null {
  const parsed = SessionQueueSnapshot.safeParse(value);
  return parsed.success && parsed.data.sessionId === sessionId ? parsed.data : null;
}

function isConsistentQueue(queue: {
  sessionId: string;
  items: readonly SessionSubmissionSnapshot[];
  activeSubmissionId: string | null;
  queuedCount: number;
}): boolean {
  const working = queue.items.filter(({ status }) => status === "claimed" || status === "running");
  return (
    queue.items.every(({ sessionId }) => sessionId === queue.sessionId) &&
    new Set(queue.items.map(({ submissionId }) => submissionId)).size === queue.items.length &&
    queue.items.filter(({ status }) => activeStatuses.includes(status)).length === queue.queuedCount &&
    working.length <= 1 &&
    (working[0]?.submissionId ?? null) === queue.activeSubmissionId
  );
}
