import type { ExportedSlice } from "../slicer/slicer.ts";

export const assetTabs = ["original", "transparent", "svg"] as const;
export type AssetTab = (typeof assetTabs)[number];

/** A part that was cut out of a picture, or a version of one. */
export interface SliceAsset {
  id: string;
  /** Also the stem of its file's name. */
  name: string;
  tab: AssetTab;
  selected: boolean;
  width: number;
  height: number;
  /** A PNG. */
  dataUrl?: string;
  svgData?: string;
  /** What the list shows: a small copy, or an SVG as a picture, since its markup would slow down the whole page. */
  previewAddress: string;
  /** The cut-out that a version was made from. */
  sourceAssetId?: string;
}

export const createAssetId = (): string => `asset-${crypto.randomUUID()}`;

export const addAssetFromSlice = ({ box, dataUrl, preview }: ExportedSlice): SliceAsset => ({
  id: createAssetId(),
  name: box.name,
  tab: "original",
  selected: true,
  width: Math.max(1, Math.round(box.width)),
  height: Math.max(1, Math.round(box.height)),
  dataUrl,
  previewAddress: preview,
});
