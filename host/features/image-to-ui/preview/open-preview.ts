import type { PreviewWindows } from "./preview-windows.ts";

/** Shows a page in a window of its own, where the user tries it. Returns false if it can't be shown. */
export async function openImageToUiPreview(_windows: PreviewWindows, _html: unknown): Promise<boolean> {
  throw new Error("The preview window is not built yet.");
}
