import type { ModelPreference } from "../account/model-preference.ts";
import type { EvidenceSnapshot } from "../agent/evidence-snapshot.ts";
import type { ExecutionOutline } from "../agent/execution-outline.ts";
import type { ExecutionRecord } from "../agent/execution-record.ts";
import type { PendingIntent } from "../agent/pending-intent.ts";
import type { SkillTaskInvocation } from "../agent/skill-task-invocation.ts";
import type { ToolActionResult } from "../agent/tool-action-result.ts";
import type { ApprovalRequest } from "../approvals/approval-request.ts";
import type { PanelOrder } from "../media/panel-images.ts";
import type { MessageBlock } from "./message-block.ts";
import type { TaskRuntimeStep } from "./progress/runtime-step.ts";
import type { RuntimeSummary, SessionLifecycleState, VerificationStatus } from "./progress/runtime-summary.ts";
import type { TaskTimelineEntry } from "./progress/task-timeline.ts";
import type { ExpertSelection, PromptAttachmentSnapshot } from "./queue/submission.ts";

export type MessageRole = "user" | "assistant" | "system";

/** A message that changes is replaced by a new one: saves and logs notice nothing else. */
export interface SessionMessage {
  /** The id of a turn is the id of its user message. */
  readonly id: string;
  readonly role: MessageRole;
  readonly title: string;
  readonly content: string;
  /** Local date and time. */
  readonly timestampLabel: string;
  /** The expert whom the user chose for the turn. */
  readonly expertContext?: ExpertSelection | null;
  readonly blocks?: MessageBlock[];
}

/** How the host's work on a turn ended. */
export type TurnEnd =
  | "completed"
  | "failed"
  /** The user declined what the turn asked for. */
  | "cancelled"
  /** The user stopped the turn, and went on with another prompt. */
  | "stopped"
  /** The user stopped it, or something cut it off, and it waits for Resume. */
  | "paused";

/** A point to which the thread's state can be taken back. */
export interface SessionCheckpoint {
  id: string;
  label: string;
  summary: string;
  runtimeSummary: RuntimeSummary;
  executionOutline: ExecutionOutline;
  createdAt: string;
  diffPreview: string[];
  verificationStatus: VerificationStatus;
}

/** The preparation of an expert's skills that failed after its approval and may be tried again. */
export interface ExpertPreparationRetry {
  preparationId: string;
  submissionId: string;
  operationId: string;
  turnMessageId: string;
  /** From 1. */
  attempt: number;
}

/** One thread of the user, as it is stored and shown. */
export interface Session {
  id: string;
  title: string;
  /** The name that the user gave; it wins over `title`. */
  customTitle?: string;
  summary: string;
  /** Empty without a workspace. */
  workspacePath: string;
  /** Oldest first. */
  messages: SessionMessage[];
  /** Attachments that later turns still know. */
  attachmentMemory?: PromptAttachmentSnapshot[];
  /** Newest first. */
  executionHistory: ExecutionRecord[];
  /** Milliseconds by the turn's user message. */
  turnElapsedMs: Record<string, number>;
  /** By the turn's user message; a turn that is in work has none. */
  turnEnds: Record<string, TurnEnd>;
  lifecycleState: SessionLifecycleState;
  runtimeSummary: RuntimeSummary;
  /** Newest first. */
  runtimeSteps?: TaskRuntimeStep[];
  /** Newest first, one for each action. */
  toolActionResults?: ToolActionResult[];
  checkpoints: SessionCheckpoint[];
  /** How often a checkpoint was restored. */
  rewindCount: number;
  lastVerificationSummary: string | null;
  pendingIntent: PendingIntent | null;
  taskTimeline?: TaskTimelineEntry[];
  /** The older form of `taskTimeline`, read only where that is absent. */
  timeline?: { entries: TaskTimelineEntry[] };
  modelPreference?: ModelPreference;
  skillInvocations?: SkillTaskInvocation[];
  /** Newest first, one for each turn. */
  evidenceSnapshots?: { turnMessageId: string; snapshot: EvidenceSnapshot }[];
  /** The document that the user is reviewing outside a pending approval. */
  contentReview?: ApprovalRequest | null;
  /** Set in the thread that a panel's order has begun. */
  panelOrder?: PanelOrder;
  /** The video work that the thread is about. */
  videoCorvantaContext?: Record<string, unknown>;
  /** The generated pictures and videos whose prompts the thread revises. */
  promptCorvantaRevisionContext?: {
    schemaVersion: 1;
    imageTasks: Record<string, unknown>;
    videoJobs: Record<string, unknown>;
  };
  /** Only in the page's copy. */
  expertPreparationRetry?: ExpertPreparationRetry | null;
}
