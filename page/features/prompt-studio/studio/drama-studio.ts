import type { NewDramaAsset, PromptCorvantaAsset } from "../../../../shared/drama/asset-records.ts";

/** What the drama studio asks a picture for. It is stored, so that it survives a reload of the page. */
export interface DramaMaterialOrigin {
  draftId: string;
  kind: DramaAssetKind;
  projectId?: string;
}

export type DramaAssetKind = "character" | "scene";

export type DramaAsset = PromptCorvantaAsset;

/** The short dramas, as far as the image studio makes material for them. They join with these members. */
export interface DramaStudio {
  /** Those that were made from a result of the image studio, at least. */
  loadAssets(): Promise<DramaAsset[]>;
  createAsset(asset: NewDramaAsset): Promise<DramaAsset>;
  /** Puts a picture into the draft that asked for it. Resolves to false if the draft is gone or full, or has it already. */
  applyMaterial(origin: DramaMaterialOrigin, asset: DramaAsset): Promise<boolean>;
  /** Shows the drama studio as the user left it. */
  show(): void;
}
