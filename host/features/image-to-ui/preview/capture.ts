import type { ImageToUiScreenshot } from "../../../../shared/image-to-ui/operations.ts";
import type { PreviewWindows } from "./preview-windows.ts";

/** Captures a file named "preview.html" at each size of `IMAGE_TO_UI_VIEWPORTS`. */
export async function captureImageToUiPreview(
  _windows: PreviewWindows,
  _path: string,
  _signal: AbortSignal,
): Promise<ImageToUiScreenshot[]> {
  throw new Error("Captures are not built yet.");
}
