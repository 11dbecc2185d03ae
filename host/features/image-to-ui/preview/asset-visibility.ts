import type { ImageToUiAssetEvidence } from "../../../../shared/image-to-ui/documents.ts";
import type { PreviewWindows } from "./preview-windows.ts";

/** Fails with "generation_failed" if one of the pictures, which the page holds as data addresses, can't be seen in it. */
export async function verifyImageToUiPreviewAssets(
  _windows: PreviewWindows,
  _html: string,
  _assets: readonly Pick<ImageToUiAssetEvidence, "sha256" | "role">[],
  _signal: AbortSignal,
): Promise<void> {
  throw new Error("The check of a page's pictures is not built yet.");
}
