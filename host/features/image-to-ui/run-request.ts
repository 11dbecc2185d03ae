// What passes between the operations, the runtime and the engine's worker for one job.
import type {
  ImageToUiAssetEvidence,
  ImageToUiInputMode,
  ImageToUiSelection,
} from "../../../shared/image-to-ui/documents.ts";
import type { ImageToUiStage } from "../../../shared/image-to-ui/jobs.ts";
import type { ImageToUiScreenshot } from "../../../shared/image-to-ui/operations.ts";
import type { ImageToUiStack } from "../../../shared/image-to-ui/stacks.ts";

/** The job's own copy of an uploaded picture. */
export interface ImageToUiMedium {
  path: string;
  mimeType: string;
}

export interface ImageToUiRunRequest {
  jobId: string;
  /** The job's private folder, an absolute path. */
  workspace: string;
  /** Where what the job pays for outlasts it, until the page is stored. */
  keptFolder?: string;
  operation: "generate" | "revise-prompt";
  prompt: string;
  instruction?: string;
  stack: ImageToUiStack;
  inputMode: ImageToUiInputMode;
  inputIds: string[];
  media: ImageToUiMedium[];
  provider?: "vertex" | "velmora";
  model?: string;
  /** The page that is to be revised. */
  initialHtml?: string;
  selection?: ImageToUiSelection;
  variant?: "A" | "B";
  variantCount?: number;
  assetBudget?: number;
  onStage?(stage: ImageToUiStage): void;
  onAsset?(evidence: ImageToUiAssetEvidence): void;
  /** Tells which model does the job, before the user is asked. */
  onModel?(model: { id: string; label: string }): void;
  /** The user has agreed: from now on the job costs. */
  onPaid?(): void;
}

/** The way on which the gateway serves a model. */
export type ImageToUiRoute = "gemini-native" | "openai-chat" | "openai-chat-vision" | "openai-responses";

/** The first line that the worker reads, without `assetEnabled`, which the process layer adds. It holds the key. */
export interface ImageToUiEngineRequest
  extends Pick<
    ImageToUiRunRequest,
    | "jobId"
    | "workspace"
    | "keptFolder"
    | "operation"
    | "prompt"
    | "instruction"
    | "stack"
    | "inputMode"
    | "media"
    | "initialHtml"
    | "selection"
    | "variant"
    | "assetBudget"
  > {
  model: {
    id: string;
    route: ImageToUiRoute;
    /** It reads pictures, also in a job that brings none: the engine shows it how its page looks. */
    sees: boolean;
    /** Scheme and host of the gateway; the engine appends the path of its route. */
    address: string;
    apiKey: string;
  };
}

/** A picture that the worker asks for while it builds a page. */
export interface ImageToUiAssetRequest {
  assetId: string;
  role: string;
  description: string;
  /** Such a picture is the crop itself: a generated one would garble its words. */
  textBearing: boolean;
  referencePath?: string;
}

/** Makes the picture in the workspace; the worker is told its path, type, digest and size. Any failure ends the job. */
export type ImageToUiAssetHandler = (
  asset: ImageToUiAssetRequest,
  signal: AbortSignal,
) => Promise<ImageToUiAssetEvidence>;

/** Captures the page file at the sizes of `IMAGE_TO_UI_VIEWPORTS`. */
export type ImageToUiCapturePreview = (path: string, signal: AbortSignal) => Promise<ImageToUiScreenshot[]>;

/** Takes a record of what a job does; the sink never fails, and gets no prompt, key or path. */
export type ImageToUiDiagnosticSink = (record: Record<string, unknown>) => void;
