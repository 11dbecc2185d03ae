import type { ImageToUiInput, ImageToUiInputMode, ImageToUiSelection } from "./documents.ts";
import type { ImageToUiCode } from "./jobs.ts";
import type { ImageToUiStack } from "./stacks.ts";

/** Every operation answers with one, never with an error. The message is a sentence for the user. */
export type ImageToUiResult<Value> =
  | { ok: true; value: Value }
  | {
      ok: false;
      code: ImageToUiCode;
      message: string;
      /** What the model service said, if the code doesn't tell it. */
      reason?: string;
    };

export interface ImageToUiRevisionRef {
  documentId: string;
  revisionId: string;
}

export interface ImageToUiGenerateRequest {
  /** Chosen by the page, so that it can follow the job before the answer arrives. */
  jobId: string;
  stack: ImageToUiStack;
  prompt: string;
  inputMode: ImageToUiInputMode;
  inputIds: string[];
  provider?: "vertex" | "velmora";
  model?: string;
  variantCount?: 1 | 2;
  assetBudget?: number;
  selection?: ImageToUiSelection;
  /** Both for a new revision of a project, neither for a new project. */
  documentId?: string;
  parentRevisionId?: string;
}

export interface ImageToUiProposalRequest {
  prompt: string;
  instruction: string;
  provider?: "vertex" | "velmora";
  model?: string;
}

/** How the requirements would read after an instruction. */
export interface ImageToUiProposal {
  summary: string;
  proposedPrompt: string;
  preserved: string[];
  conflicts: string[];
}

export interface ImageToUiZipExport {
  path: string;
  sha256: string;
  fileCount: number;
  complete: boolean;
  /** The references that the archive doesn't hold. */
  unresolved: string[];
}

export interface ImageToUiScreenshot {
  width: number;
  height: number;
  /** A PNG in Base64. */
  data: string;
}

export interface ImageToUiCapture {
  contentHash: string;
  /** In the order of `IMAGE_TO_UI_VIEWPORTS`. */
  images: ImageToUiScreenshot[];
}

export interface ImageToUiGeneratedAsset {
  jobId: string;
  input: ImageToUiInput;
  /** A PNG in Base64. */
  data: string;
  sha256: string;
}

export interface ImageToUiUpload {
  name: string;
  mimeType: string;
  /** Base64. */
  data: string;
}

export interface ImageToUiRuntimePreparation {
  target: "core" | "video";
  phase: string;
  percentage: number;
  receivedBytes: number;
  totalBytes: number;
}

export interface ImageToUiModel {
  id: string;
  label: string;
  image: boolean;
  video: boolean;
}

export interface ImageToUiGenerationCapabilities {
  available: boolean;
  reason?: "runtime_not_installed" | "runtime_check_failed" | "connection_required";
  image?: boolean;
  video?: boolean;
  text?: boolean;
  connectionLabel?: string;
  modelLabel?: string;
  runtimeReady?: boolean;
  videoRuntimeReady?: boolean;
  videoSupported?: boolean;
  videoInstallationAvailable?: boolean;
  runtimePreparation?: ImageToUiRuntimePreparation;
  connectionConfigured?: boolean;
  configurationAvailable?: boolean;
  installationAvailable?: boolean;
  providers?: {
    id: "velmora";
    label: string;
    configured: boolean;
    text: boolean;
    image: boolean;
    video: boolean;
    models: ImageToUiModel[];
  }[];
}

export interface ImageToUiCapabilities {
  htmlImport: boolean;
  manualRevision: boolean;
  generation: ImageToUiGenerationCapabilities;
  imageGeneration: { available: boolean; modelLabel: string };
}

/** In tokens; the pictures that are made on the way are billed apart. */
export interface ImageToUiTokenEstimate {
  lower: number;
  upper: number;
  basis: "heuristic";
  includesImageAssets: false;
}

export interface ImageToUiSaveRequest {
  documentId: string;
  parentRevisionId: string;
  html: string;
}
