// What comes of asking for a revised prompt of a generated picture or video.

export interface RevisionSubject {
  contextVersion: number;
  mediaType: "image" | "video";
  sessionId: string;
  /** Of a picture. */
  taskId: string | null;
  /** Of a video. */
  jobId: string | null;
}

export type RevisionProposal = Pick<RevisionSubject, "mediaType" | "taskId" | "jobId"> & {
  prompt: string;
  changeSummary: string[];
};

export interface RevisionError extends RevisionSubject {
  kind: "recoverable_error";
  /** Such as "invalid_request", "stale_context" or "provider_unavailable". */
  code: string;
  message: string;
}

export type RevisionResult =
  | { kind: "proposal"; proposal: RevisionProposal }
  | { kind: "clarification"; question: string; options: string[] }
  | RevisionError;
