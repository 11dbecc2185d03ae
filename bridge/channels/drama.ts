/*
 * Ties the drama calls to their channels, in a table for each part of the work. Nearly all are
 * built by two helpers, `asking` for calls with one request object and `reading` for calls without
 * arguments, which also add the prefix `drama:`. Where `asking` is given no result type, the
 * answer is the whole project document, so a caller can replace its copy instead of patching it.
 * Requests joined with `&` must have the fields of all their parts.
 */
import type {
  DramaAssetBible,
  DramaAssetChangePreview,
  DramaAssetRevision,
  DramaAssetUsage,
  NewDramaAsset,
  PromptCorvantaAsset,
} from "../../shared/drama/asset-records.ts";
import type { DramaEditorView } from "../../shared/drama/delivery-records.ts";
import type { DramaGenerationLogEntry } from "../../shared/drama/generation-records.ts";
import type { DramaGenerationAttempt, DramaProjectDocument } from "../../shared/drama/project-records.ts";
import type {
  Confirmed,
  DramaAssetAttachment,
  DramaAssetChange,
  DramaAssetChangeOrder,
  DramaAssetNoteSave,
  DramaCanvasImportRequest,
  DramaCanvasSave,
  DramaDeliveryRequest,
  DramaDirectionSave,
  DramaFrameSave,
  DramaGeneratedAssetImport,
  DramaPlanRequest,
  DramaProjectList,
  DramaProjectSave,
  DramaProposalDecision,
  DramaQuickStart,
  DramaScriptRequest,
  DramaSettlementExpansion,
  DramaSettlementSave,
  DramaShotRevisionRequest,
  DramaShotsOrder,
  DramaStructureSave,
  InDramaCanvasNode,
  InDramaEpisode,
  InDramaProject,
  NewDramaProject,
  OfDramaAsset,
  SavedDramaSettlement,
} from "../../shared/drama/requests.ts";
import { request } from "../members.ts";

/**
 * The default answer of `asking`; changing it changes the result type of the calls that name none.
 */
type Project = DramaProjectDocument;
/**
 * Wraps the project so that other fields can lie beside it, as `attempts` does for
 * `generate-shots`. Callers must read `answer.project` here, not the answer itself.
 */
type InProject = { project: Project };
/**
 * A path and not the log's text; it may be null, so check it before use.
 */
type LogFile = { path: string | null };

/**
 * `asking<DramaProjectSave>("save-project")` leaves `Result` at its default and so becomes a
 * request on `drama:save-project` that takes one argument and answers with a `Project`. The name
 * is a plain string, so a misspelt one still compiles.
 */
const asking = <Request, Result = Project>(name: string) => request<[Request], Result>(`drama:${name}`);
/**
 * `Result` has no default here: left out, it becomes `unknown`. `reading<number>("get-version")`
 * uses the channel `drama:get-version`.
 */
const reading = <Result>(name: string) => request<[], Result>(`drama:${name}`);

// The host may go on changing what it answers with: the bridge copies it.

export const dramaProjectMembers = {
  listPromptCorvantaDramaProjects: reading<DramaProjectList>("list-projects"),
  /** A poll reads the list only when this is another number than before. */
  getPromptCorvantaDramaVersion: reading<number>("get-version"),
  createPromptCorvantaDramaProject: asking<NewDramaProject>("create-project"),
  savePromptCorvantaDramaProject: asking<DramaProjectSave>("save-project"),
  deletePromptCorvantaDramaProject: asking<InDramaProject & Confirmed, void>("delete-project"),
  deletePromptCorvantaDramaEpisode: asking<InDramaEpisode & Confirmed>("delete-episode"),
  savePromptCorvantaDramaStructure: asking<DramaStructureSave>("save-structure"),
  savePromptCorvantaDramaSettlement: asking<DramaSettlementSave, SavedDramaSettlement>("save-settlement"),
};

/** The first three answer when the AI has ended. */
export const dramaAuthoringMembers = {
  refinePromptCorvantaDramaScript: asking<DramaScriptRequest>("refine-script"),
  revisePromptCorvantaDramaShot: asking<DramaShotRevisionRequest>("revise-shot"),
  expandPromptCorvantaDramaSettlement: asking<DramaSettlementExpansion>("expand-settlement"),
  resolvePromptCorvantaDramaAuthoringProposal: asking<DramaProposalDecision>("resolve-authoring-proposal"),
};

/** The first two answer when the AI has ended. */
export const dramaPlanningMembers = {
  planPromptCorvantaDramaEpisode: asking<DramaPlanRequest>("plan-episode"),
  checkPromptCorvantaDramaContinuity: asking<InDramaEpisode>("check-continuity"),
  applyPromptCorvantaDramaEpisodePlan: asking<InDramaEpisode & { proposalId: string }>("apply-episode-plan"),
};

/**
 * Generating answers with the wrapped project and its attempts, cancelling with the bare project.
 * The two log files are found by different ids, `taskId` for authoring and `logId` for generation;
 * both are strings, so only the field name tells them apart.
 */
export const dramaVideoMembers = {
  generatePromptCorvantaDramaShots: asking<DramaShotsOrder, InProject & { attempts: DramaGenerationAttempt[] }>(
    "generate-shots",
  ),
  cancelPromptCorvantaDramaShot: asking<InDramaProject & { shotId: string }>("cancel-shot"),
  listPromptCorvantaDramaGenerationLogs: asking<InDramaProject, { entries: DramaGenerationLogEntry[] }>(
    "list-generation-logs",
  ),
  getPromptCorvantaDramaAuthoringLog: asking<InDramaProject & { taskId: string }, LogFile>("get-authoring-log"),
  getPromptCorvantaDramaGenerationLog: asking<InDramaProject & { logId: string }, LogFile>("get-generation-log"),
};

/**
 * These answer with the wrapped project, not with the default of `asking`. A retry names the
 * production as well as the project.
 */
export const dramaFilmMembers = {
  startPromptCorvantaDramaQuickProduction: asking<DramaQuickStart, InProject>("start-quick-production"),
  retryPromptCorvantaDramaQuickDelivery: asking<InDramaProject & { productionId: string }, InProject>(
    "retry-quick-delivery",
  ),
  preparePromptCorvantaDramaDelivery: asking<DramaDeliveryRequest, InProject>("prepare-delivery"),
};

/**
 * Generating a node asks for `Confirmed`, cancelling one doesn't. The imports wrap the project
 * because they return the asset revision next to it.
 */
export const dramaCanvasMembers = {
  savePromptCorvantaDramaCanvas: asking<DramaCanvasSave>("save-canvas"),
  /** Answers once the generation has started. */
  generatePromptCorvantaDramaCanvasNode: asking<InDramaCanvasNode & Confirmed>("generate-canvas-node"),
  cancelPromptCorvantaDramaCanvasNode: asking<InDramaCanvasNode>("cancel-canvas-node"),
  importPromptCorvantaDramaCanvasAsset: asking<
    DramaCanvasImportRequest,
    InProject & {
      asset: DramaAssetRevision;
      /**
       * Tells which canvas node the asset came from. The import of a generated asset answers
       * without this field.
       */
      provenance: { kind: "canvas-node"; canvasProjectId: string; canvasNodeId: string };
    }
  >("import-canvas-asset"),
  importPromptCorvantaDramaGeneratedAsset: asking<DramaGeneratedAssetImport, InProject & { asset: DramaAssetRevision }>(
    "import-generated-asset",
  ),
};

/**
 * Two types of asset meet here: `list-assets` gives `PromptCorvantaAsset`, while a project's own
 * list gives `DramaAssetRevision`. That second list calls `request` directly with a bare string,
 * so it spells out the prefix; through `asking` the same name would become
 * `drama:drama:list-project-assets`. Detaching asks for `Confirmed`, deleting doesn't. Applying a
 * change answers with the project list, not with a single project.
 */
export const dramaAssetMembers = {
  listPromptCorvantaDramaAssets: reading<PromptCorvantaAsset[]>("list-assets"),
  listPromptCorvantaDramaProjectAssets: request<[projectId: string], DramaAssetRevision[]>("drama:list-project-assets"),
  ensurePromptCorvantaDramaDefaultAssets: reading<{ assets: PromptCorvantaAsset[] }>("ensure-default-assets"),
  /** Absolute paths; none when the user picked nothing. */
  pickPromptCorvantaDramaAssets: reading<string[]>("pick-assets"),
  createPromptCorvantaDramaAsset: asking<NewDramaAsset, PromptCorvantaAsset>("create-asset"),
  revisePromptCorvantaDramaAsset: asking<OfDramaAsset & { bible: DramaAssetBible }, PromptCorvantaAsset>(
    "revise-asset",
  ),
  deletePromptCorvantaDramaAsset: asking<OfDramaAsset, void>("delete-asset"),
  getPromptCorvantaDramaAssetUsage: asking<OfDramaAsset, { projects: DramaAssetUsage[] }>("get-asset-usage"),
  attachPromptCorvantaDramaAsset: asking<DramaAssetAttachment>("attach-asset"),
  detachPromptCorvantaDramaAsset: asking<InDramaProject & OfDramaAsset & Confirmed>("detach-asset"),
  savePromptCorvantaDramaEpisodeAssetNote: asking<DramaAssetNoteSave>("save-episode-asset-note"),
  previewPromptCorvantaDramaAssetChange: asking<DramaAssetChange, DramaAssetChangePreview>("preview-asset-change"),
  applyPromptCorvantaDramaAssetChange: asking<DramaAssetChangeOrder, DramaProjectList>("apply-asset-change"),
};

/**
 * The status is only a flag; the address comes from the ensure call. Both saves answer with the
 * project document.
 */
export const dramaDirectorMembers = {
  getPromptCorvantaDramaDirectorStatus: reading<{ available: boolean }>("get-director-status"),
  ensurePromptCorvantaDramaDirector: reading<{ url: string }>("ensure-director"),
  savePromptCorvantaDramaDirection: asking<DramaDirectionSave>("save-direction"),
  savePromptCorvantaDramaFrame: asking<DramaFrameSave>("save-frame"),
};

/**
 * A lookup by a name that isn't in `files` gives undefined at run time, even where the type says
 * string.
 */
export const dramaTutorialMembers = {
  /** From the name of each file of the tutorial to its path. */
  getPromptCorvantaDramaTutorialMedia: reading<{ files: Record<string, string> }>("get-tutorial-media"),
};

/**
 * The caller supplies `baseUrl`, and the answer is an editor view in place of the default project.
 */
export const dramaEditorMembers = {
  handoffPromptCorvantaDramaEditor: asking<InDramaProject & { baseUrl: string }, DramaEditorView>("handoff-editor"),
};
