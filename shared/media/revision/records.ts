// What a prompt revision works on and what comes of it. The checks build these records with their members in the order
// given here, so that two equal ones have the same JSON text.
import type { MediaKind, VideoMode } from "../../account/media-models.ts";
import type { ImageAspectRatio, ImageResolution } from "../image-sizes.ts";
import type { ImageReferenceRole, ReferenceKind, VideoReferenceRole } from "../reference-limits.ts";
import type { VideoProviderId, VideoRatio, VideoResolution } from "../video-providers.ts";

export interface ImageSettings {
  aspectRatio: ImageAspectRatio;
  model: string;
  /** Both or neither: the gateway account pays. */
  billingMode?: "velmora";
  billingVersion?: 1;
  resolution?: ImageResolution;
}

export interface VideoSettings {
  providerId: VideoProviderId | "velmora";
  /** These three belong to the provider "velmora". */
  model?: string;
  billingMode?: "velmora";
  billingVersion?: 1;
  mode: VideoMode;
  resolution: VideoResolution;
  ratio: VideoRatio;
  durationSeconds: number;
  generateAudio: boolean | null;
}

/** From the time of a single provider; migrated when a stored one is read. */
export type LegacyVideoSettings = Pick<VideoSettings, "ratio" | "durationSeconds">;

interface Reference<Kind, Role> {
  id: string;
  name: string;
  kind: Kind;
  role: Role;
  mimeType?: string;
}
export type ImageReference = Reference<"image", ImageReferenceRole>;
/** The role is "smart" beside legacy settings. */
export type VideoReference = Reference<ReferenceKind, VideoReferenceRole | "smart">;

export interface ImageRevisionContext {
  schemaVersion: 1;
  /** Rises with every change. */
  contextVersion: number;
  mediaType: "image";
  sessionId: string;
  taskId: string;
  prompt: string;
  settings: ImageSettings;
  references: ImageReference[];
  /** What a revision must keep. */
  preservedConstraints: string[];
}

export interface VideoRevisionContext {
  schemaVersion: 1;
  contextVersion: number;
  mediaType: "video";
  sessionId: string;
  jobId: string;
  prompt: string;
  settings: VideoSettings | LegacyVideoSettings;
  references: VideoReference[];
  preservedConstraints: string[];
}

/** All that one image task or video job is made from. */
export type PromptCorvantaRevisionContext = ImageRevisionContext | VideoRevisionContext;

/** Names one version of a task or job; requests and all responses carry it. */
export interface RevisionIdentity {
  contextVersion: number;
  mediaType: MediaKind;
  sessionId: string;
  /** Null for a video. */
  taskId: string | null;
  /** Null for an image. */
  jobId: string | null;
}

/** The offsets of a selection count UTF-16 units. */
export type RevisionScope = { kind: "full_prompt" } | { kind: "selection"; start: number; end: number };

export interface PromptCorvantaRevisionRequest extends RevisionIdentity {
  instruction: string;
  scope: RevisionScope;
  quickAction: string | null;
  referenceRole: ImageReferenceRole | "smart" | null;
}

export interface ReferenceSuggestion {
  referenceId: string;
  role: ImageReferenceRole | "smart";
}

export interface PromptCorvantaRevisionProposal extends RevisionIdentity {
  /** The whole revised prompt. */
  prompt: string;
  changeSummary: string[];
  preservedConstraints: string[];
  assumptions: string[];
  referenceSuggestions: ReferenceSuggestion[];
  /** The preserved constraints that the request collides with. */
  constraintConflicts: string[];
  highImpactWarnings: string[];
  validationSummary: { messages: string[] };
  settings: PromptCorvantaRevisionContext["settings"];
}

export interface RevisionClarification extends RevisionIdentity {
  kind: "clarification";
  question: string;
  options: string[];
}

export type RevisionErrorCode = "invalid_request" | "provider_unavailable" | "provider_invalid" | "stale_context";

export interface RevisionError extends RevisionIdentity {
  kind: "recoverable_error";
  code: RevisionErrorCode;
  message: string;
}

export type PromptCorvantaRevisionResponse =
  { kind: "proposal"; proposal: PromptCorvantaRevisionProposal } | RevisionClarification | RevisionError;

export type RevisionValidationCode =
  | "shape_invalid"
  | "context_invalid"
  | "image_aspect_ratio_unsupported"
  | "image_model_unsupported"
  | "image_reference_limit_exceeded"
  | "image_reference_invalid"
  | "video_ratio_unsupported"
  | "video_duration_unsupported"
  | "video_settings_unsupported"
  | "video_prompt_too_long"
  | "video_adaptive_reference_required"
  | "video_reference_limit_exceeded"
  | "video_reference_invalid"
  | "context_version_stale"
  | "media_type_mismatch"
  | "session_mismatch"
  | "target_mismatch"
  | "selection_invalid"
  | "quick_action_invalid"
  | "reference_role_invalid"
  | "proposal_change_summary_required"
  | "proposal_change_summary_limit_exceeded"
  | "proposal_preserved_constraints_required"
  | "proposal_assumptions_required"
  | "reference_suggestion_unavailable"
  | "host_error_reserved"
  | "invented_constraint_conflict"
  | "locked_constraint_missing"
  | "selection_changed_outside_range"
  | "summary_language_invalid";

/** A check names every fault that it finds, each once. */
export type Checked<Result> = ({ ok: true } & Result) | { ok: false; errors: RevisionValidationCode[] };

export const refused = (errors: readonly RevisionValidationCode[]) => ({
  ok: false as const,
  errors: [...new Set(errors)],
});
