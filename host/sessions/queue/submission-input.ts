/*
 * Describes and checks what `enqueue` and `edit` of the inbox accept. The refinement looks at the
 * object as a whole, since a blank prompt is allowed when there is an attachment.
 */
import { z } from "zod";
import type { FrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import { nonEmptyText } from "../../../shared/schemas.ts";
import {
  ExpertSelection,
  PromptAttachmentSnapshot,
  ReviewContinuation,
  RevisionTargetSelector,
} from "../../../shared/session/queue/submission.ts";
import { hasPromptContent } from "../../../shared/session/queue/submission-rules.ts";

/** What a prompt brings into the queue, and what an edit puts in its place. */
export const QueueSubmissionInput = z
  .object({
    mutationId: nonEmptyText,
    prompt: z.string(),
    /** What the thread shows in place of the prompt. */
    displayPrompt: z.string().optional(),
    attachments: z.array(PromptAttachmentSnapshot).readonly(),
    skillId: nonEmptyText.nullish(),
    reviewContinuation: ReviewContinuation.optional(),
    expertContext: ExpertSelection.nullish(),
    promptCorvantaRevisionTarget: RevisionTargetSelector.optional(),
    frozenRoute: z.custom<FrozenProviderRoute | null>().optional(),
  })
  .refine(hasPromptContent, "a blank prompt needs an attachment")
  .readonly();
export type QueueSubmissionInput = z.infer<typeof QueueSubmissionInput>;

/**
 * Reports a failed check as false instead of throwing. The parsed copy is dropped, so callers go
 * on with the object they passed in, including members that the schema doesn't know.
 */
export const isQueueSubmissionInput = (value: unknown): value is QueueSubmissionInput =>
  QueueSubmissionInput.safeParse(value).success;
