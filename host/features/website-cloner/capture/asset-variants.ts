// Pictures that share one place are states of one thing, such as a card and the same card under the pointer.
import type { WebsiteClonerAssetDetail } from "./capture-records.ts";

export type AssetVariantInput = Omit<WebsiteClonerAssetDetail, "assetState" | "folded">;
type Rectangle = NonNullable<AssetVariantInput["rendered"]>;

export const DEFAULT_ASSET_VARIANT_THRESHOLDS = { minSlotArea: 1_600, overlapRatio: 0.6 };

const areaOf = ({ width, height }: { width: number; height: number }) => width * height;

/** The share of the larger rectangle that the other covers: a badge on a picture is no state of it. */
function overlapRatio(a: Rectangle, b: Rectangle): number {
  const width = Math.min(a.left + a.width, b.left + b.width) - Math.max(a.left, b.left);
  const height = Math.min(a.top + a.height, b.top + b.height) - Math.max(a.top, b.top);
  const larger = Math.max(areaOf(a), areaOf(b));
  return width > 0 && height > 0 ? (width * height) / larger : 0;
}

function dominates(dominant: AssetVariantInput, candidate: AssetVariantInput): boolean {
  if (!dominant.visible || !candidate.visible) return dominant.visible === true;
  const difference = areaOf(dominant) - areaOf(candidate);
  return difference === 0 ? dominant.source < candidate.source : difference < 0;
}

export function foldAssetVariants(inputs: readonly AssetVariantInput[], thresholds = DEFAULT_ASSET_VARIANT_THRESHOLDS) {
  const slotOf = ({ rendered }: AssetVariantInput) =>
    rendered && areaOf(rendered) >= thresholds.minSlotArea ? rendered : null;
  function sharesSlot(one: AssetVariantInput, other: AssetVariantInput): boolean {
    const [slot, otherSlot] = [slotOf(one), slotOf(other)];
    if (!slot || !otherSlot || one.section !== other.section) return false;
    return overlapRatio(slot, otherSlot) >= thresholds.overlapRatio;
  }

  const annotated = inputs.map((input): WebsiteClonerAssetDetail => {
    const others = inputs.filter((other) => other !== input && sharesSlot(input, other));
    // Three and more in one place are the slides of a gallery, which are content.
    const folded = others.length === 1 && dominates(others[0]!, input);
    return { ...input, folded, assetState: folded ? "hover" : input.visible === false ? "hidden" : "default" };
  });
  return {
    annotated,
    kept: annotated.filter(({ folded }) => !folded),
    foldedSources: annotated.flatMap(({ folded, source }) => (folded ? source : [])),
  };
}
