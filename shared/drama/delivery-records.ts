/** The cut of a project. The last three members are there while takes are adopted. */
export interface DramaTimeline extends Partial<DramaFrames> {
  id: string;
  episodeIds: string[];
  durationMs: number;
}

export interface DramaFrames {
  fps: number;
  durationFrames: number;
  clips: DramaTimelineClip[];
}

export interface DramaTimelineClip {
  shotId: string;
  takeId: string;
  startFrame: number;
  durationFrames: number;
  endFrame: number;
}

/** The form in which a cut is built and checked. */
export interface DramaTimelineDocument extends DramaFrames {
  schemaVersion: 1;
  id: string;
}

/** The take of one shot, in the order of the cut. */
export interface DramaSelectedTake {
  shotId: string;
  takeId: string;
  /** That of the shot, not that of the take's file. */
  durationMs: number;
  sourceUri: string;
  sourceSha256: string;
}

export const DRAMA_ARTIFACT_KINDS = ["mp4", "srt", "project"] as const;
export type DramaArtifactKind = (typeof DRAMA_ARTIFACT_KINDS)[number];

export interface DramaDeliveryArtifact {
  kind: DramaArtifactKind;
  /** Inside the delivery's folder, with "/" between the names. */
  relativePath: string;
  bytes: number;
  sha256: string;
}

export interface DramaDeliveryProvenance {
  shotId: string;
  takeId: string;
  sourceUri: string;
  sourceSha256: string;
}

export interface DramaDelivery {
  id: string;
  timelineId: string;
  format: string;
  /** "draft" also when the cut has changed since the film was made. */
  status: "draft" | "delivered";
  /** The absolute path of the film; null until the first one. */
  outputUri: string | null;
  artifacts?: DramaDeliveryArtifact[];
  provenance?: DramaDeliveryProvenance[];
}

export interface DramaDeliveryHistoryEntry {
  episodeId: string;
  timeline: DramaTimeline;
  delivery: DramaDelivery;
}

/** What lies beside a film as "delivery-manifest.json". */
export interface DramaDeliveryManifest {
  schemaVersion: 1;
  id: string;
  timelineId: string;
  fps: number;
  durationFrames: number;
  artifacts: DramaDeliveryArtifact[];
  provenance: DramaDeliveryProvenance[];
}

/** How far the hand-off of a film to the video editor has got. */
export interface DramaEditorHandoffState {
  baseUrl: string;
  phase: string;
  uploaded: ({ assetId?: string } & Record<string, unknown>)[];
  deliveryUri: string;
  mcpSessionId?: string;
  protocolVersion?: string;
  message?: string;
  editorUrl?: string;
}

export interface DramaEditorView {
  status: "complete" | "ready" | "needs_attention";
  message: string;
  editorUrl: string | null;
  importedCount: number;
}
