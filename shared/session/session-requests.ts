// What the page asks of a session, and what the queue answers.
import { z } from "zod";
import { ModelPreference } from "../account/model-preference.ts";
import { nonEmptyText, timestamp } from "../schemas.ts";
import type { BootstrapData } from "./bootstrap-data.ts";
import { SessionExecutionSnapshot } from "./queue/execution.ts";
import {
  ExpertSelection,
  PromptAttachmentSnapshot,
  RevisionTargetSelector,
  SessionQueueSnapshot,
  SessionSubmissionSnapshot,
} from "./queue/submission.ts";
import type { Session } from "./session.ts";

export const InferenceAcceptance = z.object({
  /** "running": it started at once; "queued": it waits; "rejected": nothing will run. */
  status: z.enum(["running", "queued", "rejected"]),
  reason: z
    .enum([
      "session_busy",
      "resource_conflict",
      "provider_limit",
      "global_limit",
      "queue_full",
      "compaction_waiting",
      "compaction_failed",
    ])
    .nullable(),
  submission: SessionSubmissionSnapshot.nullable(),
  queue: SessionQueueSnapshot,
  execution: SessionExecutionSnapshot,
  acceptedAt: timestamp,
});
export type InferenceAcceptance = z.infer<typeof InferenceAcceptance>;

/** A prompt that answers a content review, with the revision that the user saw. */
export const ContentReviewAnswer = z.strictObject({ approvalId: nonEmptyText, revision: z.number(), text: z.string() });
export type ContentReviewAnswer = z.infer<typeof ContentReviewAnswer>;

export const EnqueuePromptRequest = z.object({
  sessionId: nonEmptyText,
  /** A repeated id gets the first answer again. */
  mutationId: nonEmptyText,
  prompt: z.string(),
  displayPrompt: z.string().optional(),
  attachments: z.array(PromptAttachmentSnapshot).readonly(),
  skillId: nonEmptyText.nullish(),
  expertContext: ExpertSelection.nullish(),
  contentReview: ContentReviewAnswer.optional(),
  promptCorvantaRevisionTarget: RevisionTargetSelector.optional(),
});
export type EnqueuePromptRequest = z.infer<typeof EnqueuePromptRequest>;

/** A prompt that opens its thread. */
export const FirstPromptRequest = EnqueuePromptRequest.omit({ sessionId: true }).extend({
  /** Names the thread; without it the prompt does. */
  title: z.string().optional(),
  workspacePath: z.string().optional(),
  modelPreference: ModelPreference.optional(),
});
export type FirstPromptRequest = z.infer<typeof FirstPromptRequest>;

/** A prompt that runs at once, beside the queue. */
export const SubmitPromptRequest = EnqueuePromptRequest.omit({ mutationId: true, contentReview: true })
  .partial({ attachments: true })
  .extend({
    /** Empty for the active session. */
    sessionId: z.string(),
    /** Checked by the turn, which answers a bad one in the thread. */
    promptCorvantaRevisionTarget: z.unknown().optional(),
  });
export type SubmitPromptRequest = z.infer<typeof SubmitPromptRequest>;

export const ResumePausedSubmissionRequest = z.object({
  sessionId: nonEmptyText,
  submissionId: nonEmptyText,
  mutationId: nonEmptyText,
  /** The operation under which the prompt paused. */
  expectedOperationId: nonEmptyText,
  /** The user has confirmed going on although the workspace's memory contradicts itself. */
  allowWorkspaceMemoryConflict: z.boolean().optional(),
  expertPreparationRetry: z.object({ preparationId: nonEmptyText, expectedAttempt: z.number() }).optional(),
});
export type ResumePausedSubmissionRequest = z.infer<typeof ResumePausedSubmissionRequest>;

export interface QueuedSubmissionRequest {
  sessionId: string;
  submissionId: string;
  mutationId: string;
}

export interface EditQueuedSubmissionRequest extends QueuedSubmissionRequest {
  prompt: string;
  displayPrompt?: string;
  attachments: readonly PromptAttachmentSnapshot[];
}

export interface ReorderQueuedSubmissionsRequest {
  sessionId: string;
  orderedSubmissionIds: string[];
  mutationId: string;
}

export interface DeleteSessionResult {
  deleted: boolean;
  activeSessionId: string | null;
  starterSession: Session | null;
  bootstrap: BootstrapData;
}
