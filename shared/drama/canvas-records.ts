import type { DramaRatio } from "./asset-records.ts";
import type { DramaVideoTier } from "./project-records.ts";

export const DRAMA_IMAGE_RESOLUTIONS = ["1K", "2K", "4K"] as const;
export type DramaImageResolution = (typeof DRAMA_IMAGE_RESOLUTIONS)[number];

export const DRAMA_CANVAS_STATUSES = ["draft", "queued", "running", "succeeded", "failed", "cancelled"] as const;
export type DramaCanvasStatus = (typeof DRAMA_CANVAS_STATUSES)[number];

/** A project's image canvas: prompts for pictures, and the pictures made from them. */
export interface DramaCanvasDocument {
  schemaVersion: 1;
  nodes: DramaCanvasNode[];
  viewport: { x: number; y: number; zoom: number };
}

/** What the user edits of a node. */
export interface DramaCanvasNodeDraft {
  id: string;
  title: string;
  /** Only image nodes can be generated. */
  kind: "image" | "video";
  /** "background" makes the picture a scene, anything else a subject. */
  role: string;
  prompt: string;
  x: number;
  y: number;
  referenceAssetRevisionIds: string[];
  /** Nodes whose finished pictures serve as references. */
  referenceNodeIds: string[];
  model: DramaVideoTier;
  imageModel?: string;
  aspectRatio?: DramaRatio;
  resolution?: DramaImageResolution;
}

/** The rest is the node's run, which only the host writes. */
export interface DramaCanvasNode extends DramaCanvasNodeDraft {
  status: DramaCanvasStatus;
  /** Of the current or last generation. */
  jobId?: string;
  velmoraImageTask?: DramaCanvasImageTask;
  assetRevisionId?: string;
  errorMessage?: string;
}

/** The paid task of a generation: as long as its end is unknown, the node is never generated again. */
export interface DramaCanvasImageTask {
  logicalTaskId: string;
  batchId: string;
  /** "velmora:" and the fingerprint of the account that pays. */
  ownerId: string;
  /** The digest of what was described and chosen for it. Older orders have none. */
  ordered?: string;
}

/** Of a node whose paid image may still arrive. */
export const UNCONFIRMED_IMAGE = "原任务结果尚未确认，请保留原任务记录并恢复；请勿重复生成。";
