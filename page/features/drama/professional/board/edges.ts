import { NODE_SIZES, type Place } from "./layout.ts";

/**
 * The way of an arrow from an asset to a shot that refers to it: out at the asset's right side, up or down beside its column,
 * and in from above. The assets' order keeps arrows beside each other apart.
 */
export function edgePath(asset: Place, shot: Place, assetIndex: number): string {
  const lane = assetIndex % 2;
  const start = `M${asset.x + NODE_SIZES.asset.width} ${asset.y + 75}`;
  const beside = asset.x + 198 + (assetIndex % 3) * 5;
  const above = Math.max(22, shot.y - 14 - lane * 5);
  return `${start}H${beside}V${above}H${shot.x + 110 + lane * 14}V${shot.y - 3}`;
}
