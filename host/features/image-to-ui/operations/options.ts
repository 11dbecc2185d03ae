import type { ImageToUiAssetEvidence } from "../../../../shared/image-to-ui/documents.ts";
import type { ImageToUiLiveStatus } from "../../../../shared/image-to-ui/jobs.ts";
import type { ImageToUiGenerationCapabilities } from "../../../../shared/image-to-ui/operations.ts";
import type { ImageToUiImageGenerator } from "../assets/generate-image.ts";
import type { ImageToUiJobRunner } from "../models/run-job.ts";
import type { ImageToUiCapturePreview } from "../run-request.ts";
import type { ImageToUiTaskRequest } from "../task/task-session.ts";

/** The archive of a page that opens without a network. */
export interface OfflineExport {
  bytes: Uint8Array;
  sha256: string;
  fileCount: number;
  complete: boolean;
  unresolved: readonly { reference: string }[];
}

/** The runtime as the operations use it. */
export interface ImageToUiGenerationPort extends ImageToUiJobRunner {
  install(target?: "core" | "video"): Promise<unknown>;
  capabilities(): Promise<ImageToUiGenerationCapabilities>;
  configure(): Promise<boolean>;
}

/** What the operations are given. A facility that is missing is one that says so when it is needed. */
export interface ImageToUiHandlerOptions {
  /** The plugin's folder. */
  root: string;
  isEnabled(): boolean;
  /** Ends when the application quits. A job that it ends is one that was interrupted. */
  lifetime: AbortSignal;
  /** These two resolve with null if the user chooses nothing. */
  pickImport(): Promise<string | null>;
  pickExport(suggestedName: string): Promise<string | null>;
  openPreview?(html: string): Promise<boolean>;
  capturePreview?: ImageToUiCapturePreview;
  /** Fails if a picture of the page can't be seen. */
  verifyAssets?(html: string, assets: readonly ImageToUiAssetEvidence[], signal: AbortSignal): Promise<void>;
  buildOfflineExport?(page: { html: string; documentId: string; revisionId: string }): Promise<OfflineExport>;
  confirmIncompleteExport(unresolved: readonly string[]): Promise<boolean>;
  task: {
    start(request: ImageToUiTaskRequest, cancel: () => void): void;
    update(status: ImageToUiLiveStatus, artifactPath?: string): void;
  };
  /** Asks whether to try again to store a finished page or picture, which has found no room on the disk. */
  confirmStoring(): Promise<boolean>;
  /** Lets nobody quit unasked before the promise settles: what was paid for would be lost. */
  protect(paidWork: Promise<unknown>): void;
  diagnostic(jobId: string, record: Record<string, unknown>): void;
  /** Is told once how a job has ended. */
  terminal?(status: ImageToUiLiveStatus): void;
  images?: ImageToUiImageGenerator;
  generation?: ImageToUiGenerationPort;
}
