// The records of the video studio: references, results, history and unsent drafts.
import type { VelmoraBilling, VelmoraSupport } from "../../../../shared/account/media-billing.ts";
import type { VideoMode } from "../../../../shared/account/media-models.ts";
import type { ReferenceKind, VideoReferenceRole } from "../../../../shared/media/reference-limits.ts";
import type { PromptCorvantaVideoDraftSource } from "../../../../shared/media/targets/records.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";

export interface PromptCorvantaVideoReference {
  /** Unique in the draft. */
  id: string;
  /** Of the file that the host will read. */
  path: string;
  name: string;
  kind: ReferenceKind;
  role: VideoReferenceRole;
  /** In bytes, if known. */
  size?: number;
}

/** The case of the library that a prompt came from. */
export interface VideoInspiration {
  slug: string;
  title: string;
  sourceUrl: string;
  previewUrl: string | null;
  recommendedModels: string[];
}

/** What the host records of a video job, so that the studio can take it up again. */
export interface PromptCorvantaGalleryInfo {
  jobId?: string;
  providerId?: string;
  /** These three are those of the gateway's jobs. */
  model?: string;
  billingMode?: string;
  billingVersion?: number;
  ratio?: string;
  durationSeconds?: number;
  mode?: VideoMode;
  resolution?: string;
  generateAudio?: boolean | null;
  references?: (Omit<PromptCorvantaVideoReference, "id"> & { id?: string })[];
  // Older jobs have one reference, without a role.
  referencePath?: string | null;
  referenceName?: string | null;
  referenceKind?: ReferenceKind | null;
  inspiration?: (Omit<VideoInspiration, "previewUrl" | "recommendedModels"> & Partial<VideoInspiration>) | null;
  supportId?: string;
  providerTaskId?: string;
  errorCode?: string;
  billing?: VelmoraBilling;
  support?: VelmoraSupport;
}

export interface PromptCorvantaVideoGalleryItem extends Omit<GalleryItem, "promptCorvanta"> {
  /** Only items made by the studio have it. */
  promptCorvanta?: PromptCorvantaGalleryInfo;
}

export interface PromptCorvantaVideoHistoryEntry {
  /** The thread's id, ":" and the item's. */
  id: string;
  sessionId: string;
  threadTitle: string;
  timestampLabel: string;
  item: PromptCorvantaVideoGalleryItem;
}

export interface PromptCorvantaVideoResultSource {
  sessionId: string;
  jobId: string;
  /** A line for the user, in the current language: model, time and how long it took. */
  provenance(): string;
  /** When the film was ordered, in milliseconds of the clock. */
  startedAt: number;
}

/** An unsent draft, as it is saved on the host and found again after a restart. */
export interface VideoDraft {
  /** The thread that keeps the draft. */
  sessionId: string;
  jobId: string;
  /** The chat reply that it began with. */
  source?: PromptCorvantaVideoDraftSource;
  prompt: string;
  providerId: string;
  // Only for the provider "velmora".
  model?: string;
  billingMode?: "velmora";
  billingVersion?: 1;
  mode: VideoMode;
  resolution: string;
  ratio: string;
  durationSeconds: number;
  generateAudio: boolean | null;
  references: PromptCorvantaVideoReference[];
  /** The first of the references. */
  reference: Pick<PromptCorvantaVideoReference, "id" | "path" | "name" | "kind"> | null;
  /** References whose files weren't found again. */
  unavailableReferenceIds: string[];
  preservedConstraints: string[];
  contextVersion: number;
  appliedAtMs: number;
}
