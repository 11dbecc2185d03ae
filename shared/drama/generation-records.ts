import type { PromptCorvantaVideoGenerationRequest } from "../media/generation.ts";
import type { DramaVideoTier } from "./project-records.ts";

export const DRAMA_GENERATION_STATUSES = ["queued", "running", "succeeded", "failed", "cancelled"] as const;
export type DramaGenerationStatus = (typeof DRAMA_GENERATION_STATUSES)[number];

export const isDramaGenerationUnderWay = (status: string | undefined) => status === "queued" || status === "running";

/** The order to the video service, fixed when its job is made. */
export type DramaGenerationRequest = PromptCorvantaVideoGenerationRequest & { jobId: string };

export type DramaGenerationReference = NonNullable<DramaGenerationRequest["references"]>[number];

/** One paid video. A job is never ordered again: another try is another job. */
export interface DramaGenerationJob {
  id: string;
  /** Always the same as `id`. */
  jobId: string;
  projectId: string;
  shotId: string;
  attemptId: string;
  episodeId?: string;
  providerId: string;
  prompt: string;
  durationMs: number;
  ownerId?: string;
  mode: DramaVideoTier;
  resolution?: string;
  request: DramaGenerationRequest;
  references: DramaGenerationReference[];
  createdAt: string;
  updatedAt: string;
  status: DramaGenerationStatus;
  /** How often the job was taken up. */
  runCount: number;
  /** How many failures end the job. */
  maxAttempts: number;
  nextAttemptAt: string | null;
  outputUri: string | null;
  errorMessage: string | null;
  /** Jobs of the image canvas come only from older documents. */
  target?: "canvas";
  canvasNodeId?: string;
  phase?: string;
  providerStatus?: string;
  progressPercent?: number;
  retryable?: boolean;
  pendingPollCount?: number;
}

export interface PromptCorvantaDramaGenerationQueueState {
  schemaVersion: 1;
  jobs: DramaGenerationJob[];
}

/** Of work that a restart cut off. */
export const DRAMA_WORK_INTERRUPTED = "任务已中断，请重试。";

export const DRAMA_LOG_TYPES = ["authoring", "image", "video", "delivery"] as const;

/** What the task list shows of a piece of work. */
export interface DramaGenerationLogEntry {
  /** Also names the log file. */
  id: string;
  type: (typeof DRAMA_LOG_TYPES)[number];
  label: string;
  status: DramaGenerationStatus;
  createdAt: string;
  updatedAt: string;
  episodeId?: string;
  /** The shot or the canvas node. */
  targetId?: string;
  sourceJobId?: string;
  errorMessage?: string;
  logAvailable: boolean;
}

export type DramaLogEvent = "started" | "provider_completed" | "success" | "failure" | "cancelled";
