import type { ImageToUiStack } from "./stacks.ts";

export type ImageToUiInputMode = "image" | "video" | "text";

export interface ImageToUiAssetEvidence {
  assetId: string;
  role: "hero" | "illustration" | "photo" | "logo" | "decoration";
  mimeType: "image/png" | "image/webp";
  /** "assets/", the asset's id and the ending of its type. */
  relativePath: string;
  sha256: string;
  sizeBytes: number;
  method: "image_generation" | "reference_crop";
  referenceUsed: boolean;
}

/** What was asked for when a revision was generated. */
export interface ImageToUiGeneration {
  stack: ImageToUiStack;
  inputMode: ImageToUiInputMode;
  prompt: string;
  inputIds: string[];
  provider?: "vertex" | "velmora";
  model?: string;
  /** Two alternatives share one group. */
  variant?: "A" | "B";
  variantGroup?: string;
  assets?: ImageToUiAssetEvidence[];
}

export interface ImageToUiRevision {
  id: string;
  /** Null for the first revision and for its alternative. */
  parentId: string | null;
  createdAt: string;
  source: "import" | "manual" | "generation";
  html: string;
  generation?: ImageToUiGeneration;
}

export interface ImageToUiDocumentSummary {
  id: string;
  title: string;
  updatedAt: string;
  revisionCount: number;
  /** Its file can't be read and is left as it is; its name stands for the title. */
  isDamaged?: true;
}

/** A project with its whole history, in order of creation. */
export interface ImageToUiDocument extends ImageToUiDocumentSummary {
  schemaVersion: 1;
  revisions: ImageToUiRevision[];
}

/** A picture that the user has uploaded as a model for a page. */
export interface ImageToUiInput {
  id: string;
  name: string;
  mimeType: "image/png" | "image/jpeg" | "image/webp" | "video/mp4";
  size: number;
}

interface Size {
  width: number;
  height: number;
}

/** A rectangle that the user has drawn on a capture of a revision. */
export interface ImageToUiSelection {
  documentId: string;
  revisionId: string;
  viewport: Size;
  rect: Size & { x: number; y: number };
  /** Ties the rectangle to the page on which it was drawn. */
  contentHash: string;
}
