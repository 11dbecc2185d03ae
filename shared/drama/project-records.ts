import type { DramaAssetRevision, DramaRatio } from "./asset-records.ts";
import type {
  DramaAuthoringProposal,
  DramaAuthoringTask,
  DramaContinuityReport,
  DramaEpisodePlanningProposal,
} from "./authoring-records.ts";
import type { DramaCanvasDocument } from "./canvas-records.ts";
import type { DramaDelivery, DramaDeliveryHistoryEntry, DramaTimeline } from "./delivery-records.ts";
import type { DramaGenerationLogEntry, DramaGenerationStatus } from "./generation-records.ts";
import type { DramaSettlementNotes } from "./settlement-sections.ts";
import type { PromptCorvantaDramaStructure } from "./structure-records.ts";

export type DramaCreationMode = "quick" | "professional";

/** A short drama with everything that belongs to it. Reading it follows `reading-rules.ts`. */
export interface DramaProjectDocument {
  schemaVersion: 1;
  id: string;
  title: string;
  creationMode?: DramaCreationMode;
  brief: string;
  ratio?: DramaRatio;
  /** The project's own copies: the library may have dropped them. */
  assetRevisions: DramaAssetRevision[];
  episodes: DramaEpisode[];
  /** Of all episodes, and those that only their paid attempts keep. */
  shots: DramaShot[];
  generationAttempts: DramaGenerationAttempt[];
  takes?: DramaTake[];
  timeline: DramaTimeline;
  delivery: DramaDelivery;
  deliveryHistory?: DramaDeliveryHistoryEntry[];
  canvas?: DramaCanvasDocument;
  structure?: PromptCorvantaDramaStructure;
  settlement?: DramaSettlement;
  generationLogs?: DramaGenerationLogEntry[];
  authoringTasks?: DramaAuthoringTask[];
  authoringProposals?: DramaAuthoringProposal[];
  quickProduction?: DramaQuickProduction;
}

export interface DramaEpisode {
  id: string;
  title: string;
  durationMs: number;
  shotIds: string[];
  brief?: string;
  structure?: PromptCorvantaDramaStructure;
  /** The state of an asset in this episode, by the id of its revision. */
  assetNotes?: Record<string, string>;
  planningProposal?: DramaEpisodePlanningProposal;
  continuityReport?: DramaContinuityReport;
  settlement?: DramaSettlement;
  /** The layout of the board, not the image canvas. */
  canvas?: DramaEpisodeCanvasLayout;
}

export interface DramaEpisodeCanvasLayout {
  /** By the id of an asset revision or a shot. */
  positions: Record<string, { x: number; y: number }>;
  viewport: { x: number; y: number; zoom: number };
}

/** Production notes. */
export interface DramaSettlement {
  schemaVersion: 1;
  savedAt: string;
  notes: DramaSettlementNotes;
}

/** Which video model makes a shot. */
export const DRAMA_VIDEO_TIERS = ["H3", "SD2.5"] as const;
export type DramaVideoTier = (typeof DRAMA_VIDEO_TIERS)[number];

export interface DramaShot {
  id: string;
  durationMs: number;
  assetRevisionIds: string[];
  generationAttemptIds: string[];
  prompt: string;
  subtitle?: string;
  directorDocumentUri?: string;
  mode?: DramaVideoTier;
  /** The visual style: "cinematic", "realistic", "anime" or another text. */
  channel?: string;
  referenceMode?: DramaReferenceMode;
  referenceBindings?: DramaShotReferenceBinding[];
  /** Why the user should look at the shot again. */
  reviewReason?: string;
}

/** Whether a shot's references show what is in it, or how it begins and ends. */
export type DramaReferenceMode = "reference" | "frames";

export const DRAMA_REFERENCE_ROLES = ["reference_image", "reference_video", "first_frame", "last_frame"] as const;
/** What a reference does in one shot. Assets have roles of their own, in another spelling: see `DramaAssetRole`. */
export type DramaReferenceRole = (typeof DRAMA_REFERENCE_ROLES)[number];

export interface DramaShotReferenceBinding {
  assetRevisionId: string;
  role: DramaReferenceRole;
}

/** Nobody knows whether the order arrived, so it may have been charged although no video will come of it. */
export const ORDER_UNCERTAIN = "submission_unknown";

/** One paid video of a shot. */
export interface DramaGenerationAttempt {
  id: string;
  shotId: string;
  provider: string;
  status: DramaGenerationStatus;
  createdAt: string;
  outputUri: string | null;
  jobId: string | null;
  errorMessage: string | null;
  /** `ORDER_UNCERTAIN`, or absent. */
  errorCode?: string;
  takeId: string | null;
  episodeId?: string;
  /** The shot as it was ordered. */
  submittedShot?: DramaShot;
  submittedContext?: string;
}

export interface DramaTake {
  id: string;
  shotId: string;
  generationAttemptId: string;
  uri: string;
  /** Without it a take can't go into the cut. */
  sha256: string | null;
  durationMs: number;
  createdAt: string;
}

export const DRAMA_QUICK_STATUSES = [
  "generating",
  "awaiting_retry",
  "assembling",
  "delivered",
  "delivery_failed",
  "cancelled",
] as const;
export type DramaQuickStatus = (typeof DRAMA_QUICK_STATUSES)[number];

/** The making of a film with one click, from the draft that the user approved. */
export interface DramaQuickProduction {
  id: string;
  status: DramaQuickStatus;
  episodeId: string;
  attemptIds: string[];
  selectedTakeIds: string[];
  deliveryId?: string;
  snapshot: DramaQuickSnapshot;
  createdAt: string;
  updatedAt: string;
  errorMessage?: string;
}

export interface DramaQuickSnapshot {
  ratio: DramaRatio;
  shots: DramaShot[];
  assetRevisions: DramaAssetRevision[];
}

export interface DramaProjectTemplate {
  id: string;
  name: string;
  createdAt: string;
  project: DramaProjectDocument;
}

/** What the workbench keeps of the user's dramas. */
export interface PromptCorvantaDramaProjectState {
  projects: DramaProjectDocument[];
  staleShotIdsByProject: Record<string, string[]>;
  templates: DramaProjectTemplate[];
}
