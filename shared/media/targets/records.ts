// What a thread remembers of its image tasks and video jobs, and what the studios send to keep their drafts there.
import type { MediaKind } from "../../account/media-models.ts";
import type { ReferenceKind } from "../reference-limits.ts";
import type { PromptCorvantaRevisionContext, PromptCorvantaRevisionProposal } from "../revision/records.ts";

export interface PromptCorvantaRevisionIteration {
  contextVersion: number;
  prompt: string;
  appliedAtMs: number;
  parentResultId?: string;
}

/** The reply in the chat, or the file of its turn, that a video draft began with. */
export type PromptCorvantaVideoDraftSource =
  | { kind: "assistant-message"; sessionId: string; messageId: string }
  | { kind: "assistant-artifact"; sessionId: string; messageId: string; artifactPath: string };

export interface PromptCorvantaRevisionTarget {
  context: PromptCorvantaRevisionContext;
  /** Oldest first. */
  iterations: PromptCorvantaRevisionIteration[];
  /** Only of a video in its own draft thread. Never changes once it is set. */
  source?: PromptCorvantaVideoDraftSource;
  unavailableReferenceIds?: string[];
  dismissedAtMs?: number;
  /** Not applied yet. */
  proposal?: { status: "current" | "stale"; proposal: PromptCorvantaRevisionProposal };
}

export interface PromptCorvantaRevisionSessionContext {
  schemaVersion: 1;
  imageTasks: Record<string, PromptCorvantaRevisionTarget>;
  videoJobs: Record<string, PromptCorvantaRevisionTarget>;
}

export interface DraftReferenceFile {
  /** The `id` of one of the context's references. */
  clientReferenceId: string;
  path: string;
  name: string;
  kind: ReferenceKind;
  role: string;
}

export interface SaveDraftRequest {
  context: PromptCorvantaRevisionContext;
  referenceFiles: DraftReferenceFile[];
  videoDraftSource?: PromptCorvantaVideoDraftSource;
}

export interface DismissDraftRequest {
  sessionId: string;
  mediaType: MediaKind;
  taskId: string | null;
  jobId: string | null;
}

export interface DraftFailure {
  ok: false;
  code: "context_invalid" | "session_unavailable" | "target_unavailable" | "reference_unavailable" | "storage_failed";
  message: string;
}

export type SavedDraft = { ok: true; context: PromptCorvantaRevisionContext } | DraftFailure;
export type DismissedDraft = { ok: true } | DraftFailure;
