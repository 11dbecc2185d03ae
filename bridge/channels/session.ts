import type { AccountBootstrap } from "../../shared/account/account-records.ts";
import type { ExecutionRecord } from "../../shared/agent/execution-record.ts";
import type { BootstrapData } from "../../shared/session/bootstrap-data.ts";
import type { RuntimeEvent } from "../../shared/session/progress/runtime-event.ts";
import type { SessionQueueSnapshot } from "../../shared/session/queue/submission.ts";
import type { Session } from "../../shared/session/session.ts";
import type {
  DeleteSessionResult,
  EditQueuedSubmissionRequest,
  EnqueuePromptRequest,
  FirstPromptRequest,
  InferenceAcceptance,
  QueuedSubmissionRequest,
  ReorderQueuedSubmissionsRequest,
} from "../../shared/session/session-requests.ts";
import type { SessionResponse } from "../../shared/session/session-response.ts";
import { push, request } from "../members.ts";

/** The workbench as the page starts from it: the host's data and the account. */
export type PageBootstrapData = BootstrapData & { account: AccountBootstrap };

type QueueChange = [change: QueuedSubmissionRequest];

export const sessionMembers = {
  /** A refresh leaves out what the page was told of each session's lifecycle by the first answer. */
  getBootstrapData: request<[viewingSessionId?: string, isRefresh?: boolean], PageBootstrapData>(
    "session:get-bootstrap-data",
  ),
  getSession: request<[sessionId: string], Session | undefined>("session:get-session"),
  readSessions: request<[sessionIds: string[]], Session[]>("session:read-sessions"),
  /** All runs of the turns, newest first; a session itself holds only its latest ones. */
  readRuns: request<[of: { sessionId: string; turnMessageIds: string[] }], ExecutionRecord[]>("session:read-runs"),
  /** Returns the ids of those in whose prompts and answers every word of the query stands. */
  searchSessions: request<[query: string], string[]>("session:search-sessions"),
  createSessionDraft: request<[workspacePath?: string], Session>("session:create-session-draft"),
  renameSession: request<[change: { sessionId: string; title: string }], Session | undefined>("session:rename-session"),
  deleteSession: request<[target: { sessionId: string }], DeleteSessionResult>("session:delete-session"),
  /** Returns the ids of those that are deleted. */
  deleteSessions: request<[sessionIds: string[]], string[]>("session:delete-sessions"),
  enqueuePrompt: request<[prompt: EnqueuePromptRequest], InferenceAcceptance>("session:enqueue-prompt"),
  createSessionAndEnqueuePrompt: request<
    [prompt: FirstPromptRequest],
    { session?: Session; acceptance: InferenceAcceptance }
  >("session:create-session-and-enqueue-prompt"),
  restoreCheckpoint: request<[target: { sessionId: string; checkpointId: string }], SessionResponse>(
    "session:restore-checkpoint",
  ),
  onRuntimeEvent: push<RuntimeEvent>("session:runtime-event"),
};

export const queueMembers = {
  reorderQueuedSubmissions: request<[change: ReorderQueuedSubmissionsRequest], SessionQueueSnapshot>(
    "session:reorder-queued-submissions",
  ),
  editQueuedSubmission: request<[change: EditQueuedSubmissionRequest], SessionQueueSnapshot>(
    "session:edit-queued-submission",
  ),
  cancelQueuedSubmission: request<QueueChange, SessionQueueSnapshot>("session:cancel-queued-submission"),
  restoreQueuedSubmission: request<QueueChange, SessionQueueSnapshot>("session:restore-queued-submission"),
  steerQueuedSubmission: request<QueueChange, SessionQueueSnapshot>("session:steer-queued-submission"),
  unsteerQueuedSubmission: request<QueueChange, SessionQueueSnapshot>("session:unsteer-queued-submission"),
};
