import type { VideoCorvantaAttachmentBinding } from "./attachment-roles.ts";
import type { ClipCustomizationSpec } from "./clip-customization/spec.ts";
import type { RenderFailure } from "./render-failure.ts";

export interface VideoCorvantaSelectedStyle {
  styleKey: string;
  /** The version of the envelope that the recommendation saw. */
  envelopeVersion: number;
  recommendationProjectionHash: string;
}

/** The input of the `video_corvanta_render` tool. */
export interface VideoCorvantaRenderRequest {
  operation: "render";
  taskId: string;
  selectedStyle: VideoCorvantaSelectedStyle;
  recipeHash: string;
  frozenEnvelopeHash: string;
  compositionSource: string;
  props: Record<string, unknown>;
  attachmentBindings: VideoCorvantaAttachmentBinding[];
  durationSeconds: number;
  generationConsent: "confirmed";
}

/** A thread's permission for one render of exactly what the user confirmed. */
export interface VideoCorvantaRenderAuthority {
  taskId: string;
  generationConsent: "confirmed";
  selectedStyle: VideoCorvantaSelectedStyle;
  recipeHash: string;
  frozenEnvelopeHash: string;
  clipCustomization: ClipCustomizationSpec;
  confirmedAttachmentBindings: VideoCorvantaAttachmentBinding[];
  workspaceRoot: string;
  outputRoot: string;
  verifiedRetryIdentity: null;
}

export const VIDEO_CORVANTA_ARTIFACT_KINDS = ["remotion_project", "html_preview", "mp4"] as const;
export type VideoCorvantaArtifactKind = (typeof VIDEO_CORVANTA_ARTIFACT_KINDS)[number];
export type VideoCorvantaRenderStatus = "complete" | "partial" | "failed" | "cancelled";
export type VideoCorvantaRetryOperation = "retry_export" | "retry_preview";

/** A render as the model and the page may see it: ids, never paths. */
export interface VideoCorvantaRenderResult {
  status: VideoCorvantaRenderStatus;
  artifacts: { kind: VideoCorvantaArtifactKind; artifactId: string; verified: boolean }[];
  retry?: { renderId: string; operations: VideoCorvantaRetryOperation[] };
  /** The first fault that has an explanation. A video may have come of the render all the same. */
  failure?: RenderFailure;
}

/** "unavailable": this installation names no render runtime. "unsupported": there is none for this system. */
export type VideoRuntimeStatus = "preparing" | "ready" | "failed" | "unavailable" | "unsupported";
