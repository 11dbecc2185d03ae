import type { WecomMediaUploadMetadata } from "../files/media-choice.ts";
import type { WecomDownloadReceipt, WecomDownloadSource } from "../files/read-download.ts";

export interface WecomApprovalEvidence {
  /** The SHA-256 of each local file that the write sends, by its real path. */
  files: Record<string, string>;
  /** The fingerprint of the target as the user approved it, by operation. */
  targets: Record<string, string>;
  /** A digest for each name of its members, which tells what has changed. */
  targetMembers?: Record<string, string>;
  /** Readable names by id. */
  labels: Record<string, string>;
  preview?: string;
}

export interface WecomExecutionOptions {
  signal?: AbortSignal | undefined;
  sessionId?: string | undefined;
  allowedLocalPaths?: string[];
  /** The ids that the user typed. */
  trustedResourceIds?: string[];
  trustedResourceUrls?: string[];
  requestFingerprint?: string;
  persistDownload?: ((source: WecomDownloadSource) => Promise<WecomDownloadReceipt>) | undefined;

  /** A write runs only with all three. */
  approved?: boolean;
  evidence?: WecomApprovalEvidence;
  bindingFingerprint?: string;
  operationId?: string;
  /** Runs when all checks have passed. If it fails, nothing is sent. */
  beforeSending?(): Promise<void>;

  reauthorize?: boolean;
  opensBrowser?: boolean;
  onAuthorizationUrl?(url: string): void;
}

export interface WecomOperationResult {
  outcome: "succeeded" | "partial" | "failed" | "not_sent";
  operation: string;
  data?: unknown;
  errorCode?: string;
  warnings?: string[];
  /** The write was read back and found applied. */
  verification?: "confirmed";
  mediaUpload?: WecomMediaUploadMetadata;
  receipt?: { bindingFingerprint: string; canonicalRequestFingerprint: string; operationId?: string };
}
