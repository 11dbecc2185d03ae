import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { FrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import type { SessionQueueSnapshot } from "../../../shared/session/queue/submission.ts";
import type { InferenceAcceptance } from "../../../shared/session/session-requests.ts";
import { SingleFlight } from "../../core/single-flight.ts";
import type { DurableSessionInbox } from "../queue/session-inbox.ts";
import { InferenceScheduler } from "../scheduler/inference-scheduler.ts";
import type { UserPauseRecord } from "../settlement/user-pause.ts";
import type { PromptSubmission } from "./agent-turn.ts";

/** What waits, runs, pauses and has been accepted; the maps are by session. */
export interface AdmissionState {
  readonly inferenceScheduler: InferenceScheduler;
  /** The inboxes in use; `getSessionInbox` makes a missing one from the two maps below. */
  readonly sessionInboxes: Map<string, DurableSessionInbox>;
  /** The queues as the page saw them last. */
  readonly sessionInboxSnapshots: Map<string, SessionQueueSnapshot>;
  /** The stored answers to queue changes. */
  readonly sessionInboxMutationResults: Map<string, Record<string, unknown>>;
  /** By session, then by mutation id. */
  readonly inferenceAcceptances: Map<string, Map<string, InferenceAcceptance>>;
  /** By session and mutation id, as a JSON pair. */
  readonly promptAdmissionsInFlight: SingleFlight<InferenceAcceptance, string>;
  /** Fulfilled when the session's newest prompt has its place in the queue; the next one waits for it. */
  readonly lastEnqueueBySession: Map<string, Promise<unknown>>;
  /** The scheduler's jobs of queued prompts, from their registration to the end of their turn. */
  readonly registeredSubmissionJobs: Set<string>;
  /** The route that was last frozen for the session. */
  readonly frozenRouteBySession: Map<string, FrozenProviderRoute | null>;

  /** The operation and the submission that the session works on now. */
  readonly operationIdBySession: Map<string, string>;
  readonly submissionIdBySession: Map<string, string>;
  /** The turn that it works on, or worked on last. */
  readonly latestTurnBySession: Map<string, string>;
  readonly directPromptTurns: Map<string, DirectPromptTurn>;
  readonly interruptibleSessionTasks: Map<string, Set<InterruptibleSessionTask>>;
  /** Their work was cancelled: deleted sessions for good, others until the cancelled operation has ended. */
  readonly cancelledSessions: Set<string>;

  /** The model calls under way, each ended by its controller. */
  readonly providerCompletionOwnersBySession: Map<string, Set<AbortController>>;
  /** The attempt of a model call that steering may interrupt. */
  readonly steerableProviderRequestsBySession: Map<string, SteerableProviderRequest>;
  /** The request to a provider or connector beside the turn's model calls. */
  readonly providerRequestAbortBySession: Map<string, AbortController>;
  /** Resolves when that request has ended, however it did. */
  readonly providerRequestSettledBySession: Map<string, { controller: AbortController; promise: Promise<void> }>;
  /** Ends work that belongs to the session as a whole, such as a change of its model. */
  readonly sessionLifecycleAbortBySession: Map<string, AbortController>;
  /** In the order in which they were steered. */
  readonly pendingSteerInputsBySession: Map<string, PendingSteerInput[]>;

  readonly userPausedSessions: Map<string, UserPauseRecord>;
  /** Their last turn stopped with its work kept and waits for a decision. */
  readonly pausedPromptSessions: Set<string>;
  /** Submissions whose paused turn a new prompt is just ending. */
  readonly supersededPausedSubmissions: Set<string>;
  /** Who may go on although the workspace's memory contradicts itself. */
  readonly allowWorkspaceMemoryConflictBySubmission: Set<string>;
  readonly allowWorkspaceMemoryConflictBySession: Set<string>;
  /** Sessions whose queue a failed compaction holds back. */
  readonly compactionPausedSessions: Set<string>;
  readonly pendingCompactionsBySession: Map<string, PendingCompaction>;
  /** The approved action whose consequences are being worked on. */
  readonly approvalContinuationsBySession: Map<string, ApprovalRequest>;
}

/** A turn that runs without the queue, kept while it is paused so that it can be resumed. */
export interface DirectPromptTurn {
  submission: PromptSubmission;
  turnMessageId: string;
  submissionId: string;
  operationId: string;
  /** The scheduler's job, once the turn has been resumed. */
  resumeJobId?: string;
}

export interface SteerableProviderRequest {
  operationId: string;
  turnMessageId: string;
  controller: AbortController;
}

/** Work of a session that can be told to stop. */
export interface InterruptibleSessionTask {
  readonly controller: AbortController;
  /** Also aborted when the work that started the task is to end. */
  readonly signal: AbortSignal;
  /** Fulfilled when the task has ended, however it did. */
  readonly settled: Promise<void>;
}

/** A prompt that waits to join a running operation. */
export interface PendingSteerInput {
  submissionId: string;
  operationId: string;
  prompt: string;
}

export interface PendingCompaction {
  mutationId: string;
  operationId: string;
  requestId: string;
}

export function createAdmissionState(): AdmissionState {
  return {
    inferenceScheduler: new InferenceScheduler(),
    sessionInboxes: new Map(),
    sessionInboxSnapshots: new Map(),
    sessionInboxMutationResults: new Map(),
    inferenceAcceptances: new Map(),
    promptAdmissionsInFlight: new SingleFlight(),
    lastEnqueueBySession: new Map(),
    registeredSubmissionJobs: new Set(),
    frozenRouteBySession: new Map(),

    operationIdBySession: new Map(),
    submissionIdBySession: new Map(),
    latestTurnBySession: new Map(),
    directPromptTurns: new Map(),
    interruptibleSessionTasks: new Map(),
    cancelledSessions: new Set(),

    providerCompletionOwnersBySession: new Map(),
    steerableProviderRequestsBySession: new Map(),
    providerRequestAbortBySession: new Map(),
    providerRequestSettledBySession: new Map(),
    sessionLifecycleAbortBySession: new Map(),
    pendingSteerInputsBySession: new Map(),

    userPausedSessions: new Map(),
    pausedPromptSessions: new Set(),
    supersededPausedSubmissions: new Set(),
    allowWorkspaceMemoryConflictBySubmission: new Set(),
    allowWorkspaceMemoryConflictBySession: new Set(),
    compactionPausedSessions: new Set(),
    pendingCompactionsBySession: new Map(),
    approvalContinuationsBySession: new Map(),
  };
}
