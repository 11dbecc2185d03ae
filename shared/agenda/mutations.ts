import type { AgendaItem, AgendaRemoteCreateTarget, AgendaSyncState } from "./item.ts";

export const PATCH_FIELDS = [
  "title",
  "body",
  "agendaStatus",
  "scheduledStart",
  "scheduledEnd",
  "dueAt",
  "tags",
  "fieldContext",
  "recurrence",
  "reminder",
] as const;

/** A present key replaces the item's value, and null clears it. */
export type AgendaPatch = Partial<Pick<AgendaItem, (typeof PATCH_FIELDS)[number]>> & {
  /** The new deadline of a Feishu task is a day without a time. */
  isDueAllDay?: true;
};

export const AGENDA_MUTATION_KINDS = ["create", "update", "complete", "cancel", "archive", "restore"] as const;
export type AgendaMutationKind = (typeof AGENDA_MUTATION_KINDS)[number];

export interface AgendaMutation {
  /** The same mutation sent again returns the first result and writes nothing. */
  mutationId: string;
  kind: AgendaMutationKind;
  /** Both are null for "create". */
  itemId: string | null;
  expectedRevision: string | null;
  patch: AgendaPatch | null;
  requestedAt: string;
}

export type AgendaIndexState = "current" | "pending";

export interface AgendaMutationResult {
  mutationId: string;
  item: AgendaItem;
  /** Null when the vault has no history, or when the commit is shared with later writes. */
  commitSha: string | null;
  indexState: AgendaIndexState;
  syncState: AgendaSyncState;
}

export interface AgendaSaveRequest {
  mutation: AgendaMutation;
  syncTarget?: AgendaRemoteCreateTarget;
}

export interface AgendaCompleteRequest {
  mutation: AgendaMutation;
  /** "store" also writes an article about the item into the knowledge base. */
  memoryMode: "none" | "store";
}

export interface AgendaArchiveRequest {
  mutation: AgendaMutation;
  remoteDisposition?: "keep_remote" | "delete_remote";
}

export const MEMORY_RECOVERY_STATUSES = ["linked", "link_pending", "memory_write_pending"] as const;

/** How far a completion into memory has come. Repeating the completion does the rest. */
export interface AgendaMemoryRecovery {
  status: (typeof MEMORY_RECOVERY_STATUSES)[number];
  itemId: string;
  expectedRevision: string;
  memoryArticleId: string;
  memoryCommitSha: string | null;
  memoryIndexState: AgendaIndexState;
  requestedAt: string;
  error: string | null;
}

export interface AgendaCompletionResult {
  mutation: AgendaMutationResult;
  memoryArticleId: string | null;
  memoryCommitSha: string | null;
  memoryIndexState: AgendaIndexState | "not_requested";
  recovery?: AgendaMemoryRecovery;
}
