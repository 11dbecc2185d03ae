import { randomUUID } from "node:crypto";
import type { ToolLoopCheckpoint, TurnFrame } from "../../../shared/agent/tool-records.ts";
import type { FrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import type {
  ExpertSelection,
  PromptAttachmentSnapshot,
  ReviewContinuation,
} from "../../../shared/session/queue/submission.ts";

/** A prompt as a turn takes it up, from the queue or directly. */
export interface PromptSubmission {
  /** Empty for the active session. */
  sessionId: string;
  prompt: string;
  /** What the thread shows in place of the prompt. */
  displayPrompt?: string;
  attachments?: readonly PromptAttachmentSnapshot[];
  skillId?: string | null;
  expertContext?: ExpertSelection | null;
  /** The review that the prompt answers. */
  reviewContinuation?: ReviewContinuation;
  frozenRoute?: FrozenProviderRoute | null;
  /** The generated picture or video whose prompt is to be revised, as the page names it. */
  promptCorvantaRevisionTarget?: unknown;
  /** Set when the host itself goes on with the turn of an existing user message. */
  internalTurn?: NonNullable<TurnFrame["internalTurn"]>;
}

/** Whose turn it is, and where it goes on when it was interrupted. */
export interface TurnOptions {
  submissionId: string;
  operationId: string;
  turnMessageId: string;
  resumeCheckpoint?: ToolLoopCheckpoint;
}

export const newOperationId = () => `operation-${randomUUID()}`;
export const newTurnId = () => `turn-${randomUUID()}`;
export const submissionJobId = (submissionId: string) => `inference-${submissionId}`;
