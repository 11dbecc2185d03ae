export const modelFamilies = ["gpt", "claude", "gemini", "other"] as const;
export type ModelFamily = (typeof modelFamilies)[number];
export type ModelModality = "text" | "image" | "video" | "unknown";

export interface VelmoraCatalogEntry {
  id: string;
  displayName: string;
  family: ModelFamily;
  owner: string | null;
  /** The gateway's names of the endpoints that serve the model, in lower case. */
  endpointTypes: string[];
  modality: ModelModality;
  contextWindow?: number;
  supportsTools?: boolean;
  toolContractVersion?: string;
  composerEligible: boolean;
  featuredRank: number | null;
  supportedReasoningEfforts: string[];
  /** False for a model that has to be given an effort; older stored catalogues don't tell. */
  allowsReasoningOmission?: boolean;
}

export interface VelmoraCatalog {
  /** Changes whenever anything in the entries changes. */
  revision: string;
  source: "remote" | "cache";
  fetchedAt: string;
  entries: VelmoraCatalogEntry[];
}

export function isSelectableVelmoraComposerModel(entry: VelmoraCatalogEntry): boolean {
  return entry.composerEligible;
}
