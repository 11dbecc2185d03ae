// What the studios order from the host, and what they hear back.
import type { VelmoraBilling, VelmoraSupport } from "../account/media-billing.ts";
import type { VelmoraMediaCatalog } from "../account/media-catalog.ts";
import type { MediaKind, VideoMode } from "../account/media-models.ts";
import type { VelmoraSiteId } from "../account/sites.ts";
import type { GalleryItem } from "../session/message-block.ts";
import type { SessionResponse } from "../session/session-response.ts";
import type { ReferenceKind, VideoReferenceRole } from "./reference-limits.ts";

/** Part of the error of an image that was paid for and has not arrived. The page looks for it. */
export const CHARGED_WITHOUT_IMAGE = "Velmora 已扣费，但图片结果未回传";

/** Ends the error of such an image if it can still be fetched. */
export const NOT_CHARGED_AGAIN = "不会再次扣费。";

/** "velmora" and 1 for the gateway account; absent for the relay's credits. */
interface Billed {
  billingMode?: string;
  billingVersion?: number;
}

/** The case of the prompt library that a prompt came from. */
export type Inspiration = { title?: string } & Record<string, unknown>;

export interface PromptCorvantaImageTask extends Billed {
  taskId?: string;
  prompt?: string;
  aspectRatio?: string;
  model?: string;
  resolution?: string;
  /** Counts only without `referenceImagePaths`. */
  referenceImagePath?: string | null;
  referenceImagePaths?: string[];
  /** By position. */
  referenceImageRoles?: string[];
  preservedConstraints?: string[];
  inspiration?: Inspiration | null;
  continuationSessionId?: string | null;
}

export interface PromptCorvantaImageRequest extends Omit<PromptCorvantaImageTask, "taskId"> {
  batchId?: string;
  /** Without tasks, the request itself is run so many times. */
  count?: number;
  tasks?: PromptCorvantaImageTask[];
}

export interface PromptCorvantaImageProgress {
  batchId: string;
  items: GalleryItem[];
  activeCount: number;
  queuedCount: number;
  completedCount: number;
  failedCount: number;
}

/** Without a batch the whole request has failed, and the session's blocking reason says why. */
export interface ImageBatchResponse extends SessionResponse {
  promptCorvantaBatch?: { batchId: string; items: GalleryItem[] };
}

export interface PromptCorvantaVideoGenerationRequest extends Billed {
  jobId?: string;
  providerId: string;
  /** Only for the gateway. */
  model?: string;
  prompt: string;
  ratio: string;
  durationSeconds: number;
  mode?: VideoMode;
  resolution?: string;
  generateAudio?: boolean | null;
  references?: { path: string; role: VideoReferenceRole }[];
  /** The one reference of an older request. */
  referencePath?: string | null;
  inspiration?: Inspiration | null;
  /** Set by the queue, to the job's thread. */
  continuationSessionId?: string;
}

export interface PromptCorvantaVideoJobSnapshot extends Billed {
  jobId: string;
  providerId: string;
  model?: string;
  billing?: VelmoraBilling;
  support?: VelmoraSupport;
  status: "creating" | "submitted" | "queued" | "running" | "succeeded" | "failed" | "cancelled";
  ratio: string;
  durationSeconds: number;
  mode?: VideoMode;
  resolution?: string;
  generateAudio?: boolean | null;
  referenceKind: ReferenceKind | null;
  artifactReady: boolean;
  outputMimeType: string | null;
  outputSizeBytes: number | null;
  errorCode: string | null;
  errorMessage: string | null;
  createdAtMs: number;
  updatedAtMs: number;
}

export interface PromptCorvantaVideoProgress {
  item: GalleryItem;
  job: PromptCorvantaVideoJobSnapshot;
}

export interface VideoJobResponse extends SessionResponse {
  promptCorvantaVideoJob?: PromptCorvantaVideoJobSnapshot;
}

export interface MediaDiagnosticsEvent {
  sessionId: string;
  status: "queued" | "running" | "succeeded" | "failed";
  errorMessage?: string;
}

export interface PromptCorvantaMediaCatalog extends VelmoraMediaCatalog {
  billingMode: "velmora" | "paused";
  billingVersion: 1;
  admission: { status: "open" | "paused" };
}

/** How far one generation of the current account has got. */
export interface PromptCorvantaMediaTask {
  siteId: VelmoraSiteId;
  logicalTaskId: string;
  sessionId: string;
  kind: MediaKind;
  model: string;
  createdAt: number;
  updatedAt?: number;
  billingMode: "velmora";
  billingVersion: 1;
  submission: "intent" | "submitted" | "unknown";
  generation: "pending" | "generating" | "succeeded" | "failed" | "cancelled";
  delivery: "pending" | "delivered" | "failed";
  support: VelmoraSupport;
  billing: VelmoraBilling;
  errorCode?: string;
  failure?: { code: string; httpStatus: number; upstreamCode?: string };
}
