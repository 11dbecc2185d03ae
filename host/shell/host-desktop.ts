/*
 * Narrows the desktop runtime to what the host needs, binding dialogs to the main window and
 * putting checks before system calls. The window is read at each call, because it may be absent or
 * replaced later.
 */
import { realpath } from "node:fs/promises";
import { pathToFileURL } from "node:url";
import type { DesktopRuntime } from "../../desktop/desktop-runtime.ts";
import type { Signal } from "../../shared/signal.ts";
import type { HostDesktop } from "../host-desktop.ts";
import { extensionOf } from "./artifacts/inspect-target.ts";
import { BLOCKED_DEFAULT_OPEN_EXTENSIONS } from "./file-types.ts";
import { openExternalUrl } from "./open-external-url.ts";
import { joinQuitGuards } from "./quit-guards.ts";
import type { MainWindow } from "./window/main-window.ts";

/** The part of the desktop that the host's subjects get. */
export function createHostDesktop(
  desktop: DesktopRuntime,
  mainWindow: Pick<MainWindow, "window">,
  focusChanged: Signal<boolean>,
  projectFolder: () => string | undefined,
): HostDesktop {
  const { application, dialogs, system } = desktop;
  return {
    packaged: application.packaged,
    folders: application.folders,
    // `options` comes after `startFolder`, so a caller's own folder wins over the project's, while
    // `select` comes last and can't be overridden.
    chooseFiles: (options) =>
      dialogs.open({ startFolder: projectFolder(), ...options, select: "files" }, mainWindow.window),
    // A cancelled dialog leaves no first entry, which becomes null.
    chooseFolder: async (options) =>
      (await dialogs.open({ ...options, select: "folder" }, mainWindow.window))[0] || null,
    chooseSavePath: async (options) => (await dialogs.save(options, mainWindow.window)) || null,
    ask: (options) => dialogs.ask(options, mainWindow.window),
    guardQuit: joinQuitGuards((mayQuit) => application.guardQuit(mayQuit)),
    openAddress: (address) => openExternalUrl(system, address),
    async openPath(path) {
      // A link may have any name and still lead to a program.
      const target = await realpath(path).catch(() => undefined);
      // Without a real target the extension can't be judged, so nothing is opened or revealed.
      if (!target) return false;
      const wouldRun = BLOCKED_DEFAULT_OPEN_EXTENSIONS.has(extensionOf(target, process.platform));
      // The system's `openPath` answers with an error text, empty on success, whereas `revealPath`
      // already gives a boolean.
      return wouldRun ? system.revealPath(path) : (await system.openPath(path)) === "";
    },
    // Calls the system directly because `openExternalUrl` refuses `file:` addresses.
    openPageFile: async (path) => path.endsWith(".html") && system.openAddress(pathToFileURL(path).href),
    revealPath: (path) => system.revealPath(path),
    hiddenPages: desktop.hiddenPages,
    mediaAccess: desktop.mediaAccess,
    notifications: desktop.notifications,
    secureStorage: desktop.secureStorage,
    resumed: desktop.power.resumed,
    focusChanged,
    isFocused: () => mainWindow.window?.isFocused ?? false,
    focus: () => mainWindow.window?.focus(),
  };
}
