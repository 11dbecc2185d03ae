import { errorReason } from "../../../../../shared/text/error-message.ts";
import type { GameUi } from "../game-ui.ts";
import { loadRawImage, rawImageToDataUrl } from "../raster/raw-image.ts";
import { makeTransparent } from "../raster/remove-background.ts";
import { rasterToSvg } from "../raster/trace-svg.ts";
import { svgFile } from "./download-asset.ts";
import { createAssetId, type SliceAsset } from "./slice-assets.ts";

const MAX_SVG_RECTS = 16_000;

/** `replaceExisting` takes away the versions that the cut-out has already. */
export async function createTransparentAsset(
  gameUi: GameUi,
  source: SliceAsset,
  replaceExisting: boolean,
): Promise<void> {
  try {
    const cleared = makeTransparent(await loadRawImage(source), gameUi.transparentThreshold);
    const { dataUrl, preview } = await rawImageToDataUrl(cleared);
    const isReplaced = ({ tab, sourceAssetId }: SliceAsset) =>
      replaceExisting && tab === "transparent" && sourceAssetId === source.id;
    const kept = gameUi.sliceAssets.filter((asset) => !isReplaced(asset));
    const { width, height } = cleared;
    gameUi.sliceAssets = [
      ...kept,
      { ...versionOf(source, "transparent"), dataUrl, previewAddress: preview, width, height },
    ];
    gameUi.say("transparentDone", { name: source.name });
  } catch (error) {
    gameUi.fail("transparentFailed", { reason: errorReason(error) });
  }
}

export async function createSvgAsset(gameUi: GameUi, source: SliceAsset): Promise<void> {
  try {
    const image = await loadRawImage(source);
    const svgData = rasterToSvg(image, MAX_SVG_RECTS);
    if (svgData === null) return gameUi.fail("svgTooDetailed");
    const { width, height } = image;
    const previewAddress = URL.createObjectURL(svgFile(svgData));
    const version = { ...versionOf(source, "svg"), svgData, previewAddress, width, height };
    gameUi.sliceAssets = [...gameUi.sliceAssets, version];
    gameUi.say("svgDone", { name: source.name });
  } catch (error) {
    gameUi.fail("svgFailed", { reason: errorReason(error) });
  }
}

const versionOf = ({ id, name }: SliceAsset, tab: "transparent" | "svg") => ({
  id: createAssetId(),
  name: `${name}-${tab}`,
  tab,
  selected: true,
  sourceAssetId: id,
});
