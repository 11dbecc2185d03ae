/*
 * Decides whether the pictures made for a page can really be seen in it. The page is loaded in a
 * hidden capture window, brought to the first viewport size and asked where it draws pictures; the
 * answers are matched to the assets by the SHA-256 of the decoded image bytes. The window work and
 * the judgement are apart, so the judgement takes the page's answer as unknown data. A refusal
 * stands only after the page was asked, in the same open window, whether its scripts are missing.
 */
import { createHash } from "node:crypto";
import { z } from "zod";
import type { ImageToUiAssetEvidence } from "../../../../shared/image-to-ui/documents.ts";
import { IMAGE_TO_UI_LIMITS, IMAGE_TO_UI_VIEWPORTS } from "../../../../shared/image-to-ui/limits.ts";
import { ImageToUiError } from "../failure.ts";
import type { PreviewWindows } from "./preview-windows.ts";
import { callInPage, loadAndSettle, resizeAndSettle } from "./settle.ts";

type PlacedAsset = Pick<ImageToUiAssetEvidence, "sha256" | "role">;

/** Where the page shows a picture; the areas are in square pixels. */
const Placement = z.object({
  dataUrl: z.string(),
  area: z.number(),
  firstViewportArea: z.number(),
  viewportArea: z.number(),
});

/** Fails with "generation_failed" if one of the pictures, which the page holds as data addresses, can't be seen in it. */
export async function verifyImageToUiPreviewAssets(
  windows: PreviewWindows,
  html: string,
  assets: readonly PlacedAsset[],
  signal: AbortSignal,
): Promise<void> {
  if (assets.length === 0) return;
  if (Buffer.byteLength(html) > IMAGE_TO_UI_LIMITS.htmlBytes) throw new Error("Preview is too large");
  await using page = await windows.createPreviewWindow("capture", signal);
  await loadAndSettle(page, html, signal);
  await resizeAndSettle(page, IMAGE_TO_UI_VIEWPORTS[0], signal);
  const placements = await callInPage(page, "collectImageToUiAssetVisibility", signal);
  try {
    validateImageToUiAssetVisibility(assets, placements);
  } catch (error) {
    // A server that can't be reached must not cost a page that is paid for.
    if (await callInPage(page, "lacksScripts", signal)) throw new Error("The page's libraries are missing");
    throw error;
  }
}

export function validateImageToUiAssetVisibility(assets: readonly PlacedAsset[], placements: unknown): void {
  const checked = z.array(Placement).safeParse(placements);
  if (!checked.success) throw new Error("Asset visibility check failed");
  const placed = checked.data.map((placement) => ({ ...placement, sha256: digestOf(placement.dataUrl) }));
  // One placement has to meet all conditions; areas of several are not added up. 16 × 16 = 256 is
  // enough, 15 × 17 = 255 is not. With a viewport area of 1366 × 900 = 1,229,400 a hero needs
  // 36,882 in the first viewport; the 4096 counts only for small viewports.
  const isSeen = ({ sha256, role }: PlacedAsset) =>
    placed.some(
      (placement) =>
        placement.sha256 === sha256 &&
        placement.area >= 256 &&
        (role !== "hero" || placement.firstViewportArea >= Math.max(4096, placement.viewportArea * 0.03)),
    );
  if (!assets.every(isSeen)) throw new ImageToUiError("generation_failed", "Generated asset is not visibly placed");
}

function digestOf(dataUrl: string): string | undefined {
  const base64 = /^data:image\/(?:png|webp|jpeg);base64,([A-Za-z0-9+/=]+)$/.exec(dataUrl)?.[1];
  // An address of another form gives undefined, which equals no asset's digest, so its placement
  // is ignored.
  return base64 && createHash("sha256").update(Buffer.from(base64, "base64")).digest("hex");
}
