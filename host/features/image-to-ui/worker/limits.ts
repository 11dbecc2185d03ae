import { IMAGE_TO_UI_LIMITS } from "../../../../shared/image-to-ui/limits.ts";

const MIB = 1024 * 1024;

/** What host and worker may send each other, in bytes. */
export const WORKER_LIMITS = {
  jobId: 64,
  request: 16 * MIB,
  /** One line of the worker, whole or not. */
  frame: MIB,
  html: IMAGE_TO_UI_LIMITS.htmlBytes,
  output: 16 * MIB,
  errorOutput: MIB,
  /** Two screenshots as Base64, each of up to 4 MiB. */
  previewReply: 12 * MIB,
  checkOutput: 65_536,
} as const;

export const MAX_PREVIEWS = 30;

export const GENERATION_TIMEOUT_MS = 15 * 60_000;
export const CHECK_TIMEOUT_MS = 15_000;
/** How long a killed worker may take to be gone. */
export const CLOSE_GRACE_MS = 5_000;
