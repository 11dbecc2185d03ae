import type { DramaAssetRevision } from "./asset-records.ts";
import type { DramaShot, DramaShotReferenceBinding } from "./project-records.ts";

/** What each reference of a shot does. One without bindings refers to all its assets as they are. */
export function shotBindings(
  { referenceBindings, assetRevisionIds }: DramaShot,
  assetRevisions: readonly DramaAssetRevision[],
): DramaShotReferenceBinding[] {
  if (referenceBindings?.length) return referenceBindings;
  return assetRevisionIds.map((assetRevisionId) => {
    const isVideo = assetRevisions.find(({ id }) => id === assetRevisionId)?.mimeType.startsWith("video/");
    return { assetRevisionId, role: isVideo ? "reference_video" : "reference_image" };
  });
}
