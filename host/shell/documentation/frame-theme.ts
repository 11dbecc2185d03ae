import type { Appearance, DesktopWindow } from "../../../desktop/desktop-runtime.ts";
import {
  DOCUMENTATION_FRAME_NAME,
  DOCUMENTATION_ORIGIN,
  DOCUMENTATION_THEME_MESSAGE,
} from "../../../shared/window/documentation-pages.ts";

const DOCUMENTATION_DARK_STYLE = ".dark, .dark body { background: transparent; color: CanvasText; }";

/** Checks again where it runs, since the frame may have gone elsewhere by then. */
const themeScript = (theme: "light" | "dark") => `(() => {
  if (location.origin !== ${JSON.stringify(DOCUMENTATION_ORIGIN)} || name !== "${DOCUMENTATION_FRAME_NAME}") return;
  const id = "corvanta-documentation-theme";
  const style = { id, textContent: ${JSON.stringify(DOCUMENTATION_DARK_STYLE)} };
  if (!document.getElementById(id)) document.head.append(Object.assign(document.createElement("style"), style));
  document.documentElement.classList.toggle("dark", ${theme === "dark"});
  document.documentElement.style.colorScheme = "${theme}";
  parent.postMessage({ type: "${DOCUMENTATION_THEME_MESSAGE}", theme: "${theme}" }, "*");
})()`;

/** Keeps the documentation's frame in the window's theme, until the window closes or the returned function is called. */
export function bindDocumentationTheme(window: DesktopWindow, appearance: Appearance): () => void {
  function synchronize(): void {
    for (const frame of window.childFrames()) {
      if (frame.name !== DOCUMENTATION_FRAME_NAME || URL.parse(frame.address)?.origin !== DOCUMENTATION_ORIGIN)
        continue;
      // A frame that gets no theme ends as unavailable in the page.
      frame.runScript(themeScript(appearance.dark ? "dark" : "light")).catch(() => undefined);
    }
  }

  const listeners = [window.frameLoaded.on(synchronize), appearance.changed.on(synchronize), window.closed.on(dispose)];
  function dispose(): void {
    for (const leave of listeners.splice(0)) leave();
  }
  synchronize();
  return dispose;
}
