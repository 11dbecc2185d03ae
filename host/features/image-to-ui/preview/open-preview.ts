import { IMAGE_TO_UI_LIMITS } from "../../../../shared/image-to-ui/limits.ts";
import type { HiddenPage } from "../../../../shared/system/hidden-pages.ts";
import type { PreviewWindows } from "./preview-windows.ts";
import { loadAndSettle } from "./settle.ts";

/** Shows a page in a window of its own, where the user tries it. Returns false if it can't be shown. */
export async function openImageToUiPreview(windows: PreviewWindows, html: unknown): Promise<boolean> {
  if (typeof html !== "string" || Buffer.byteLength(html) > IMAGE_TO_UI_LIMITS.htmlBytes) return false;
  let page: HiddenPage | undefined;
  try {
    page = await windows.createPreviewWindow("interactive");
    await loadAndSettle(page, html);
    await page.show();
    return true;
  } catch (error) {
    console.warn("A generated page could not be shown:", error);
    await page?.close();
    return false;
  }
}
