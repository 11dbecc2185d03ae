// What the screens ask of the drama service.
import type { DramaAssetChangeTarget, DramaAssetKind, DramaAssetRole, DramaRatio } from "./asset-records.ts";
import type { DramaShotCandidate } from "./authoring-records.ts";
import type { DramaCanvasDocument } from "./canvas-records.ts";
import type {
  DramaCreationMode,
  DramaEpisode,
  DramaProjectDocument,
  DramaProjectTemplate,
  DramaReferenceMode,
  DramaShotReferenceBinding,
  DramaVideoTier,
} from "./project-records.ts";
import type { DramaSettlementNotes, DramaSettlementSection } from "./settlement-sections.ts";
import type { PromptCorvantaDramaStructure } from "./structure-records.ts";

export interface InDramaProject {
  projectId: string;
}

export interface InDramaEpisode extends InDramaProject {
  episodeId: string;
}

/** Without an episode, the project's only one. */
export interface MaybeInDramaEpisode extends InDramaProject {
  episodeId?: string;
}

/** Deleting and paying need the user's word. */
export interface Confirmed {
  confirmed: boolean;
}

export interface DramaProjectList {
  projects: DramaProjectDocument[];
  templates: DramaProjectTemplate[];
}

export interface NewDramaProject {
  brief: string;
  /** "quick" when absent. */
  mode?: DramaCreationMode;
  /** Of each shot: 5000, 10000 or 15000. */
  durationMs?: number;
  projectId?: string;
  assetRevisionIds?: string[];
  ratio?: DramaRatio;
  templateId?: string;
}

export interface DramaShotUpdate {
  shotId: string;
  prompt: string;
  durationMs: number;
  mode: DramaVideoTier;
  assetRevisionIds: string[];
  /** Absent clears it; the other optional members stay as they are when absent. */
  channel?: string;
  subtitle?: string;
  referenceMode?: DramaReferenceMode;
  referenceBindings?: DramaShotReferenceBinding[];
  /** A blank one is removed. */
  reviewReason?: string;
  /** Goes into the cut, in place of the one that is there. */
  takeId?: string;
}

export interface DramaProjectSave extends InDramaProject {
  shots: DramaShotUpdate[];
  /**
   * The whole new list. Every shot it names must be among the updates, and shots that weren't sent are dropped unless they
   * were paid for.
   */
  episodes?: DramaEpisode[];
  title?: string;
  brief?: string;
  ratio?: DramaRatio;
  /** One take for each shot of `episodeId`, or of all episodes. An empty list is a choice too. */
  selectedTakeIds?: string[];
  episodeId?: string;
}

export interface DramaSettlementSave extends MaybeInDramaEpisode {
  notes: DramaSettlementNotes;
  /** Also keeps the project as a template. */
  templateName?: string;
}

export interface SavedDramaSettlement {
  project: DramaProjectDocument;
  template?: DramaProjectTemplate;
}

export interface DramaStructureSave extends MaybeInDramaEpisode {
  structure: PromptCorvantaDramaStructure;
}

export interface DramaPlanRequest extends InDramaEpisode {
  /** Continues the episode instead of planning it anew. */
  appendBrief?: string;
}

export interface DramaScriptRequest extends MaybeInDramaEpisode {
  /** Leaves a proposal in place of changed shots. */
  preview?: boolean;
}

export interface DramaShotRevisionRequest extends DramaScriptRequest {
  shotId: string;
  instruction?: string;
}

export interface DramaProposalDecision extends InDramaProject {
  proposalId: string;
  action: "apply" | "discard";
  /** As the user edited them. */
  shots?: DramaShotCandidate[];
}

export interface DramaSettlementExpansion extends MaybeInDramaEpisode {
  section: DramaSettlementSection;
  brief?: string;
}

export interface DramaShotsOrder extends MaybeInDramaEpisode, Confirmed {
  shotIds: string[];
  /** Also shots that have a video. */
  regenerate?: boolean;
}

export interface DramaQuickStart extends InDramaEpisode, Confirmed {
  requestId: string;
  /** Those whose price was confirmed. The request is refused when others are needed too. */
  shotIds?: string[];
  /** Generates only the shots that failed. */
  retryFailed?: boolean;
}

export interface DramaDeliveryRequest extends MaybeInDramaEpisode {
  selectedTakeIds?: string[];
}

export interface DramaCanvasSave extends InDramaProject {
  canvas: DramaCanvasDocument;
}

export interface InDramaCanvasNode extends InDramaProject {
  nodeId: string;
}

export interface DramaCanvasImportRequest extends InDramaProject {
  assetId: string;
  name: string;
  canvasProjectId: string;
  canvasNodeId: string;
  nodeType: string;
  role: DramaAssetRole;
  kind: DramaAssetKind;
  mimeType: string;
  /** An absolute path, or a base64 data address. */
  source: string;
}

export interface DramaGeneratedAssetImport extends InDramaProject {
  assetId: string;
  kind: DramaAssetKind;
  name: string;
  sourcePath: string;
  mimeType: string;
  role: DramaAssetRole;
  provider: string;
  jobId: string;
}

export interface OfDramaAsset {
  assetRevisionId: string;
}

export interface DramaAssetAttachment extends InDramaProject, OfDramaAsset {
  /** Shots without bindings refer to the asset at once, unless this is false. */
  referenceAllShots?: boolean;
}

export interface DramaAssetNoteSave extends InDramaEpisode, OfDramaAsset {
  note: string;
}

export interface DramaAssetChange {
  fromRevisionId: string;
  toRevisionId: string;
}

export interface DramaAssetChangeOrder extends DramaAssetChange {
  fingerprint: string;
  targets: Pick<DramaAssetChangeTarget, "projectId" | "episodeId" | "shotIds">[];
}

export interface DramaDirectionSave extends InDramaProject {
  shotId: string;
  /** As the director desk gave it. */
  document: unknown;
}

export interface DramaFrameSave extends InDramaProject {
  shotId: string;
  /** A PNG. */
  dataUrl: string;
}
