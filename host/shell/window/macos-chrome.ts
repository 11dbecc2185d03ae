/*
 * Makes room in the page for the window controls on macOS: styles define a width variable, and an
 * attribute on the root element, set by script, switches it between 72px and 0px.
 */
import type { DesktopWindow } from "../../../desktop/desktop-runtime.ts";

/** Leaves room for the window controls, which macOS draws over the page outside full screen. */
export const MACOS_WINDOW_CONTENT_CSS =
  ":root { --window-controls-width: 72px; } :root[data-fullscreen] { --window-controls-width: 0px; }";

export const buildMacosWindowChromeStateScript = (isFullscreen: boolean): string =>
  `document.documentElement.toggleAttribute("data-fullscreen", ${isFullscreen})`;

export function installMacosWindowChromeBehavior(
  platform: NodeJS.Platform,
  window: DesktopWindow,
  report: (error: unknown) => void,
): void {
  if (platform !== "darwin") return;
  const apply = async () => {
    if (!window.isDestroyed) await window.runScript(buildMacosWindowChromeStateScript(window.mode === "fullscreen"));
  };
  window.documentReady.on(() => {
    // A reload drops both the styles and the attribute, so each new document gets them again;
    // `apply` follows for a window that is in full screen already.
    if (!window.isDestroyed) window.insertStyles(MACOS_WINDOW_CONTENT_CSS).then(apply).catch(report);
  });
  window.modeChanged.on(() => void apply().catch(report));
}
