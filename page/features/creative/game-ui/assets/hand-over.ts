/*
 * Turns ticked assets into board items, puts them after the items already there and opens the
 * board. The GameUi's workbenchItems and the workbench itself are given the same list.
 */
import type { WorkbenchItem } from "../board/items.ts";
import type { GameUi } from "../game-ui.ts";
import type { SliceAsset } from "./slice-assets.ts";

const STEP = 28;

/** Lays the ticked assets of the current tab onto the board, below one another on a diagonal. */
export function importToWorkbench(gameUi: GameUi): void {
  const ticked = gameUi.sliceAssets.filter(({ tab, selected }) => tab === gameUi.assetTab && selected);
  if (ticked.length === 0) {
    gameUi.fail("tickFirst");
    return;
  }
  const workbench = gameUi.ensureWorkbench();
  const present = workbench.getItems();
  // The search starts from 0, so an empty board gives 1. With two items whose highest z is 2,
  // baseZ is 3; the first addition has index 2, so its z is 5 and its x and y are 24 + 28 * 2 =
  // 80.
  const baseZ = present.reduce((most, { z }) => Math.max(most, z), 0) + 1;
  const added = ticked.map((asset, index) => sliceAssetToWorkbenchItem(asset, present.length + index, baseZ));
  gameUi.workbenchItems = [...present, ...added];
  workbench.setItems(gameUi.workbenchItems);
  // Comes before reveal, which measures the canvas to decide what is in view.
  gameUi.setPanelView("workbench");
  workbench.reveal(added);
  gameUi.say("imported", { count: ticked.length });
}

export function sliceAssetToWorkbenchItem(asset: SliceAsset, index: number, baseZ: number): WorkbenchItem {
  const { id, name, tab, width, height, dataUrl, svgData } = asset;
  return {
    id: `workbench-${id}-${Date.now().toString(36)}-${index}`,
    name,
    source: tab === "original" ? "slice" : tab,
    x: 24 + STEP * index,
    y: 24 + STEP * index,
    width,
    height,
    scaleX: 1,
    scaleY: 1,
    ...(dataUrl && { dataUrl }),
    ...(svgData && { svgData }),
    downloadExtension: svgData ? "svg" : "png",
    z: baseZ + index,
  };
}
