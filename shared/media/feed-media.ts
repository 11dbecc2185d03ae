// What the conversation asks of the host about generated pictures and videos.

export interface SaveMediaRequest {
  sourcePath: string;
  suggestedName: string;
}

export interface SavedMedia {
  /** Null when the user closed the dialog. */
  filePath: string | null;
  cancelled: boolean;
}

/** A reply, or the plan file that its turn wrote, from which a video is to be made. */
export interface VideoHandoffRequest {
  sessionId: string;
  messageId: string;
  artifactPath?: string;
}

export interface VideoHandoff {
  source: VideoHandoffRequest & { kind: "assistant-message" | "assistant-artifact" };
  prompt: string;
  references?: unknown[];
}

export interface PlanFile {
  path: string;
  name: string;
}

export type PreparedVideoHandoff =
  | ({ ok: true; turnMessageId: string } & VideoHandoff)
  | { ok: false; code: string; message: string; artifactChoices?: PlanFile[] };
