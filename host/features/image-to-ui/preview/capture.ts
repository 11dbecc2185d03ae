/*
 * Turns a stored page into Base64 screenshots, one for each viewport size and in the order of that
 * list. The file is checked and read before a window is asked for, so a refused path leaves an
 * earlier capture window alone. The page is loaded once and then only resized and settled again. A
 * failure at one size throws away the screenshots already taken.
 */
import { lstat, readFile } from "node:fs/promises";
import { basename } from "node:path";
import { IMAGE_TO_UI_LIMITS, IMAGE_TO_UI_VIEWPORTS } from "../../../../shared/image-to-ui/limits.ts";
import type { ImageToUiScreenshot } from "../../../../shared/image-to-ui/operations.ts";
import { checkImageToUiPath } from "../projects/path-guard.ts";
import type { PreviewWindows } from "./preview-windows.ts";
import { CAPTURE_TIMEOUT_MS, loadAndSettle, resizeAndSettle, withTimeout } from "./settle.ts";

const MIB = 1024 * 1024;
const mostScreenshotBytes = 4 * MIB;
/** In Base64 they still fit into one answer to the worker. */
const IMAGE_TO_UI_PREVIEW_MAX_TOTAL_BYTES = 8 * MIB;

/** Captures a file named "preview.html" at each size of `IMAGE_TO_UI_VIEWPORTS`. */
export async function captureImageToUiPreview(
  windows: PreviewWindows,
  path: string,
  signal: AbortSignal,
): Promise<ImageToUiScreenshot[]> {
  if (signal.aborted) return [];
  const html = await readPreviewFile(windows.root, path);
  await using page = await windows.createPreviewWindow("capture", signal);
  await loadAndSettle(page, html, signal);

  const screenshots: ImageToUiScreenshot[] = [];
  let total = 0;
  for (const size of IMAGE_TO_UI_VIEWPORTS) {
    await resizeAndSettle(page, size, signal);
    const { png } = await withTimeout(page.capture({ x: 0, y: 0, ...size }), CAPTURE_TIMEOUT_MS, signal);
    // The limits count PNG bytes. Base64 adds a third, so 8 MiB become about 10.7 MiB of text.
    total += png.length;
    if (png.length > mostScreenshotBytes) throw new Error("preview screenshot too large");
    if (total > IMAGE_TO_UI_PREVIEW_MAX_TOTAL_BYTES) throw new Error("preview screenshots too large");
    screenshots.push({ ...size, data: Buffer.from(png).toString("base64") });
  }
  return screenshots;
}

async function readPreviewFile(root: string, path: string): Promise<string> {
  if (basename(path).toLowerCase() !== "preview.html") throw new Error("invalid preview path");
  checkImageToUiPath(root, path);
  // Unlike stat, lstat doesn't follow a link, so a link named "preview.html" is no regular file
  // and is refused.
  const found = await lstat(path);
  if (!found.isFile() || found.size > IMAGE_TO_UI_LIMITS.htmlBytes) throw new Error("invalid preview file");
  const bytes = await readFile(path);
  // The file may have grown since lstat, so the bytes really read are counted again.
  if (bytes.length > IMAGE_TO_UI_LIMITS.htmlBytes) throw new Error("preview file too large");
  return bytes.toString("utf8");
}
