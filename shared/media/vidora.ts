// What the desktop and the media site know of an account's tasks and favourites. Times are milliseconds since the epoch.
import type { MediaKind } from "../account/media-models.ts";
import type { VelmoraSiteId } from "../account/sites.ts";

export const VIDORA_TASK_STATUSES = [
  "queued",
  "running",
  "saving",
  "succeeded",
  "failed",
  "cancelled",
  "unknown",
] as const;
export type VidoraTaskStatus = (typeof VIDORA_TASK_STATUSES)[number];

export const SUPPORT_KEYS = ["velmoraTaskId", "velmoraRequestId", "providerTaskId", "providerRequestId"] as const;
export const USAGE_KEYS = [
  ...["requests", "inputTokens", "outputTokens", "totalTokens"],
  ...["imageCount", "videoSeconds", "durationSeconds"],
] as const;

/** Holds neither prompt nor picture. */
export interface VidoraTaskSummary {
  siteId: VelmoraSiteId;
  version: 1;
  taskId: string;
  sequence: number;
  kind: MediaKind;
  model: string;
  status: VidoraTaskStatus;
  deliveryStatus: "pending" | "delivered" | "failed";
  createdAt: number;
  updatedAt: number;
  support?: Partial<Record<(typeof SUPPORT_KEYS)[number], string>>;
  billing?: {
    source: "client_reported";
    status: "pending" | "reported" | "unknown" | "not_submitted" | "refunded";
    currency: "USD" | null;
    actualAmount: number | null;
    billingEventId?: string;
    requestId?: string;
    taskId?: string;
    pricingVersion?: string;
    estimatedAmount?: number;
  };
  failure?: { code: "velmora_model_unavailable"; phase: string; httpStatus?: number; occurredAt?: number };
  /** Changes with any other member. */
  eventId: string;
}

/** A summary of any client of the account, as the site returns it. */
export interface SharedMediaSummary extends Omit<VidoraTaskSummary, "deliveryStatus"> {
  deliveryStatus: VidoraTaskSummary["deliveryStatus"] | "unknown";
  usage?: Partial<Record<(typeof USAGE_KEYS)[number], number>>;
}

/** Made on the site's own pages. */
export interface VidoraWebJob {
  siteId: VelmoraSiteId;
  taskId: string;
  kind: MediaKind;
  status: VidoraTaskStatus;
  model: string | null;
  createdAt: number;
  updatedAt: number;
}

export type SyncErrorCode =
  | "account_changed"
  | "disconnected"
  | "invalid_request"
  | "unauthorized"
  | "forbidden"
  | "conflict"
  | "identity_mismatch"
  | "identity_unavailable"
  | "unavailable";

export type VidoraAnswer<Members> =
  ({ ok: true; accountId: string; siteId: VelmoraSiteId } & Members) | { ok: false; code: SyncErrorCode };

export interface VidoraPageRequest {
  /** 1 to 100; 50 by default. */
  limit?: number;
  cursor?: string | null;
}

export type VidoraHistory = VidoraAnswer<{
  source: "desktop";
  summaries: SharedMediaSummary[];
  nextCursor: string | null;
}>;
export type VidoraJobs = VidoraAnswer<{ source: "vidora"; jobs: VidoraWebJob[]; nextCursor: string | null }>;
export type VidoraAccountFavorites = VidoraAnswer<{ slugs: string[]; revision: number }>;

export interface VidoraFavoritesChange {
  slugs: string[];
  /** Another revision on the site means "conflict". */
  expectedRevision: number;
}
