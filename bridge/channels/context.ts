/*
 * Ties the calls for compacting a context, answering memory candidates and searching mentions to
 * their channels, one table for each of these subjects.
 */
import type {
  CompactContextRequest,
  MemoryConfirmation,
  MemoryConfirmationRequest,
} from "../../shared/context/context-requests.ts";
import type { MentionCandidate } from "../../shared/context/mention-candidate.ts";
import type { InferenceAcceptance } from "../../shared/session/session-requests.ts";
import { request } from "../members.ts";

/**
 * Both take the same request type, so a retry can send again what the first call sent.
 */
export const compactionMembers = {
  compactContext: request<[request: CompactContextRequest], InferenceAcceptance>("session:compact-context"),
  retryContextCompaction: request<[request: CompactContextRequest], InferenceAcceptance>(
    "session:retry-context-compaction",
  ),
};

/**
 * Confirming gives a value back, declining doesn't. Forgetting goes by folder, not by candidate.
 */
export const memoryMembers = {
  confirmSemanticMemoryCandidate: request<[request: MemoryConfirmationRequest], MemoryConfirmation>(
    "session:confirm-semantic-memory-candidate",
  ),
  declineSemanticMemoryCandidate: request<[request: MemoryConfirmationRequest], void>(
    "session:decline-semantic-memory-candidate",
  ),
  /** All that the work in the folder has left to remember. */
  forgetWorkspaceMemory: request<[workspacePath: string], void>("workspace:forget-memory"),
};

/**
 * `workspacePath` may be left out or null, so the receiving side has to accept both.
 */
export const mentionMembers = {
  searchMentions: request<[search: { query: string; workspacePath?: string | null }], MentionCandidate[]>(
    "workspace:search-mentions",
  ),
};
