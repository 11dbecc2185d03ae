// What the conversation asks of the host about generated pictures and videos.
import type { PromptCorvantaVideoDraftSource } from "./targets/records.ts";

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

/** A picture that the user attached to the turn. */
export interface HandoffReference {
  id: string;
  path: string;
  name: string;
  kind: "image";
  role: "reference_image";
  size: number;
}

export interface VideoHandoff {
  source: PromptCorvantaVideoDraftSource;
  prompt: string;
  references?: HandoffReference[];
}

export interface PlanFile {
  path: string;
  name: string;
}

export interface HandoffFailure {
  ok: false;
  code: "source_unavailable" | "artifact_unavailable" | "artifact_selection_required" | "reference_unavailable";
  message: string;
  /** The files to choose from, when the turn wrote several. */
  artifactChoices?: PlanFile[];
}

export type PromptCorvantaVideoHandoff = ({ ok: true; turnMessageId: string } & VideoHandoff) | HandoffFailure;
