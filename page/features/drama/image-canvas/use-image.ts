import type { DramaAssetRevision } from "../../../../shared/drama/asset-records.ts";
import type { DramaShot, DramaShotReferenceBinding } from "../../../../shared/drama/project-records.ts";
import { shotBindings } from "../../../../shared/drama/shot-bindings.ts";
import type { ImageUse } from "./image-canvas.ts";

/** The shot with an image bound to it. A frame takes the place of the earlier one; a reference is added once. */
export function withImage(
  shot: DramaShot,
  assetRevisions: readonly DramaAssetRevision[],
  assetRevisionId: string,
  role: ImageUse,
): DramaShot & { referenceBindings: DramaShotReferenceBinding[] } {
  const isReplaced = (binding: DramaShotReferenceBinding) =>
    binding.role === role && (role !== "reference_image" || binding.assetRevisionId === assetRevisionId);
  const kept = shotBindings(shot, assetRevisions).filter((binding) => !isReplaced(binding));
  const referenceBindings = [...kept, { assetRevisionId, role }];
  return {
    ...shot,
    referenceMode: role === "reference_image" ? "reference" : "frames",
    referenceBindings,
    assetRevisionIds: [...new Set(referenceBindings.map((binding) => binding.assetRevisionId))],
  };
}

/** The image that a shot would lose its frame to. */
export function replacedFrame(shot: DramaShot, assetRevisionId: string, role: ImageUse): string | undefined {
  if (role === "reference_image") return undefined;
  const held = shot.referenceBindings?.find((binding) => binding.role === role)?.assetRevisionId;
  return held === assetRevisionId ? undefined : held;
}

/** What a shot most likely wants the next image for. */
export function expectedUse({ referenceMode, referenceBindings = [] }: DramaShot): ImageUse {
  if (referenceMode !== "frames") return "reference_image";
  return referenceBindings.some(({ role }) => role === "first_frame") ? "last_frame" : "first_frame";
}
