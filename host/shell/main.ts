import { join } from "node:path";
import type { DesktopRuntime } from "../../desktop/desktop-runtime.ts";
import { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import { handleDesktopRequests } from "./requests/desktop-requests.ts";
import { createMainWindow } from "./window/main-window.ts";
import { createPageFiles, pageScheme } from "./window/page-files.ts";

export interface ShellOptions {
  /** Where all data of the application lies. */
  localAppRoot: string;
  /** The built page and bridge script. */
  builtFolder: string;
}

/** Starts the application on a desktop; answers false when another start on the same data has taken over. */
export async function startShell(desktop: DesktopRuntime, options: ShellOptions): Promise<boolean> {
  if (!(await desktop.application.claimSingleInstance())) return false;

  const host = new CorvantaBackendHost(join(options.localAppRoot, "state"));
  const mainWindow = createMainWindow(desktop, join(options.builtFolder, "bridge", "main-bridge.js"));
  desktop.schemes.register(pageScheme, createPageFiles(join(options.builtFolder, "page")));
  handleDesktopRequests(desktop, mainWindow.isTrusted, host);

  desktop.application.beforeQuit.on(() => host.dispose());
  desktop.application.allWindowsClosed.on(() => desktop.application.quit());
  desktop.application.secondStart.on(() => mainWindow.window?.focus());
  await mainWindow.open();
  return true;
}
