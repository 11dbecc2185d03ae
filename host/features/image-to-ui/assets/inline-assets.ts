import type { ImageToUiAssetEvidence } from "../../../../shared/image-to-ui/documents.ts";

/**
 * Replaces every reference to a picture under "assets/" by a data address with its bytes, after checking that each file in
 * the workspace is the recorded one. Unless `requireAll` is false, the page has to use all of them.
 */
export async function inlineImageToUiAssets(
  _html: string,
  _workspace: string,
  _assets: readonly ImageToUiAssetEvidence[],
  _requireAll = true,
): Promise<string> {
  throw new Error("Placing pictures in a page is not built yet.");
}
