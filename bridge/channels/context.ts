import type { MentionCandidate } from "../../shared/context/mention-candidate.ts";
import type { InferenceAcceptance } from "../../shared/session/session-requests.ts";
import { request } from "../members.ts";

type Compaction = [compaction: { sessionId: string; mutationId: string; reason: "manual" }];

export const contextMembers = {
  compactContext: request<Compaction, InferenceAcceptance>("session:compact-context"),
  retryContextCompaction: request<Compaction, InferenceAcceptance>("session:retry-context-compaction"),
  confirmSemanticMemoryCandidate: request<[candidate: { sessionId: string; receiptId: string }], { status: string }>(
    "session:confirm-semantic-memory-candidate",
  ),
};

export const mentionMembers = {
  searchMentions: request<[search: { query: string; workspacePath?: string | null }], MentionCandidate[]>(
    "workspace:search-mentions",
  ),
};
