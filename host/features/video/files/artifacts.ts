// The three things that a render makes, and what the executor and the private store tell each other about them.

export const ARTIFACT_KINDS = ["remotion_project", "html_preview", "mp4"] as const;
export type ArtifactKind = (typeof ARTIFACT_KINDS)[number];

export type RenderStatus = "complete" | "partial" | "failed" | "cancelled";
export type RetryOperation = "retry_export" | "retry_preview";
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
  kind: ArtifactKind;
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
  status: RenderStatus;
  artifacts: TerminalArtifact[];
}

export function isCompleteArtifactSet(artifacts: readonly { kind: string }[]): boolean {
  return artifacts.length === 3 && ARTIFACT_KINDS.every((kind) => artifacts.some((one) => one.kind === kind));
}

export function assertCompleteArtifactSet(artifacts: readonly { kind: string }[]): void {
  if (!isCompleteArtifactSet(artifacts)) throw new Error("Video Corvanta render requires exactly three artifact kinds");
}

/** What can be made again from a stored render's verified project. */
export function allowedRetryOperations(render: {
  artifacts: readonly { kind: ArtifactKind; verified: boolean; path: string | null }[];
}): RetryOperation[] {
  const find = (kind: ArtifactKind) => render.artifacts.find((artifact) => artifact.kind === kind);
  const project = find("remotion_project");
  if (!project?.verified || !project.path) return [];
  const operations: RetryOperation[] = [];
  if (find("mp4")?.verified === false) operations.push("retry_export");
  if (find("html_preview")?.verified === false) operations.push("retry_preview");
  return operations;
}
