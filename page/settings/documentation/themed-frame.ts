import {
  DOCUMENTATION_FRAME_NAME,
  DOCUMENTATION_ORIGIN,
  DOCUMENTATION_THEME_MESSAGE,
  type DocumentationPageKey,
  documentationAddress,
} from "../../../shared/window/documentation-pages.ts";
import { documentationTitle } from "../../texts/documentation-titles.ts";

/**
 * Adds a hidden frame with the page to `parent`, and resolves with it once it has loaded and wears the window's theme, so
 * that it never flashes in the other one. The signal takes the frame away again.
 */
export async function loadThemedFrame(
  parent: Element,
  page: DocumentationPageKey,
  signal: AbortSignal,
): Promise<HTMLIFrameElement> {
  const frame = document.createElement("iframe");
  frame.name = DOCUMENTATION_FRAME_NAME;
  frame.title = documentationTitle(page);
  frame.sandbox.add("allow-scripts", "allow-same-origin");
  frame.referrerPolicy = "no-referrer";
  frame.hidden = true;
  frame.src = documentationAddress(page);

  const loaded = new Promise((resolve, reject) => {
    frame.addEventListener("load", resolve, { signal });
    frame.addEventListener("error", reject, { signal });
  });
  const themed = new Promise<void>((resolve) => {
    addEventListener("message", (event) => isThemeMessage(event, frame) && resolve(), { signal });
  });
  signal.addEventListener("abort", () => frame.remove());
  parent.append(frame);
  await Promise.all([loaded, themed]);
  return frame;
}

function isThemeMessage({ origin, source, data }: MessageEvent, frame: HTMLIFrameElement): boolean {
  if (origin !== DOCUMENTATION_ORIGIN || source !== frame.contentWindow) return false;
  return data?.type === DOCUMENTATION_THEME_MESSAGE && (data.theme === "light" || data.theme === "dark");
}
