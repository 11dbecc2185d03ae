import type { VelmoraBilling, VelmoraSupport } from "../../../../shared/account/media-billing.ts";
import type { MediaKind } from "../../../../shared/account/media-models.ts";
import type { PromptCorvantaMediaTask } from "../../../../shared/media/generation.ts";

/** One generation of this desktop, as the task centre lists it. */
export interface MediaTask {
  /** Unique in its thread. */
  id: string;
  kind: MediaKind;
  /** "unknown" means that the outcome is not confirmed. */
  status: "queued" | "running" | "saving" | "succeeded" | "failed" | "unknown";
  /** What was ordered: the members of the gallery item's record, the prompt and the thread. */
  input: Record<string, unknown>;
  /** Of a video, when it differs from `id`. */
  providerTaskId?: string;
  /** Milliseconds since the epoch. */
  createdAt?: number;
  updatedAt: number;
  error: { code: string; supportId?: string } | null;
  /** `url` is the path of the file. */
  result: { url: string; model?: string; supportId?: string; providerRequestId?: string } | null;

  // Only of a task that has a receipt.
  generation?: PromptCorvantaMediaTask["generation"];
  delivery?: PromptCorvantaMediaTask["delivery"];
  submission?: PromptCorvantaMediaTask["submission"];
  billing?: VelmoraBilling;
  support?: VelmoraSupport;
}

/** Says that a generation has ended. */
export interface MediaTaskNotice {
  id: string;
  title: string;
  /** Null while it is unread. */
  readAt: number | null;
  /** The job of a video, or the batch of an image. */
  jobId?: string;
}
