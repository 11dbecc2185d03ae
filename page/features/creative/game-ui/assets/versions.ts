/*
 * Makes transparent and SVG versions of a cut-out and appends them to the GameUi's assets. Both
 * functions hand the PNG to workOnPicture, wait, and store the result under a new id that refers
 * back to the cut-out. A failed run ends in a status message, not in a rejected promise, so
 * callers need not await it.
 */
import { errorReason } from "../../../../../shared/text/error-message.ts";
import type { GameUi } from "../game-ui.ts";
import { workOnPicture } from "../raster/work-on-picture.ts";
import { svgFile } from "./download-asset.ts";
import { createAssetId, type SliceAsset } from "./slice-assets.ts";

/**
 * The limit given to the trace; a null result is reported as a picture with too much detail.
 */
const MAX_SVG_RECTS = 16_000;

/** `replaceExisting` takes away the versions that the cut-out has already. */
export async function createTransparentAsset(
  gameUi: GameUi,
  source: SliceAsset,
  replaceExisting: boolean,
): Promise<void> {
  try {
    const threshold = gameUi.transparentThreshold;
    const { dataUrl, preview, width, height } = await workOnPicture("clearBackground", source.dataUrl, threshold);
    const isReplaced = ({ tab, sourceAssetId }: SliceAsset) =>
      replaceExisting && tab === "transparent" && sourceAssetId === source.id;
    // The list is read after the wait, so versions that other runs finished meanwhile are kept.
    const kept = gameUi.sliceAssets.filter((asset) => !isReplaced(asset));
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
    const { svgData, width, height } = await workOnPicture("trace", source.dataUrl, MAX_SVG_RECTS);
    if (svgData === null) return gameUi.fail("svgTooDetailed");
    // Stays valid until the asset is deleted from the list, which revokes it.
    const previewAddress = URL.createObjectURL(svgFile(svgData));
    const version = { ...versionOf(source, "svg"), svgData, previewAddress, width, height };
    gameUi.sliceAssets = [...gameUi.sliceAssets, version];
    gameUi.say("svgDone", { name: source.name });
  } catch (error) {
    gameUi.fail("svgFailed", { reason: errorReason(error) });
  }
}

/**
 * An asset named "logo" gives "logo-svg" on the svg tab, ticked from the start.
 */
const versionOf = ({ id, name }: SliceAsset, tab: "transparent" | "svg") => ({
  id: createAssetId(),
  name: `${name}-${tab}`,
  tab,
  selected: true,
  sourceAssetId: id,
});
