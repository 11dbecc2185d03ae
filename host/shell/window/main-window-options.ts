/*
 * Builds the options with which the main window opens, from the platform and a few inputs. On
 * macOS the title bar is inset and the menu bar stays; every other platform gets a coloured
 * overlay bar, in dark or light colours, and a hidden menu bar.
 */
import { join } from "node:path";
import type { TitleBar, WindowOptions } from "../../../desktop/desktop-runtime.ts";
import { APP_NAME } from "../diagnostics/shell-info.ts";

export interface MainWindowInputs {
  resourcesFolder: string;
  bridgeScript: string;
  /** Whether the desktop uses dark colours now. */
  dark: boolean;
}

/**
 * The two left out are callbacks that judge addresses, which `MainWindow` adds itself when it
 * opens the window.
 */
export type MainWindowOptions = Omit<WindowOptions, "mayNavigate" | "onOutsideAddress">;

export function buildMainWindowOptions(platform: NodeJS.Platform, inputs: MainWindowInputs): MainWindowOptions {
  const isMac = platform === "darwin";
  return {
    title: APP_NAME,
    width: 1560,
    height: 980,
    minWidth: 1260,
    minHeight: 760,
    backgroundColor: "#f3f3f3",
    icon: join(inputs.resourcesFolder, "brand", isMac ? "mark.png" : "pibbo-app-icon-desktop-256.png"),
    titleBar: isMac ? { style: "inset", x: 14, y: 11 } : resolveWindowsTitleBarOverlay(inputs.dark),
    hideMenuBar: !isMac,
    bridgeScript: inputs.bridgeScript,
  };
}

/** In the colours of the page's bar, since the controls stand on it. */
function resolveWindowsTitleBarOverlay(dark: boolean): TitleBar {
  return dark
    ? { style: "overlay", color: "#12171a", symbolColor: "#c9d1d5", height: 40 }
    : { style: "overlay", color: "#eef2f4", symbolColor: "#3b4449", height: 40 };
}
