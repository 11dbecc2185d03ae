/** The ratios in which a short drama is made. */
export const DRAMA_RATIOS = ["9:16", "16:9", "1:1"] as const;
export type DramaRatio = (typeof DRAMA_RATIOS)[number];

export const DRAMA_ASSET_KINDS = ["character", "subject", "prop", "scene"] as const;
export type DramaAssetKind = (typeof DRAMA_ASSET_KINDS)[number];

export const DRAMA_ASSET_ROLES = [
  "subject",
  "background",
  "first-frame",
  "last-frame",
  "reference-image",
  "reference-video",
  "style",
] as const;
export type DramaAssetRole = (typeof DRAMA_ASSET_ROLES)[number];

/** One revision of one asset. It never changes: a new description makes a new revision. */
export interface DramaAssetRevision {
  /** The asset's id, "@" and the revision number. */
  id: string;
  assetId: string;
  revision: number;
  kind: DramaAssetKind;
  name: string;
  /** The absolute path of the revision's own file. */
  uri: string;
  mimeType: string;
  createdAt: string;
  /** What the revision was made for. Shots name their references' uses in another spelling: see `DramaReferenceRole`. */
  roles?: DramaAssetRole[];
  source?: VisualAssetSource;
  bible?: DramaAssetBible;
}

/** A revision in the user's library. A deleted one stays, hidden, so that its number isn't given again. */
export interface PromptCorvantaAsset extends DramaAssetRevision {
  libraryDeletedAt?: string;
}

export type VisualAssetSource =
  | { kind: "canvas-node"; canvasProjectId: string; canvasNodeId: string }
  | { kind: "director-desk"; projectFingerprint: string; shotId: string }
  | { kind: "upload"; path: string }
  | { kind: "prompt-image-result"; imageId: string; path: string; batchId?: string; sessionId?: string }
  | { kind: "generated"; provider: string; jobId: string };

/** How an asset looks wherever it appears. */
export interface DramaAssetBible {
  appearance?: string;
  wardrobe?: string;
  environment?: string;
  style?: string;
  /** Keeps the AI from adding to the description. */
  locked?: boolean;
}

export interface NewDramaAsset {
  assetId: string;
  name: string;
  kind: DramaAssetKind;
  /** The absolute path of the file to copy into the library. */
  uri: string;
  mimeType: string;
  roles?: DramaAssetRole[];
  source?: VisualAssetSource;
  bible?: DramaAssetBible;
}

export interface DramaAssetUsage {
  projectId: string;
  title: string;
  episodeTitles: string[];
  shotCount: number;
  canvasNodeCount: number;
}

/** The shots of one episode that use a revision. */
export interface DramaAssetChangeTarget {
  projectId: string;
  projectTitle: string;
  episodeId: string;
  episodeTitle: string;
  shotIds: string[];
  shotLabels: Record<string, string>;
}

export interface DramaAssetChangePreview {
  targets: DramaAssetChangeTarget[];
  /** Goes back with the change, which is refused once the shots differ from those shown. */
  fingerprint: string;
}

/** A picture that came from an image canvas by hand, with the node it belongs to. */
export interface DramaCanvasAssetImport {
  asset: Omit<DramaAssetRevision, "roles" | "source" | "bible">;
  provenance: {
    projectId: string;
    canvasProjectId: string;
    canvasNodeId: string;
    nodeType: string;
    role: string;
    sha256: string;
  };
  sha256: string;
}
