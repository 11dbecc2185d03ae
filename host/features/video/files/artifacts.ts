// The three things that a render makes, and what the executor and the private store tell each other about them.
import {
  VIDEO_CORVANTA_ARTIFACT_KINDS,
  type VideoCorvantaArtifactKind,
  type VideoCorvantaRenderStatus,
  type VideoCorvantaRetryOperation,
} from "../../../../shared/video/render.ts";

/** "pending" was verified in staging or by an earlier job, and is not yet published or checked again. */
export type VerificationState = "missing" | "pending" | "verified" | "failed";

export const PROJECT_MANIFEST = "corvanta-video-manifest.json";
export const PREVIEW_SIDECAR = "corvanta-preview.json";
export const mp4Sidecar = (mp4: string): string => `${mp4}.corvanta-video.json`;

export interface ResolvedMaterial {
  role: string;
  attachmentId: string;
  sourcePath: string;
}

export interface TerminalArtifact {
  kind: VideoCorvantaArtifactKind;
  path: string;
  verificationState: VerificationState;
}

export interface RenderRegistration {
  taskId: string;
  frozenEnvelopeHash: string;
  recipeHash: string;
  sceneHash: string;
  runtimeVersion: string;
  protocolVersion: string;
  status: VideoCorvantaRenderStatus;
  artifacts: TerminalArtifact[];
}

export function isCompleteArtifactSet(artifacts: readonly { kind: string }[]): boolean {
  return (
    artifacts.length === 3 && VIDEO_CORVANTA_ARTIFACT_KINDS.every((kind) => artifacts.some((one) => one.kind === kind))
  );
}

export function assertCompleteArtifactSet(artifacts: readonly { kind: string }[]): void {
  if (!isCompleteArtifactSet(artifacts)) throw new Error("Video Corvanta render requires exactly three artifact kinds");
}

/** What can be made again from a stored render's verified project. */
export function allowedRetryOperations(render: {
  artifacts: readonly { kind: VideoCorvantaArtifactKind; verified: boolean; path: string | null }[];
}): VideoCorvantaRetryOperation[] {
  const find = (kind: VideoCorvantaArtifactKind) => render.artifacts.find((artifact) => artifact.kind === kind);
  const project = find("remotion_project");
  if (!project?.verified || !project.path) return [];
  const operations: VideoCorvantaRetryOperation[] = [];
  if (find("mp4")?.verified === false) operations.push("retry_export");
  if (find("html_preview")?.verified === false) operations.push("retry_preview");
  return operations;
}
